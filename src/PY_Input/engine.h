// The input engine: turns single keys into a spelling, a page of candidate words and committed Chinese text.
//
// The keyboards feed it one key at a time, always from the message thread, and read back what it shows:
//
//   int count = GetPYData("n", pData, page, lastPage);     // a letter; "1" chooses, "-" and "=" turn the
//   page GetPYTempStr(composition);                             // the spelling so far if
//   (GetPYFinalString(word)) ...                        // the last key finished a word
//
// main_PY loads everything on a thread of its own. Until it is done all calls give 0 and change nothing.
#pragma once

#include <cstddef>
#include <cstdint>

namespace ktv {

constexpr int kCandidateSize = 128;          // bytes of one text in a block of candidates
using CandidateText = char[kCandidateSize];  // static_cast<CandidateText*>(pData)[i]

constexpr int kEscapeKey = 27;  // ProcessKey(kEscapeKey, 0, 1) drops what is being typed

enum KeyResult : int32_t {
  KEYRESULT_DO_NOTHING,      // the key is consumed, nothing to show
  KEYRESULT_PASS,            // not the engine's key
  KEYRESULT_PASS_CLEAN,      // the same; the input is cleared
  KEYRESULT_CLEAN,           // the input and both lines are cleared
  KEYRESULT_TO_PROCESS,      // not decided yet
  KEYRESULT_SHOW_MESSAGE,    // the lines are shown without page marks
  KEYRESULT_SHOW_CANDWORDS,  // a page of candidates is shown
  KEYRESULT_SHOW_LAST,       // the first key and the last committed text are shown
  KEYRESULT_COMMIT,          // a text is committed
  KEYRESULT_COMMIT_CONVERT,  // the same after its punctuation became Chinese
  KEYRESULT_COMMIT_LEGEND,   // the same, and words that may follow are offered
  KEYRESULT_COMMIT_WORD,     // a chosen word is committed
  KEYRESULT_COMMIT_KEEP,     // a text is committed and a new input has begun
};

// One key: its character, the modifiers held (1 Shift, 4 Ctrl, 8 Alt) and 1 for a key that makes a character.
int ProcessKey(int key, int state, int count);

// Feeds each byte of `text` and returns the number of candidates on the page now shown. A block that `list`
// holds is freed; the new one, an array of CandidateText, is the caller's to free(). `page` and `lastPage`
// count from 0.
int GetPYData(const char* text, void*& list, int32_t& page, int32_t& lastPage);
// Feeds Backspace. Does not free what `list` holds.
int GetPYDeleteData(void*& list, int32_t& page, int32_t& lastPage);
// Feeds the digit n; the candidates that follow when it committed something, else 0.
int GetPYInMindData(int n, void*& list, int32_t& a, int32_t& b);

// Appends what is being composed to the text in `buffer` of `size` bytes, and returns `buffer`.
char* GetPYTempStr(char* buffer, size_t size = 256);
// Takes the committed text: 1, or 0 when there is none.
int GetPYFinalString(char* buffer, size_t size = 256);

int SetMaxCandWord(int n);  // candidates on a page, at most 10

// For keyboards whose strip shows fewer words than the page holds.
// Slots start to start + count - 1 count as offered (flag 1) or come again on the next page (flag 0).
void PYSetCandWordsOffset(int start, int count, int flag);
// Going back: the last `count` of `total` candidates, from slot `offset` on, become the first ones.
void PYSetCandWordSContext(int count, int offset, int total);

int main_PY();        // the body of the thread that loads the engine
bool IsInputReady();  // main_PY has ended

}  // namespace ktv
