// Writing by hand on the keyboards: a guest draws a character with the finger, the venue's recogniser says
// what it may be, and finds songs or singers by the text so far.
//
// A character ends when the pen rests for a second, or when the next one begins on the other pad. Everything
// here runs on the message thread.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/keyboards/handwriting_client.h"
#include "ui/window/window.h"

namespace ktv {

class WritingDesk {
 public:
  struct Setup {
    WindowRecord* window = nullptr;  // its czNavigation is the text, its module the keyboard
    std::vector<KRRect> pads;        // within the window
    int most = 5;                    // characters
    bool searches = false;           // for what the page lists; else the characters are only written

    HDC (*paper)() = nullptr;     // takes the ink
    bool paperIsScreen = true;    // else the window's corner is its origin
    void (*inked)() = nullptr;    // there is more ink on it
    void (*wiped)() = nullptr;    // the character is complete: shows the empty pad again
    void (*changed)() = nullptr;  // text or candidates are others now: shows them
  };

  void Open(Setup setup);  // drops what was written here before; the text stays
  void Close();            // what is still on its way is dropped
  bool IsOpen() const { return isOpen_; }

  // Screen coordinates. True: the pen is on a pad, or was.
  bool PenDown(int x, int y);
  bool PenMove(int x, int y);
  bool PenUp(int x, int y);
  bool OnPad(int x, int y) const { return PadAt(x, y) >= 0; }
  void DrawInk(HDC paper) const;  // the character under way, on a paper that was drawn anew

  bool IsBusy() const { return isWriting_ || !waiting_.empty() || isAsking_; }
  // At once, or when all that is written has been read. Not at all when it can't be read, or the guest writes
  // on.
  void WhenRead(std::function<void()> act);

  // Candidates of the character that is corrected, else of the last one. Choosing replaces it.
  int Offered() const;  // -1: none
  std::string_view Candidates() const;
  bool IsCorrecting() const { return correcting_ >= 0; }
  void Select(int character);  // a tap on a written one corrects it, behind the last one it ends that
  bool Choose(int candidate);  // from 0; false: there is no such one
  void DeleteLast();
  void TextChanged();  // somebody else has shortened it
  void Clear();
  void SearchAgain();  // for the text as it stands

 private:
  struct Character {  // complete, not sent yet
    std::vector<HandWritePoint> points;
    int corrects;
  };

  int PadAt(int x, int y) const;
  KRPoint OnPaper(int x, int y) const;
  int Written() const;
  bool Begin(int pad);
  void AddPoint(int x, int y);
  void EndStroke();
  void EndCharacter();
  void WaitForRest();
  void AskNext();
  void Ask(TabletQuestion question);
  void Take(const TabletQuestion& question, const TabletAnswer* answer);
  void TakeText(const TabletQuestion& question, const TabletAnswer& answer);
  void Replace(int character, std::string_view by);

  Setup setup_;
  bool isOpen_ = false;
  int visit_ = 0;  // answers of an earlier one are dropped

  bool isWriting_ = false, isDown_ = false;
  int pad_ = 0;
  std::vector<HandWritePoint> points_;
  std::shared_ptr<std::atomic<int64_t>> lastMove_;

  std::deque<Character> waiting_;
  bool isAsking_ = false;
  std::function<void()> whenRead_;
  bool searchesAgain_ = false;           // the guest has changed the text since that question
  std::vector<StandbyWord> characters_;  // of the text
  int correcting_ = -1;
};

}  // namespace ktv
