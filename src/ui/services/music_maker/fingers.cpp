#include "ui/services/music_maker/fingers.h"

#include "widget/messages.h"

namespace ktv::music_maker {

namespace {

// A key that two fingers share belongs to the one that moves.
void DropTwins(Touch& touch) {
  for (int i = 0; i < kFingers; ++i) {
    for (int j = i + 1; j < kFingers; ++j) {
      if (!touch[i].note || touch[i].note != touch[j].note) continue;
      if (touch[i].code == MSG_MOUSEMOVE) touch[j] = {};
      if (touch[j].code == MSG_MOUSEMOVE) touch[i] = {};
    }
  }
}

}  // namespace

void Fingers::LetGo(std::optional<int>& note) {
  if (note) down_.erase(*note);
  note.reset();
}

// Lifted over a key that is up, it has lost track: then nothing is left hanging.
void Fingers::Lift(int finger, int note) {
  if (!down_.erase(note)) {
    for (std::optional<int>& last : lastPressed_) LetGo(last);
  }
  LetGo(held_[finger]);
}

std::vector<int> Fingers::Apply(Touch touch) {
  DropTwins(touch);
  std::vector<int> notes;
  for (int finger = 0; finger < kFingers; ++finger) {
    const auto [code, note] = touch[finger];
    if (!note) {
      LetGo(held_[finger]);
    } else if (code == MSG_LBUTTONUP) {
      Lift(finger, *note);
    } else if (code == MSG_LBUTTONDOWN || code == MSG_MOUSEMOVE) {
      if (held_[finger] != note) LetGo(held_[finger]);
      held_[finger] = note;
      if (!down_.insert(*note).second) continue;
      lastPressed_[finger] = note;
      notes.push_back(*note);
    }
  }
  return notes;
}

}  // namespace ktv::music_maker
