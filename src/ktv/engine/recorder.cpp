/*
 * Keeps what the recorder does in one atomic state, and the piece with its listening mark beside
 * it under a mutex. Whoever wants the recorder for a sound or a coming recording takes it by
 * compare-and-exchange, so of two threads asking at once one is refused. The two functions that
 * begin a piece store its data first and switch the state afterwards. EndPiece brings the state
 * back to idle, then stops the threads, clears the displays and posts a message.
 */
#include "ktv/engine/recorder.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <utility>

#include "device/log.h"
#include "ktv/message_codes.h"
#include "ktv/player/pcm_player.h"
#include "ktv/player/playback.h"
#include "ktv/score_state.h"
#include "widget/input.h"
#include "widget/messages.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ktv/recorder";
constexpr int kPlaybackEndsCode = 253, kPlaybackCode = 254;  // lights of the panel

std::atomic<Recorder> gState{Recorder::kIdle};
std::atomic<PieceEnd> gLastEnd{PieceEnd::kRefused};
std::mutex gLock;  // for what follows
Piece gPiece;
Listening gListening;

// On failure the state stays as it was; `from` is a copy, so the caller does not learn what was
// found instead.
bool Change(Recorder from, Recorder to) { return gState.compare_exchange_strong(from, to); }

}  // namespace

Recorder RecorderState() { return gState; }

Piece CurrentPiece() {
  std::lock_guard held(gLock);
  return gPiece;
}

void NoteSong(Piece song) {
  std::lock_guard held(gLock);
  gPiece = std::move(song);
}

void NoteFormats(const std::string& video, const std::string& audio) {
  std::lock_guard held(gLock);
  gPiece.videoFormat = video;
  gPiece.audioFormat = audio;
}

void NoteFile(const std::string& name) {
  std::lock_guard held(gLock);
  gPiece.file = name;
}

Listening GuestsListenTo() {
  std::lock_guard held(gLock);
  return gListening;
}

void NoteNewPlace(int recording) {
  std::lock_guard held(gLock);
  // A work is listed by its own number, which a changed room list does not touch.
  if (gListening.what == Listening::kRecording) gListening.number = recording;
}

// ---- Changes

bool AskToRecord() {
  return Change(Recorder::kIdle, Recorder::kIsToRecord) || Change(Recorder::kMarks, Recorder::kIsToRecord);
}

void BeginRecording(Piece song) {
  {
    std::lock_guard held(gLock);
    gPiece = std::move(song);
    gListening = {};
  }
  gState = Recorder::kRecords;
}

void BeginPlayback(Piece piece, Listening mark) {
  {
    std::lock_guard held(gLock);
    gPiece = std::move(piece);
    gListening = mark;
  }
  // A playback that follows directly on another one replaces piece and mark, but the light and the
  // log line are not repeated.
  if (gState.exchange(Recorder::kPlays) == Recorder::kPlays) return;
  KRDebugFunction(kLog, __LINE__, "开始回放......");
  SendLight(kPlaybackCode);
}

void EndPiece(PieceEnd why) {
  if (why == PieceEnd::kWithParty) {
    QuitRecordThread = QuitHostThread = 1;  // also what is recorded without the guests' asking
    EndSound(Recorder::kSceneSound);
  }
  Recorder ended = gState;
  // A failed exchange writes the state it found into `ended`, so the two conditions are judged
  // anew for it. After the loop `ended` is the state that was left, and just one caller gets past
  // here for it.
  do {
    const bool isPiece = ended == Recorder::kRecords || ended == Recorder::kPlays;
    // The song that is to be recorded ends, too, and begins again.
    const bool isAskedFor = ended == Recorder::kIsToRecord && why != PieceEnd::kWithSong;
    if (!isPiece && !isAskedFor) return;
  } while (!gState.compare_exchange_weak(ended, Recorder::kIdle));
  gLastEnd = why;
  // A recording that has not begun has no thread: what runs is an automatic one, or listens for the scorer.
  const bool hasThread = ended != Recorder::kIsToRecord;
  if (hasThread && why != PieceEnd::kServerLost) QuitRecordThread = QuitHostThread = 1;
  ChangeBadges(0, OSDTYPE_SHOWRECORDING | OSDTYPE_SHOWRECORDPLAY);
  if (ended == Recorder::kPlays) {
    {
      std::lock_guard held(gLock);
      gListening = {};
    }
    KRDebugFunction(kLog, __LINE__, "结束回放");
    SendLight(kPlaybackEndsCode);
    LeavePcmPlayer(PcmSound::kRecording);
  }
  // The last argument is 1 for a playback and 0 for a recording, since the state itself is idle
  // again by now.
  KM_SendNotifyMessage(nullptr, kMsgPieceEnded, intptr_t(why), ended == Recorder::kPlays);
}

PieceEnd HowPieceEnded() { return gLastEnd; }

// A count instead of a flag, so that searches may overlap: the first to finish does not hide the
// second.
static std::atomic<int> gSearches{0};
NextPieceIsSought::NextPieceIsSought() { ++gSearches; }
NextPieceIsSought::~NextPieceIsSought() { --gSearches; }
bool IsNextPieceSought() { return gSearches > 0; }

bool BeginSound(Recorder sound) { return Change(Recorder::kIdle, sound) || Change(Recorder::kMarks, sound); }

void EndSound(Recorder sound) { Change(sound, Recorder::kIdle); }

void BeginMarks() { Change(Recorder::kIdle, Recorder::kMarks); }

}  // namespace ktv
