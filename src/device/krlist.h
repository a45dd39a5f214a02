// Pointer arrays and linked lists. Neither ever frees what its items point to.
#pragma once

#include <cstdint>

namespace ktv {

constexpr int32_t kGrowArrayBy = 8;

struct KR_Array {
  int32_t mCapacity;
  int32_t mCount;
  void** mItems;
};

int KR_ArrayInit(KR_Array* a, int32_t n);
void KR_ArrayDestroy(KR_Array* a);  // frees the slots, leaves the fields: KR_ArrayInit before any further use
int32_t KR_ArrayCount1(const KR_Array* a);
void* KR_ArrayElementAt1(const KR_Array* a, int32_t i);
int32_t KR_ArrayIndexOf(const KR_Array* a, const void* item);
int KR_ArrayInsertElementAt(KR_Array* a, void* item, int32_t i);
int KR_ArrayAppendElement(KR_Array* a, void* item);
int KR_ArrayReplaceElementAt(KR_Array* a, void* item, int32_t i);  // grows the array up to i when needed
int KR_ArrayRemoveElementAt(KR_Array* a, int32_t i);
int KR_ArrayRemoveElement(KR_Array* a, const void* item);
void KR_ArrayClear(KR_Array* a);

// Any record from Malloc that begins with these two links can be a node. Removing a node frees it: fetch the
// next one before.
struct KRListNode {
  KRListNode* mPrev;
  KRListNode* mNext;
};

struct KRList {
  KRListNode* mTail;
  KRListNode* mHead;
  int32_t mCount;
};

KRList* InitializeList(KRList* list);
KRListNode* GetHeadOfList(const KRList* list);
KRListNode* GetTailOfList(const KRList* list);
int32_t GetListLength(const KRList* list);
KRListNode* GetNextLink(const KRListNode* node);
KRListNode* GetPrevLink(const KRListNode* node);
void AddLinkToLink(KRListNode* a, KRListNode* b);
KRListNode* AddToList(KRList* list, KRListNode* a, KRListNode* b);  // b after a; one null: a last, or b first
KRListNode* AddToFrontOfList(KRList* list, KRListNode* node);
KRListNode* AddToEndOfList(KRList* list, KRListNode* node);
void* DeleteFromList(KRList* list, KRListNode* node);  // null when nothing was removed
void* DeleteFromFrontOfList(KRList* list);
void* DeleteFromEndOfList(KRList* list);

// Lists whose nodes hold one word (a number or a pointer).
int KRC_List_List(KRList* list);
int KRC_List_DList(KRList* list);
int32_t KRC_List_GetLength(const KRList* list);
KRListNode* KRC_List_GetHead(const KRList* list);
KRListNode* KRC_List_GetTail(const KRList* list);
KRListNode* KRC_List_GetNext(const KRListNode* node);
KRListNode* KRC_List_GetPrev(const KRListNode* node);
intptr_t KRC_List_GetData(const KRListNode* node);
KRListNode* KRC_List_AddTail(KRList* list, intptr_t data);
KRListNode* KRC_List_AddHead(KRList* list, intptr_t data);
KRListNode* KRC_List_Insert(KRList* list, intptr_t data, KRListNode* after);
void* KRC_List_RemoveTail(KRList* list);
void* KRC_List_RemoveHead(KRList* list);
int KRC_List_RemoveAll(KRList* list);
void* KRC_List_RemoveAt(KRList* list, KRListNode* node);
void* KRC_List_Remove(KRList* list, intptr_t data);

}  // namespace ktv
