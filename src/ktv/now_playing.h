// What plays on the room's main decoder. Windows, phones' commands and the TV's pictures ask here.
#pragma once

#include <cstdint>

namespace ktv {

enum PlayingVideo : int32_t {
  PLAYING_NONE = 0,
  PLAYING_SONG = 1,
  PLAYING_FILM = 2,
  PLAYING_OTHER = 3,  // advertisements
  PLAYING_COUNTDOWN = 5,
  PLAYING_PARTNERSONG = 6,
  PLAYING_SPORT = 7,
  PLAYING_PROJECTOR = 8,
  PLAYING_CONFESSION = 9,
};
// One of these, or the play type of a queue entry (SongPlay, 22 and above).
enum VideoPlayType : int32_t {
  VIDEO_NONE = 0,
  VIDEO_ONLINEAD = 1,
  VIDEO_SONG = 2,
  VIDEO_SERVERAD = 3,
  VIDEO_WELCOME = 5,
  VIDEO_COUNTDOWN = 6,
  VIDEO_CUSTOM = 7,
  VIDEO_INTERVALAD = 8,
  VIDEO_RECORDPLAY = 12,
  VIDEO_MP3 = 18,
  VIDEO_WAV = 19,
  VIDEO_SONGIMAGE = 20,
  VIDEO_GAMERESULT = 29,
};

struct NowPlaying {
  PlayingVideo place = PLAYING_NONE;  // whose turn it is: a song's, a film's, the venue's own ...
  int type = VIDEO_NONE;              // a VideoPlayType or a SongPlay, as notice 1007 tells the other boxes
  int song = 0;  // the queue's entry that plays, by its number; 0: something else does, perhaps in its place
};
NowPlaying WhatPlays();

// ---- By what it is
inline bool NowPlays(int type) { return WhatPlays().type == type; }
bool FilmPlays();           // one in which guests can move on and back
bool FilmOrPartnerPlays();  // any film, or a song of the partner's box
bool ConfessionPlays();
bool SingingGamePlays();  // its song, or the video of its result
bool SoundSongPlays();    // a sound file, with any video behind it

// ---- By whose turn it is
bool SongPlays();         // one of the queue, or what has taken its place: a hall broadcast, a phone's video
bool QueuePlays();        // a song, as above, or a film
bool VenuesVideoPlays();  // an advertisement, or another video between the songs

bool EndsUncounted();  // it begins again, or its game was left: no end for statistics and scores

// One of the advertisements between songs has the turn; the song behind it is still to come.
bool IntervalAdPlays();

// ---- The engine says it
void SayWhatOpens(int type);        // before its server is asked
void SayPlace(PlayingVideo place);  // as the video server calls it
void SayWhatPlays(NowPlaying what);
void SayItBeginsAgain();  // until it opens anew
void SayItHasEnded();     // its type stays known: what comes next depends on it
void SayNothingPlays();
void SayIntervalAdPlays();
bool SayIntervalAdIsOver();  // true: it had the turn
// ---- and two others
void LeaveSingingGame();       // no video of the result follows the song that plays, and no score
bool FollowMainBox(int type);  // client box. True: it is another one

// Client box: its main box has said that none of the types plays there. A relay does, or nothing.
bool MainBoxPlaysNone();

}  // namespace ktv
