// KRString, the growable byte string that the system's modules hand around, and the heap and byte helpers
// below it. Texts are GBK.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <string_view>

namespace ktv {

// --- heap -------------------------------------------------------------------------------------------------

void* Malloc(int32_t size);
void KRFree(void* block);
void* Realloc(void* block, int32_t size);
void* Calloc(int32_t count, int32_t size);  // allocates nothing: always null
void KR_InitMem();

struct FreeBlock {
  void operator()(void* block) const { std::free(block); }
};
// Owns a block that a function hands out for its caller to free.
template <typename T>
using HeapBlock = std::unique_ptr<T, FreeBlock>;

// --- ASCII ------------------------------------------------------------------------------------------------
// Only the 26 ASCII letters change, whatever the locale. Inside this name space they hide the C library's.

constexpr int toupper(int byte) {
  byte &= 0xff;
  return byte >= 'a' && byte <= 'z' ? byte - 0x20 : byte;
}
constexpr int tolower(int byte) {
  byte &= 0xff;
  return byte >= 'A' && byte <= 'Z' ? byte + 0x20 : byte;
}
int stricmp(const char* a, const char* b);
int strnicmp(const char* a, const char* b, int32_t n);
int32_t KRStrLen(const char* text);
int KRstrcpy(char* out, const char* text);

// --- byte ranges ------------------------------------------------------------------------------------------

constexpr int32_t MinInt(int32_t a, int32_t b) { return a < b ? a : b; }
constexpr int32_t MaxInt(int32_t a, int32_t b) { return a > b ? a : b; }

void ShiftCharsLeft(char* buffer, int32_t length, int32_t position, int32_t n);
void ShiftCharsRight(char* buffer, int32_t length, int32_t position, int32_t n);
void CopyChars(char* to, int32_t toPosition, const char* from, int32_t fromPosition, int32_t n);
int32_t FindChar(const char* buffer, int32_t length, int32_t from, int byte, int ignoreCase);
int32_t RFindChar(const char* buffer, int32_t length, int32_t skip, int byte, int ignoreCase);
int Compare(const char* a, const char* b, int32_t n, int ignoreCase);
int ConvertCase(char* buffer, int32_t length, int toUpper);
int32_t StripChars(char* buffer, int32_t start, int32_t count, const char* set);
int32_t TrimChars(char* buffer, int32_t length, const char* set, int left, int right);
int32_t CompressChars(char* buffer, int32_t length, const char* set, int replacement, int left, int right);

// --- the record -------------------------------------------------------------------------------------------

struct KRString {
  int32_t mLength;    // bytes of text, without the terminator
  int32_t mCapacity;  // bytes of text that fit; 0 on the shared empty buffer
  char* mStr;         // always ends with a 0 at mLength
};

extern const char kWhitespace[];      // backspace, tab, CR, LF, blank
extern const char kWhitespace_New[];  // the same without the blank

char* GetSharedEmptyBuffer();  // never written to, never freed
void AddNullTerminator(KRString* s);

// Operations in place. A negative count means: up to the end.
void KRStr_Initialize1(KRString* s);
void KRStr_Initialize2(KRString* s, char* buffer, int32_t capacity, int32_t length);  // buffer: a heap block
void KRStr_Initialize3(KRString* s);
void KRStr_Destroy(KRString* s);
void KRStr_EnsureCapacity(KRString* s, int32_t n);
void KRStr_GrowCapacity(KRString* s, int32_t n);
void KRStr_AssignStr(KRString* to, const KRString* from, int32_t start, int32_t n);
void KRStr_AssignChar(KRString* s, const char* text);
void KRStr_AppendStr(KRString* to, const KRString* from, int32_t start, int32_t n);
void KRStr_AppendChar(KRString* s, const char* text);  // the whole text
void KRStr_Insert(KRString* to, int32_t position, const KRString* from, int32_t start, int32_t n);
void KRStr_Delete(KRString* s, int32_t position, int32_t n);
void KRStr_Truncate(KRString* s, int32_t n);  // may cut a two-byte character; KRString_Truncate does not
void KRStr_ChangeCase(KRString* s, int toUpper);
void KRStr_StripChars(KRString* s, int32_t start, int32_t count, const char* set);
void KRStr_Trim(KRString* s, const char* set, int left, int right);
void KRStr_CompressSet(KRString* s, const char* set, int replacement, int left, int right);
int32_t KRStr_FindSubstr(const KRString* s, const KRString* needle, int ignoreCase, int32_t from);
int32_t KRStr_FindChar(const KRString* s, int byte, int ignoreCase, int32_t from);
int32_t KRStr_FindCharInSet(const KRString* s, const KRString* set, int ignoreCase, int32_t from);
int32_t KRStr_RFindSubstr(const KRString* s, const KRString* needle, int ignoreCase, int32_t limit);
int32_t KRStr_RFindChar(const KRString* s, int byte, int ignoreCase, int32_t skip);
int32_t KRStr_RFindCharInSet(const KRString* s, const KRString* set, int ignoreCase, int32_t skip);
int KRStr_Compare(const KRString* a, const KRString* b, int32_t n, int ignoreCase);  // n is not used
void KRStr_InvertedOrder(KRString* to, const KRString* from);                        // reversed by characters

// --- creating, releasing, assigning -----------------------------------------------------------------------

KRString* KRString_Create();  // released by KRString_Destroy
int KRString_Destroy(KRString* s);
void KRString_Init(KRString* s);  // for a record inside another one; released by KRString_DKRString
void KRString_DKRString(KRString* s);
void KRString_InitByChar(KRString* s, const char* text);
void KRString_InitByString(KRString* s, const KRString* other);
void KRString_InitByStr(KRString* s, const KRString* other);
void KRString_Subsume(KRString* s, const KRString* other);
void KRString_Assign(KRString* s, const KRString* other, int32_t n);
void KRString_AssignString(KRString* s, const KRString* other, int32_t n);
void KRString_AssignPChar(KRString* s, const char* text);
void KRString_AssignPCharN(KRString* s, const char* text, int32_t n);
void KRString_AssignChar(KRString* s, int byte);

struct DestroyKRString {
  void operator()(KRString* s) const { KRString_Destroy(s); }
};
using KRStringPtr = std::unique_ptr<KRString, DestroyKRString>;

inline std::string_view View(const KRString* s) {
  return s && s->mLength > 0 ? std::string_view(s->mStr, s->mLength) : std::string_view();
}

// --- appending, inserting, deleting -----------------------------------------------------------------------

void KRString_AppendString(KRString* s, const KRString* other, int32_t n);
void KRString_AppendStr(KRString* s, const KRString* other, int32_t n);
void KRString_AppendPChar(KRString* s, const char* text);
void KRString_AppendPCharN(KRString* s, const char* text, int32_t n);
void KRString_AppendChar(KRString* s, int byte);
void KRString_AppendInt(KRString* s, int32_t value, int radix);
void KRString_Insert(KRString* s, const KRString* other, int32_t position, int32_t n);
void KRString_InsertChar(KRString* s, int byte, int32_t position);
void KRString_InsertPChar(KRString* s, const char* text, int32_t position, int32_t n);
void KRString_Cut(KRString* s, int32_t position, int32_t n);

// --- pieces, into a second string; the new length is the result -------------------------------------------

int32_t KRString_Left(const KRString* s, KRString* out, int32_t n);
int32_t KRString_Mid(const KRString* s, KRString* out, int32_t start, int32_t n);
int32_t KRString_Right(const KRString* s, KRString* out, int32_t n);

// --- length and single bytes ------------------------------------------------------------------------------

void KRString_Truncate(KRString* s, int32_t n);     // never splits a two-byte character
void KRString_SetCapacity(KRString* s, int32_t n);  // sets the LENGTH; the caller fills the new bytes
char* KRString_GetBuffer(const KRString* s);
int KRString_CharAt(const KRString* s, int32_t i);  // 0 to 255
int KRString_First(const KRString* s);
int KRString_Last(const KRString* s);
int KRString_SetCharAt(KRString* s, int byte, int32_t i);
void KRString_ReplaceChar(KRString* s, int from, int to);
int KRString_IsOrdered(const KRString* s);
int32_t KRString_BinarySearch(const KRString* s, int byte);

// --- case, stripping, trimming ----------------------------------------------------------------------------

void KRString_ToLowerCase(KRString* s);
void KRString_ToUpperCase(KRString* s);
void KRString_StripChars(KRString* s, const char* set);
void KRString_StripWhitespace(KRString* s);
void KRString_StripWhitespace_New(KRString* s);
void KRString_Trim(KRString* s, const char* set, int left, int right);
void KRString_CompressSet(KRString* s, const char* set, int replacement, int left, int right);
void KRString_CompressWhitespace(KRString* s, int left, int right);

// --- searching: a byte index, or -1 -----------------------------------------------------------------------

int32_t KRString_FindPChar(const KRString* s, const char* text, int ignoreCase);
int32_t KRString_FindPCharFrom(const KRString* s, const char* text, int ignoreCase, int32_t from);
int32_t KRString_FindStr(const KRString* s, const KRString* other, int ignoreCase);
int32_t KRString_FindChar(const KRString* s, int byte, int32_t from, int ignoreCase);
int32_t KRString_FindCharInSet(const KRString* s, const char* set, int32_t from);
int32_t KRString_FindStrInSet(const KRString* s, const KRString* set, int32_t from);
int32_t KRString_RFindPChar(const KRString* s, const char* text, int ignoreCase);
int32_t KRString_RFindStr(const KRString* s, const KRString* other, int ignoreCase);
int32_t KRString_RFindChar(const KRString* s, int byte, int32_t skip, int ignoreCase);
int32_t KRString_RFindPCharInSet(const KRString* s, const char* set, int32_t skip);
int32_t KRString_RFindStrInSet(const KRString* s, const KRString* set, int32_t skip);

// --- comparing; n is not used -----------------------------------------------------------------------------

int KRString_CompareStr(const KRString* s, const KRString* other, int ignoreCase, int32_t n);
int KRString_ComparePChar(const KRString* s, const char* text, int ignoreCase, int32_t n);
int KRString_EqString(const KRString* s, const KRString* other, int ignoreCase);
int KRString_EqPChar(const KRString* s, const char* text, int ignoreCase);
int KRString_EqIgCaseString(const KRString* s, const KRString* other);
int KRString_EqIgCasePChar(const KRString* s, const char* text);

// --- conversions ------------------------------------------------------------------------------------------

char* KRString_ToNewCString(const KRString* s);                           // the caller frees it
char* KRString_ToCString(const KRString* s, char* buffer, int32_t size);  // leaves it alone when s is empty
int32_t KRString_ToInteger(const KRString* s, int32_t* error,
                           int radix);  // reads from the last byte backwards
int32_t KRString_GetIntegerFrom(const KRString* s, int32_t position, int32_t* value);
int KRString_IsAlpha(int byte);
int KRString_IsSpace(int byte);
int KRString_IsDigit(int byte);

// 16-bit characters: a two-byte character fills one unit and leaves the next one 0. The caller frees blocks.
uint16_t* KRString_GetUChar(const KRString* s);
uint16_t* KRString_PCharToPUChar(const char* bytes, int32_t n);
char* KRString_PUCharToPChar(const uint16_t* units, int32_t n);
uint16_t KRString_CharToUChar(int byte);
int KRString_UCharToChar(uint16_t unit);

}  // namespace ktv
