// Medleys: the climaxes of several songs as one.
#pragma once

#include <cstdint>

#include "ktv/song_list.h"

namespace ktv {

int AppendChuanShaoMediaEx(int position, SongEntry& song);  // with the engine lock held

// The part that plays: climax points in ten-thousandths of the file.
extern int32_t gnClimaxPointTime[5];
extern int32_t gnChuanShaoMemCount;  // bytes pushed since its beginning; the pump clears it
int KtvVideoThreadChuanShaoBreak(float length, int count);  // after each push; 1: the part has ended

int ChuanShaoJudgeOSDHideNext();
int ChuanShaoJudgeSongNumIsLast();
void ChuanShaoPushSongNum();

}  // namespace ktv
