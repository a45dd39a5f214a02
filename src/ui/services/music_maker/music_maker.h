// The music maker: a piano and a drum kit that guests play with up to three fingers.
#pragma once

namespace ktv {

struct WindowRecord;

void ConnectMusicMaker();    // fills its slots, at the start
bool MusicMakerShowsPads();  // keys or drums lie before the guest; from any thread

// ---- For the table of pages

void MakeMusicCreate(WindowRecord& view);
void ReverseHotSpot(WindowRecord& view);  // adds the buttons that the skin lacks, and the order of hit tests

}  // namespace ktv
