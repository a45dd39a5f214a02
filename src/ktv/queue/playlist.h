// What every song page, pop-up and room command does with the queue: choose a song, move it, take it out. A
// client box asks its main box. All three run on the message thread.
#pragma once

#include "ktv/queue/song_list.h"

namespace ktv {

// Position -1: the song; 0 and up: that entry of the queue once more. 1 queued (client box: sent), 0 refused.
// Looks first whether the venue has the song's video, and has it fetched from the cloud when not.
int AppendMedia(int position, SongEntry song);
void ChosenByCurrentUser(SongEntry& song);  // the community user who is logged in

int InsertMedia(int position, int target, int countAll);
int DeleteMedia(int position, int countAll);

// Whoever orders in a closed room is refused, but the venue may have opened it: his next order succeeds then.
void AskAboutRoom();
bool RoomStaysClosed();  // asks the venue when it is, or was cleaned

// Client box: "Total" of the main box's last list, beside gSelectedCount. The handler of that list sets both.
// -1: none has come yet.
extern SharedInt gnMainBoxTotal;
// Client box: the main box has not yet answered an edit with its list. It was away, or takes none now.
extern SharedInt gnListIsDue;

// Client box: a song to be sung next goes to the end of the main box's queue first. The first list that has
// it puts it ahead.
void SingNextOnceAppended(const SongEntry& song);
void PutAppendedAhead();

enum FilmRequest { kFilmToQueue = 1, kFilmNow = 2 };
void SendFilmRequest(FilmRequest request, SongEntry song);  // room command 1001 to the main box

// The steps of choosing that singing next shares.
void CutSerial(SongEntry& song);            // "1234567.mpg" is the song 1234567
void FindVideo(SongEntry& song);            // sets the group that has it, or makes a download of it
void OrderDownload(const SongEntry& song);  // from the cloud, when it is one

}  // namespace ktv
