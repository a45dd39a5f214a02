/*
 * Starts the playing positions at -1, because 0 is already a valid item.
 */
#include "ui/my_songs.h"

namespace ktv {

SharedInt iRecordIsPlaying{-1}, iRecordSongIsPlaying{-1}, iSquareSongIsPlaying{-1},
    gnSquareSongIsPlayingID{0};
SharedInt iTopLibObjectNum{0}, iFirstEnterMyKSong{0}, giFirstEnterSquareSong{0};

}  // namespace ktv
