/*
 * Keeps a text as a length, a capacity and a heap block, and edits, searches, compares and
 * converts it by bytes. Control mostly runs down through layers: the KRString_ functions adapt
 * their arguments and call the KRStr_ operations or the static Append, Assign and Insert, and
 * these use the plain buffer functions. Text that gets longer goes through Grow, which allocates
 * the record's block. An initialised record without a block points to gCommonEmptyBuffer, and
 * comparing mStr with that address tells whether there is a block to write or free. A record has
 * to be initialised before another operation reads it.
 */
#include "device/krstring.h"

#include <algorithm>
#include <bit>
#include <climits>
#include <cstring>
#include <string>

#include "device/gbk.h"

namespace ktv {

const char kWhitespace[] = "\b\t\r\n ";
const char kWhitespace_New[] = "\b\t\r\n";

// Static storage starts as zeros, so an empty record can be read as a terminated text without a
// block of its own. The address matters as much as the content: Grow, KRStr_Destroy and
// AddNullTerminator compare against it.
static char gCommonEmptyBuffer[5];

// --- heap -------------------------------------------------------------------------------------------------

void* Malloc(int32_t size) { return size < 0 ? nullptr : std::malloc(size); }
void KRFree(void* block) { std::free(block); }
// A refused negative size leaves the old block allocated, so the caller still owns it.
void* Realloc(void* block, int32_t size) { return size < 0 ? nullptr : std::realloc(block, size); }
void* Calloc(int32_t, int32_t) { return nullptr; }
void KR_InitMem() {}

// --- ASCII ------------------------------------------------------------------------------------------------

int strnicmp(const char* a, const char* b, int32_t n) {
  for (int32_t i = 0; i < n; ++i) {
    int difference = tolower(a[i]) - tolower(b[i]);
    // Once the difference is 0, a 0 in a is also a 0 in b, so neither text is read behind its
    // terminator even when n is larger.
    if (difference != 0 || a[i] == 0) return difference;
  }
  return 0;
}

int stricmp(const char* a, const char* b) { return strnicmp(a, b, INT_MAX); }

int32_t KRStrLen(const char* text) {
  // The limit keeps the cast from turning a huge length negative.
  return static_cast<int32_t>(std::min<size_t>(std::strlen(text), INT_MAX));
}

int KRstrcpy(char* out, const char* text) {
  // The caller provides room for the text and its terminator, and the two blocks may not overlap.
  std::strcpy(out, text);
  return 1;
}

// --- byte ranges ------------------------------------------------------------------------------------------

static bool InSet(const char* set, char byte) { return byte != 0 && std::strchr(set, byte) != nullptr; }

void ShiftCharsLeft(char* buffer, int32_t length, int32_t position, int32_t n) {
  // The + 1 takes the terminator along. With "abcdef", position 1 and n 2, the 4 bytes "def" and 0
  // move to index 1 and give "adef". position + n may not exceed length.
  std::memmove(buffer + position, buffer + position + n, length + 1 - position - n);
}

void ShiftCharsRight(char* buffer, int32_t length, int32_t position, int32_t n) {
  // Moves the tail with its terminator, so the block needs length + n + 1 bytes. With "abcd",
  // position 1 and n 2, the bytes "bcd" and 0 land at index 3. The gap keeps its old bytes until
  // the caller fills it.
  std::memmove(buffer + position + n, buffer + position, length + 1 - position);
}

void CopyChars(char* to, int32_t toPosition, const char* from, int32_t fromPosition, int32_t n) {
  if (n > 0) std::memmove(to + toPosition, from + fromPosition, n);
}

static bool SameByte(char a, int b, int ignoreCase) {
  // A byte from 0x80 up can arrive as a negative char on one side and as a positive int on the
  // other. Both casts bring them to the same range; toupper masks its argument itself.
  return ignoreCase ? toupper(a) == toupper(b) : static_cast<uint8_t>(a) == static_cast<uint8_t>(b);
}

int32_t FindChar(const char* buffer, int32_t length, int32_t from, int byte, int ignoreCase) {
  for (int32_t i = MaxInt(from, 0); i < length; ++i) {
    if (SameByte(buffer[i], byte, ignoreCase)) return i;
  }
  return -1;
}

int32_t RFindChar(const char* buffer, int32_t length, int32_t skip, int byte, int ignoreCase) {
  // skip counts bytes from the end: length 5 and skip 2 start at index 2. A skip of length or more
  // gives a negative start and so -1.
  for (int32_t i = length - MaxInt(skip, 0) - 1; i >= 0; --i) {
    if (SameByte(buffer[i], byte, ignoreCase)) return i;
  }
  return -1;
}

int Compare(const char* a, const char* b, int32_t n, int ignoreCase) {
  // Both branches stop at a terminator that the texts share, so n may be larger than either
  // length.
  return ignoreCase ? strnicmp(a, b, n) : std::strncmp(a, b, n);
}

int ConvertCase(char* buffer, int32_t length, int upper) {
  upper ? gbk::ToUpper(buffer, length) : gbk::ToLower(buffer, length);
  return 0;
}

// Removes the bytes of set from the range and ends the text right behind the bytes kept, so the
// range has to reach the end of the text if nothing behind it is to be lost. The result counts
// from buffer, not from start: "a b c" with start 0 and count 5 gives "abc" and 3.
int32_t StripChars(char* buffer, int32_t start, int32_t count, const char* set) {
  if (!set) return start + count;
  // InSet turns down a 0 byte itself, because strchr would find the set's own terminator and
  // report a match.
  char* end =
      std::remove_if(buffer + start, buffer + start + count, [set](char byte) { return InSet(set, byte); });
  *end = 0;
  return static_cast<int32_t>(end - buffer);
}

int32_t TrimChars(char* buffer, int32_t length, const char* set, int left, int right) {
  if (!set) return length;
  // Both ends are found before anything moves, so the bytes shift at most once. "  ab " gives
  // start 2 and end 4, hence length 2. A text made only of set bytes stops at start == end and
  // becomes empty.
  int32_t start = 0, end = length;
  while (left && start < end && InSet(set, buffer[start])) ++start;
  while (right && end > start && InSet(set, buffer[end - 1])) --end;
  if (start > 0) std::memmove(buffer, buffer + start, end - start);
  buffer[end - start] = 0;
  return end - start;
}

int32_t CompressChars(char* buffer, int32_t length, const char* set, int replacement, int left, int right) {
  if (!set) return length;
  // Trimming comes first, so a run at a trimmed end disappears, while one at an end that is not
  // trimmed shrinks to a single replacement.
  length = TrimChars(buffer, length, set, left, right);
  int32_t out = 0;
  for (int32_t i = 0; i < length; ++i) {
    if (!InSet(set, buffer[i])) {
      // out never passes i, so writing in place cannot damage the byte at i + 1 that the test for
      // the end of a run still has to read.
      buffer[out++] = buffer[i];
    } else if (i + 1 == length || !InSet(set, buffer[i + 1])) {
      buffer[out++] = static_cast<char>(replacement);  // once, for the last byte of a run
    }
  }
  buffer[out] = 0;
  return out;
}

// --- the record -------------------------------------------------------------------------------------------

char* GetSharedEmptyBuffer() { return gCommonEmptyBuffer; }

// Other threads read the shared buffer, so not even a 0 is written there.
void AddNullTerminator(KRString* s) {
  // A null pointer is accepted and becomes the shared buffer, so a record is readable after this
  // call.
  if (!s->mStr) s->mStr = gCommonEmptyBuffer;
  if (s->mStr != gCommonEmptyBuffer) s->mStr[s->mLength] = 0;
}

// mCapacity is exactly the longest text so far. The block behind it grows in steps of a quarter of its size,
// and realloc() hands the same block back until a step is full: appending byte by byte stays cheap.
static size_t BlockSize(size_t need) {
  // For a need of 100 the step is 128 / 4 = 32 and the block 128 bytes. For 130 the step is 256 /
  // 4 = 64 and the block 192. The minimum of 16 serves small texts.
  size_t step = std::max<size_t>(16, std::bit_ceil(need) / 4);
  return (need + step - 1) / step * step;
}

// Makes room for n bytes of text plus a terminator and leaves mLength alone. On failure the record
// stays as it was, since realloc keeps the old block when it returns null. The 64-bit n lets
// callers add two lengths without overflow before the limit is tested.
static bool Grow(KRString* s, int64_t n) {
  if (n <= s->mCapacity) return true;
  if (n >= INT_MAX) return false;
  // The shared buffer did not come from the heap, so it must not reach realloc.
  bool fresh = !s->mStr || s->mStr == gCommonEmptyBuffer;
  void* block = fresh ? std::calloc(1, n + 1) : std::realloc(s->mStr, BlockSize(n + 1));
  if (!block) return false;
  s->mStr = static_cast<char*>(block);
  s->mCapacity = static_cast<int32_t>(n);
  s->mStr[s->mLength] = 0;
  return true;
}

static bool IsInside(const KRString* s, const char* text) {
  // The capacity test keeps the shared buffer out. The upper bound includes the terminator's
  // place, so an empty piece at the very end also counts as inside.
  return s->mCapacity > 0 && text >= s->mStr && text <= s->mStr + s->mCapacity;
}

// `text` may be a piece of s itself.
static void Append(KRString* s, std::string_view text) {
  if (!text.empty()) {
    // Kept as an offset because Grow may move the block, after which text.data() would point into
    // released memory.
    ptrdiff_t inside = IsInside(s, text.data()) ? text.data() - s->mStr : -1;
    // When memory runs out, s keeps its old text and the caller gets no sign of it except the
    // unchanged length.
    if (!Grow(s, s->mLength + static_cast<int64_t>(text.size()))) return;
    // A piece of s lies before the old mLength, where the target begins, so the two ranges do not
    // overlap and memcpy is enough.
    std::memcpy(s->mStr + s->mLength, inside < 0 ? text.data() : s->mStr + inside, text.size());
    s->mLength += static_cast<int32_t>(text.size());
  }
  AddNullTerminator(s);
}

static void Assign(KRString* s, std::string_view text) {
  // A piece of s already fits into its block. It slides to the front with memmove, because source
  // and target can overlap.
  if (IsInside(s, text.data())) {
    std::memmove(s->mStr, text.data(), text.size());
    s->mLength = static_cast<int32_t>(text.size());
    AddNullTerminator(s);
    return;
  }
  // Append writes at mLength, so it has to be 0 first. The block stays for reuse, and if it cannot
  // grow, s ends up empty.
  s->mLength = 0;
  AddNullTerminator(s);
  Append(s, text);
}

static std::string_view Piece(const KRString* s, int32_t start, int32_t n) {
  if (!s) return {};
  // The clamps come before substr, which throws for a start behind the end. With length 5, start 3
  // and n 9, substr itself shortens the piece to 2 bytes.
  start = MaxInt(start, 0);
  if (start >= s->mLength) return {};
  return View(s).substr(start, n < 0 ? std::string_view::npos : n);
}

static std::string_view TextOf(const char* text, int32_t n = -1) {
  if (!text) return {};
  // With a count, strnlen stops at n bytes or at a terminator, whichever comes first, so text
  // needs no terminator if n bytes can be read.
  return {text, n < 0 ? static_cast<size_t>(KRStrLen(text)) : strnlen(text, n)};
}

// A record over the caller's text that owns nothing.
static KRString Wrap(const char* text) { return {KRStrLen(text), 0, const_cast<char*>(text)}; }

void KRStr_Initialize1(KRString* s) { *s = {0, 0, gCommonEmptyBuffer}; }

// s takes over the buffer and later reallocates or frees it. The block has to hold capacity + 1
// bytes with a 0 at length, as no terminator is written here.
void KRStr_Initialize2(KRString* s, char* buffer, int32_t capacity, int32_t length) {
  if (buffer)
    *s = {length, capacity, buffer};
  else
    KRStr_Initialize1(s);
}

// mStr keeps its value, so it has to be null or valid already. If it holds a heap block, Grow
// still reallocates it and KRStr_Destroy still frees it.
void KRStr_Initialize3(KRString* s) { s->mLength = s->mCapacity = 0; }

void KRStr_Destroy(KRString* s) {
  if (s->mStr != gCommonEmptyBuffer) std::free(s->mStr);
  // Going back to the shared buffer makes a second destroy harmless and leaves the record ready
  // for new text.
  KRStr_Initialize1(s);
}

// The result of Grow is dropped, so a caller that must know whether there was room compares
// mCapacity with n afterwards. Capacity does not shrink.
void KRStr_EnsureCapacity(KRString* s, int32_t n) { Grow(s, n); }
void KRStr_GrowCapacity(KRString* s, int32_t n) { Grow(s, n); }

void KRStr_AssignStr(KRString* to, const KRString* from, int32_t start, int32_t n) {
  // When both are the same record nothing changes, whatever start and n say. A null from empties
  // the target.
  if (to != from) Assign(to, Piece(from, start, n));
}

void KRStr_AssignChar(KRString* s, const char* text) {
  // A null text leaves s unchanged here, whereas KRString_AssignPChar empties s for it.
  if (s && text) Assign(s, TextOf(text));
}

void KRStr_AppendStr(KRString* to, const KRString* from, int32_t start, int32_t n) {
  Append(to, Piece(from, start, n));
}

void KRStr_AppendChar(KRString* s, const char* text) { Append(s, TextOf(text)); }

// Puts text before the byte at position; a position at or behind the end appends, a negative one
// means the front. Inserting "XY" at 1 into "abcd" first makes "bcd" move to index 3, then fills
// the gap: "aXYbcd", length 6. The terminator moves with the tail.
static void Insert(KRString* s, int32_t position, std::string_view text) {
  if (position >= s->mLength) return Append(s, text);
  if (text.empty()) return;
  std::string own;
  // Growing and shifting would both disturb a piece of s itself, so its bytes are copied to own
  // first and text then looks at that copy.
  if (IsInside(s, text.data())) text = own = text;
  if (!Grow(s, s->mLength + static_cast<int64_t>(text.size()))) return;
  int32_t n = static_cast<int32_t>(text.size());
  position = MaxInt(position, 0);
  ShiftCharsRight(s->mStr, s->mLength, position, n);
  CopyChars(s->mStr, position, text.data(), 0, n);
  s->mLength += n;
}

void KRStr_Insert(KRString* to, int32_t position, const KRString* from, int32_t start, int32_t n) {
  if (from->mLength > 0) Insert(to, position, Piece(from, start, n));
}

// A negative position becomes 0 without shortening n. Deleting 2 bytes at 2 from "abcdef" leaves
// "abef"; a count that is negative or reaches the end turns into a truncation.
void KRStr_Delete(KRString* s, int32_t position, int32_t n) {
  position = MaxInt(position, 0);
  if (position >= s->mLength) return;
  int32_t rest = s->mLength - position;
  if (n < 0 || n >= rest) return KRStr_Truncate(s, position);
  ShiftCharsLeft(s->mStr, s->mLength, position, n);
  s->mLength -= n;
}

void KRStr_Truncate(KRString* s, int32_t n) {
  // A text that is already short enough stays as it is, so this cannot lengthen one. A negative n
  // empties it.
  if (s->mLength <= n) return;
  s->mLength = MaxInt(n, 0);
  AddNullTerminator(s);
}

// mLength is not updated, so this relies on the conversion keeping the number of bytes.
void KRStr_ChangeCase(KRString* s, int upper) { ConvertCase(s->mStr, s->mLength, upper); }

void KRStr_StripChars(KRString* s, int32_t start, int32_t count, const char* set) {
  // StripChars writes a terminator into the buffer. The length test keeps it away from the shared
  // one, as it does in the trim and compress functions below.
  if (s->mLength > 0) s->mLength = StripChars(s->mStr, start, count, set);
}

void KRStr_Trim(KRString* s, const char* set, int left, int right) {
  if (s->mLength > 0) s->mLength = TrimChars(s->mStr, s->mLength, set, left, right);
}

void KRStr_CompressSet(KRString* s, const char* set, int replacement, int left, int right) {
  if (s->mLength > 0) s->mLength = CompressChars(s->mStr, s->mLength, set, replacement, left, right);
}

static bool SameText(const char* a, const char* b, int32_t n, int ignoreCase) {
  // memcmp does not stop at a 0 byte, so the caller makes sure that both sides have n bytes.
  if (!ignoreCase) return std::memcmp(a, b, n) == 0;
  return std::equal(a, a + n, b, [](char x, char y) { return tolower(x) == tolower(y); });
}

int32_t KRStr_FindSubstr(const KRString* s, const KRString* needle, int ignoreCase, int32_t from) {
  from = MaxInt(from, 0);
  if (s->mLength <= 0 || needle->mLength <= 0 || from >= s->mLength) return -1;
  // "Not found" is npos, the largest size_t, which becomes -1 on the way through ptrdiff_t. An
  // empty needle has already given -1 above.
  if (!ignoreCase) return static_cast<int32_t>(static_cast<ptrdiff_t>(View(s).find(View(needle), from)));
  for (int32_t i = from; i <= s->mLength - needle->mLength; ++i) {
    if (SameText(s->mStr + i, needle->mStr, needle->mLength, 1)) return i;
  }
  return -1;
}

int32_t KRStr_FindChar(const KRString* s, int byte, int ignoreCase, int32_t from) {
  return FindChar(s->mStr, s->mLength, from, byte, ignoreCase);
}

int32_t KRStr_FindCharInSet(const KRString* s, const KRString* set, int ignoreCase, int32_t from) {
  for (int32_t i = MaxInt(from, 0); i < s->mLength; ++i) {
    if (FindChar(set->mStr, set->mLength, 0, s->mStr[i], ignoreCase) >= 0) return i;
  }
  return -1;
}

int32_t KRStr_RFindSubstr(const KRString* s, const KRString* needle, int ignoreCase, int32_t limit) {
  if (s->mLength <= 0 || needle->mLength <= 0) return -1;
  int32_t last = s->mLength - needle->mLength;
  // limit is the first start no longer allowed, and 0 means none. With 10 bytes in s and 3 in
  // needle the last start is 7; a limit of 5 begins at 4. A needle longer than s makes last
  // negative, so the loop does not run.
  for (int32_t i = limit != 0 ? MinInt(limit - 1, last) : last; i >= 0; --i) {
    if (SameText(s->mStr + i, needle->mStr, needle->mLength, ignoreCase)) return i;
  }
  return -1;
}

int32_t KRStr_RFindChar(const KRString* s, int byte, int ignoreCase, int32_t skip) {
  return RFindChar(s->mStr, s->mLength, skip, byte, ignoreCase);
}

int32_t KRStr_RFindCharInSet(const KRString* s, const KRString* set, int ignoreCase, int32_t skip) {
  for (int32_t i = s->mLength - MaxInt(skip, 0) - 1; i >= 0; --i) {
    if (FindChar(set->mStr, set->mLength, 0, s->mStr[i], ignoreCase) >= 0) return i;
  }
  return -1;
}

int KRStr_Compare(const KRString* a, const KRString* b, int32_t, int ignoreCase) {
  // An empty text sorts before one with bytes, and two empty ones are equal: the result is 1, -1
  // or 0.
  if (a->mLength <= 0 || b->mLength <= 0) return (a->mLength > 0) - (b->mLength > 0);
  // The longer length brings the shorter text's terminator into the comparison, so "ab" sorts
  // before "abc". With the shorter length they would count as equal.
  return Compare(a->mStr, b->mStr, MaxInt(a->mLength, b->mLength), ignoreCase);
}

// Takes characters from the front and writes them from the back, each with its bytes in order. For
// "ab" and a two-byte character, a goes to index 3, b to 2 and the pair to 0 and 1. The separate
// buffer allows to and from to be the same record. The loop relies on gbk::Next to shorten rest.
void KRStr_InvertedOrder(KRString* to, const KRString* from) {
  std::string_view rest = View(from);
  std::string reversed(rest.size(), 0);
  for (size_t end = rest.size(); !rest.empty();) {
    std::string_view character = gbk::Next(rest);
    end -= character.size();
    character.copy(&reversed[end], character.size());
  }
  Assign(to, reversed);
}

// --- creating, releasing, assigning -----------------------------------------------------------------------

KRString* KRString_Create() {
  auto* s = static_cast<KRString*>(Malloc(sizeof(KRString)));
  // Malloc leaves the fields undefined, and the other operations read them.
  if (s) KRStr_Initialize1(s);
  return s;
}

int KRString_Destroy(KRString* s) {
  if (!s) return 0;
  // The text goes first, since mStr is out of reach once the record itself is freed.
  KRStr_Destroy(s);
  KRFree(s);
  return 1;
}

void KRString_Init(KRString* s) { KRStr_Initialize1(s); }
void KRString_DKRString(KRString* s) { KRStr_Destroy(s); }
// Despite the name this needs an initialised record, as Assign reads mStr and mCapacity before it
// writes. The same holds for the three functions below.
void KRString_InitByChar(KRString* s, const char* text) { Assign(s, TextOf(text)); }
void KRString_InitByString(KRString* s, const KRString* other) { Assign(s, View(other)); }
void KRString_InitByStr(KRString* s, const KRString* other) { Assign(s, View(other)); }
// Copies the bytes; other keeps its text and its block.
void KRString_Subsume(KRString* s, const KRString* other) { Assign(s, View(other)); }

void KRString_Assign(KRString* s, const KRString* other, int32_t n) {
  if (s && other) KRStr_AssignStr(s, other, 0, n);
}
void KRString_AssignString(KRString* s, const KRString* other, int32_t n) { KRString_Assign(s, other, n); }
void KRString_AssignPChar(KRString* s, const char* text) { Assign(s, TextOf(text)); }
void KRString_AssignPCharN(KRString* s, const char* text, int32_t n) { Assign(s, TextOf(text, n)); }
// The length is given explicitly, so a 0 byte also makes a text of length 1.
void KRString_AssignChar(KRString* s, int byte) {
  char one = static_cast<char>(byte);
  Assign(s, {&one, 1});
}

// --- appending, inserting, deleting -----------------------------------------------------------------------

void KRString_AppendString(KRString* s, const KRString* other, int32_t n) { Append(s, Piece(other, 0, n)); }
void KRString_AppendStr(KRString* s, const KRString* other, int32_t n) { Append(s, Piece(other, 0, n)); }
void KRString_AppendPChar(KRString* s, const char* text) { Append(s, TextOf(text)); }
void KRString_AppendPCharN(KRString* s, const char* text, int32_t n) { Append(s, TextOf(text, n)); }
void KRString_AppendChar(KRString* s, int byte) {
  char one = static_cast<char>(byte);
  Append(s, {&one, 1});
}

void KRString_AppendInt(KRString* s, int32_t value, int radix) {
  if (radix < 2 || radix > 36) return;
  // Room for a sign and the 32 digits of radix 2. There is no terminator, as Append gets the
  // length.
  char digits[33];
  char* start = digits + sizeof digits;
  // Negating as unsigned also works for the smallest int32_t, whose positive value 2147483648 does
  // not fit the signed type.
  uint32_t rest = value < 0 ? 0u - static_cast<uint32_t>(value) : value;
  // Digits come out last one first, so they are stored backwards from the end: 255 in radix 16
  // gives F, then F. Testing at the bottom lets 0 produce one digit.
  do {
    uint32_t digit = rest % radix;
    *--start = static_cast<char>(digit < 10 ? '0' + digit : 'A' + digit - 10);
    rest /= radix;
  } while (rest != 0);
  if (value < 0) *--start = '-';
  Append(s, {start, static_cast<size_t>(digits + sizeof digits - start)});
}

void KRString_Insert(KRString* s, const KRString* other, int32_t position, int32_t n) {
  KRStr_Insert(s, position, other, 0, n);
}
void KRString_InsertChar(KRString* s, int byte, int32_t position) {
  char one = static_cast<char>(byte);
  Insert(s, position, {&one, 1});
}
void KRString_InsertPChar(KRString* s, const char* text, int32_t position, int32_t n) {
  Insert(s, position, TextOf(text, n));
}
void KRString_Cut(KRString* s, int32_t position, int32_t n) { KRStr_Delete(s, position, n); }

// --- pieces -----------------------------------------------------------------------------------------------

int32_t KRString_Left(const KRString* s, KRString* out, int32_t n) { return KRString_Mid(s, out, 0, n); }

int32_t KRString_Mid(const KRString* s, KRString* out, int32_t start, int32_t n) {
  KRStr_AssignStr(out, s, start, n);
  // Read back from out, so it is the length actually stored: 0 for a start behind the end.
  return out->mLength;
}

int32_t KRString_Right(const KRString* s, KRString* out, int32_t n) {
  // A negative n gives an empty piece here, while KRString_Left takes the whole text for it. With
  // length 5 and n 2 the piece starts at 3.
  int32_t count = MinInt(MaxInt(n, 0), s->mLength);
  return KRString_Mid(s, out, s->mLength - count, count);
}

// --- length and single bytes ------------------------------------------------------------------------------

void KRString_Truncate(KRString* s, int32_t n) {
  if (n > s->mLength) return;
  // When n falls inside a two-byte character the result is shorter than n.
  KRStr_Truncate(s, static_cast<int32_t>(gbk::Cut(View(s), MaxInt(n, 0)).size()));
}

void KRString_SetCapacity(KRString* s, int32_t n) {
  n = MaxInt(n, 0);
  if (!Grow(s, n)) return;
  // Bytes behind the old text can hold leftovers, because realloc does not clear what it adds. A
  // smaller n cuts the text and keeps the block.
  s->mLength = n;
  AddNullTerminator(s);
}

// The pointer holds until the text next grows or is destroyed. For a record without a block it is
// the shared buffer, which must not be written to.
char* KRString_GetBuffer(const KRString* s) { return s ? s->mStr : nullptr; }

int KRString_CharAt(const KRString* s, int32_t i) {
  // An index outside the text gives 0 instead of reading there; KRString_GetIntegerFrom depends on
  // that to stop at the end.
  return s && i >= 0 && i < s->mLength ? static_cast<uint8_t>(s->mStr[i]) : 0;
}
int KRString_First(const KRString* s) { return KRString_CharAt(s, 0); }
int KRString_Last(const KRString* s) { return s ? KRString_CharAt(s, s->mLength - 1) : 0; }

int KRString_SetCharAt(KRString* s, int byte, int32_t i) {
  if (i < 0 || i >= s->mLength) return 0;
  s->mStr[i] = static_cast<char>(byte);
  return 1;
}

void KRString_ReplaceChar(KRString* s, int from, int to) {
  std::replace(s->mStr, s->mStr + s->mLength, static_cast<char>(from), static_cast<char>(to));
}

// Plain char can be signed, which would put bytes from 0x80 up before ASCII. This is the order
// that KRString_BinarySearch expects.
static bool LessByte(char a, char b) { return static_cast<uint8_t>(a) < static_cast<uint8_t>(b); }

int KRString_IsOrdered(const KRString* s) { return std::is_sorted(s->mStr, s->mStr + s->mLength, LessByte); }

// The bytes have to be in ascending unsigned order, as KRString_IsOrdered tests. Looking for d in
// "abcde" tries index 2, then finds it at 3. Among equal bytes, whichever one is hit first is
// returned, not necessarily the leftmost.
int32_t KRString_BinarySearch(const KRString* s, int byte) {
  int32_t low = 0, high = s->mLength - 1;
  while (low <= high) {
    int32_t middle = low + (high - low) / 2;
    int difference = KRString_CharAt(s, middle) - (byte & 0xff);
    if (difference == 0) return middle;
    difference > 0 ? high = middle - 1 : low = middle + 1;
  }
  return -1;
}

// --- case, stripping, trimming ----------------------------------------------------------------------------

void KRString_ToLowerCase(KRString* s) { KRStr_ChangeCase(s, 0); }
void KRString_ToUpperCase(KRString* s) { KRStr_ChangeCase(s, 1); }
void KRString_StripChars(KRString* s, const char* set) { KRStr_StripChars(s, 0, s->mLength, set); }
void KRString_StripWhitespace(KRString* s) { KRString_StripChars(s, kWhitespace); }
void KRString_StripWhitespace_New(KRString* s) { KRString_StripChars(s, kWhitespace_New); }
void KRString_Trim(KRString* s, const char* set, int left, int right) { KRStr_Trim(s, set, left, right); }
void KRString_CompressSet(KRString* s, const char* set, int replacement, int left, int right) {
  KRStr_CompressSet(s, set, replacement, left, right);
}
void KRString_CompressWhitespace(KRString* s, int left, int right) {
  KRStr_CompressSet(s, kWhitespace, ' ', left, right);
}

// --- searching --------------------------------------------------------------------------------------------

int32_t KRString_FindPChar(const KRString* s, const char* text, int ignoreCase) {
  return KRString_FindPCharFrom(s, text, ignoreCase, 0);
}
int32_t KRString_FindPCharFrom(const KRString* s, const char* text, int ignoreCase, int32_t from) {
  if (!text) return -1;
  // The record lives on the stack and borrows text, so it is neither grown nor destroyed. The null
  // test has to come first because Wrap measures the text.
  KRString needle = Wrap(text);
  return KRStr_FindSubstr(s, &needle, ignoreCase, from);
}
int32_t KRString_FindStr(const KRString* s, const KRString* other, int ignoreCase) {
  return KRStr_FindSubstr(s, other, ignoreCase, 0);
}
int32_t KRString_FindChar(const KRString* s, int byte, int32_t from, int ignoreCase) {
  // from and ignoreCase change places between the two layers. Both are integers, so the compiler
  // does not notice a mix-up.
  return KRStr_FindChar(s, byte, ignoreCase, from);
}
int32_t KRString_FindCharInSet(const KRString* s, const char* set, int32_t from) {
  if (!set) return -1;
  KRString bytes = Wrap(set);
  return KRStr_FindCharInSet(s, &bytes, 0, from);
}
int32_t KRString_FindStrInSet(const KRString* s, const KRString* set, int32_t from) {
  return KRStr_FindCharInSet(s, set, 0, from);
}
int32_t KRString_RFindPChar(const KRString* s, const char* text, int ignoreCase) {
  if (!text) return -1;
  KRString needle = Wrap(text);
  return KRStr_RFindSubstr(s, &needle, ignoreCase, 0);
}
int32_t KRString_RFindStr(const KRString* s, const KRString* other, int ignoreCase) {
  return KRStr_RFindSubstr(s, other, ignoreCase, 0);
}
int32_t KRString_RFindChar(const KRString* s, int byte, int32_t skip, int ignoreCase) {
  return KRStr_RFindChar(s, byte, ignoreCase, skip);
}
int32_t KRString_RFindPCharInSet(const KRString* s, const char* set, int32_t skip) {
  if (!set) return -1;
  KRString bytes = Wrap(set);
  return KRStr_RFindCharInSet(s, &bytes, 0, skip);
}
int32_t KRString_RFindStrInSet(const KRString* s, const KRString* set, int32_t skip) {
  return KRStr_RFindCharInSet(s, set, 0, skip);
}

// --- comparing --------------------------------------------------------------------------------------------

int KRString_CompareStr(const KRString* s, const KRString* other, int ignoreCase, int32_t n) {
  return KRStr_Compare(s, other, n, ignoreCase);
}
int KRString_ComparePChar(const KRString* s, const char* text, int ignoreCase, int32_t n) {
  // This 0 is also the result for equal texts, so KRString_EqPChar tests for null before it calls.
  if (!text) return 0;
  KRString other = Wrap(text);
  return KRStr_Compare(s, &other, n, ignoreCase);
}
int KRString_EqString(const KRString* s, const KRString* other, int ignoreCase) {
  return KRStr_Compare(s, other, -1, ignoreCase) == 0;
}
int KRString_EqPChar(const KRString* s, const char* text, int ignoreCase) {
  return text && KRString_ComparePChar(s, text, ignoreCase, -1) == 0;
}
int KRString_EqIgCaseString(const KRString* s, const KRString* other) {
  return KRString_EqString(s, other, 1);
}
int KRString_EqIgCasePChar(const KRString* s, const char* text) { return KRString_EqPChar(s, text, 1); }

// --- conversions ------------------------------------------------------------------------------------------

char* KRString_ToNewCString(const KRString* s) {
  // calloc leaves two 0 bytes behind the text, so only the text is copied. Adding a size_t keeps
  // the sum from overflowing int32_t.
  char* copy = static_cast<char*>(std::calloc(1, s->mLength + size_t{2}));
  if (copy) std::memcpy(copy, s->mStr, s->mLength);
  return copy;
}

char* KRString_ToCString(const KRString* s, char* buffer, int32_t size) {
  // The text is copied whole with its terminator or not at all: 5 bytes need a size of 6.
  // Otherwise the buffer keeps what it held, so the caller prepares it beforehand.
  if (buffer && s->mLength > 0 && s->mLength < size) std::memcpy(buffer, s->mStr, s->mLength + 1);
  return buffer;
}

// Adds digits from the right while place grows by the radix: "-25" gives 5, then 25, and the sign
// ends the scan with -25. A plus or a blank ends it too, so "7 42" gives 42. error is written only
// for an unusable byte and is not reset on success, so the caller sets it beforehand.
static int32_t ToInteger(std::string_view text, int32_t* error, int radix) {
  uint32_t sum = 0, place = 1;  // wraps where a number is too long
  for (size_t i = text.size(); i-- > 0;) {
    char byte = static_cast<char>(toupper(text[i]));
    if (byte == '-') return static_cast<int32_t>(0u - sum);
    if (byte == '+' || byte == ' ') break;
    bool letter = byte >= 'A' && byte <= 'F';
    if (letter && radix == 10) return 0;
    if (!letter && !KRString_IsDigit(byte)) {
      if (error) *error = -1;
      return 0;
    }
    sum += place * static_cast<uint32_t>(letter ? byte - 'A' + 10 : byte - '0');
    place *= static_cast<uint32_t>(radix);
  }
  return static_cast<int32_t>(sum);
}

int32_t KRString_ToInteger(const KRString* s, int32_t* error, int radix) {
  return ToInteger(View(s), error, radix);
}

// Returns the index behind the number, or 0 with *value untouched when none starts at position. In
// "x-42y" from 1, end passes the sign to 2 and the digits to 4, so *value is -42 and the result 4.
// A sign alone counts as a number with value 0.
int32_t KRString_GetIntegerFrom(const KRString* s, int32_t position, int32_t* value) {
  int32_t end = position;
  int sign = KRString_CharAt(s, end);
  if (sign == '-' || sign == '+') ++end;
  while (KRString_IsDigit(KRString_CharAt(s, end))) ++end;
  // Has to stay before substr: once a byte was accepted, position is known to lie inside the text.
  if (end == position) return 0;
  *value = ToInteger(View(s).substr(position, end - position), nullptr, 10);
  return end;
}

int KRString_IsAlpha(int byte) {
  byte = toupper(byte);
  return byte >= 'A' && byte <= 'Z';
}
// Backspace is not included, although kWhitespace has it.
int KRString_IsSpace(int byte) { return byte == '\t' || byte == '\n' || byte == '\r' || byte == ' '; }
int KRString_IsDigit(int byte) { return byte >= '0' && byte <= '9'; }

uint16_t* KRString_GetUChar(const KRString* s) {
  return s ? KRString_PCharToPUChar(s->mStr, s->mLength) : nullptr;
}

uint16_t* KRString_PCharToPUChar(const char* bytes, int32_t n) {
  if (!bytes || n < 0) return nullptr;
  // One unit more than there are bytes, so a 0 follows the last one. Zeroed memory also supplies
  // the empty unit behind a two-byte character.
  auto* units = static_cast<uint16_t*>(std::calloc(n + size_t{1}, sizeof(uint16_t)));
  if (!units) return nullptr;
  for (int32_t i = 0; i < n; ++i) {
    units[i] = static_cast<uint8_t>(bytes[i]);
    if (units[i] < 0x80) continue;
    // The bytes C4 E3 41 become the units C4E3, 0000 and 0041, so a unit's index equals its byte's
    // index. A first byte with nothing behind it gets 0 as its low half.
    units[i] = static_cast<uint16_t>(units[i] << 8 | (i + 1 < n ? static_cast<uint8_t>(bytes[i + 1]) : 0));
    ++i;
  }
  return units;
}

char* KRString_PUCharToPChar(const uint16_t* units, int32_t n) {
  if (!units || n < 1) return nullptr;
  char* bytes = static_cast<char*>(std::calloc(1, n + size_t{1}));
  // Each unit is narrowed to its low byte, so 0x0041 becomes 0x41.
  if (bytes) std::copy(units, units + n, bytes);
  return bytes;
}

uint16_t KRString_CharToUChar(int byte) {
  // What code page 1252 has at 0x80 to 0x9f.
  static const uint16_t gHackTable[32] = {0xfffd, 0xfffd, 0x201a, 0x0192, 0x201e, 0x2026, 0x2020, 0x2021,
                                          0x02c6, 0x2030, 0x0160, 0x2039, 0x0152, 0xfffd, 0xfffd, 0xfffd,
                                          0xfffd, 0x2018, 0x2019, 0x201c, 0x201d, 0x2022, 0x2013, 0x2014,
                                          0x02dc, 0x2122, 0x0161, 0x203a, 0x0153, 0xfffd, 0xfffd, 0x0178};
  byte &= 0xff;
  return byte < 0x20 ? gHackTable[byte] : static_cast<uint16_t>(byte);
}

int KRString_UCharToChar(uint16_t unit) { return unit & 0xff; }

}  // namespace ktv
