/*
 * Keeps pointers in growing arrays and nodes in doubly linked lists. Array insertions and
 * replacements share one growth step that moves the slots to a new block, so a saved mItems may be
 * stale after them. The list functions relink the neighbours or the list's ends and keep mCount in
 * step. The word lists put each number or pointer into a node they allocate and then use the same
 * list functions; they accept a null list, which the plain ones do not.
 */
#include "device/krlist.h"

#include <algorithm>
#include <cstdlib>

#include "device/krstring.h"

namespace ktv {

static void** NewSlots(int32_t n) { return static_cast<void**>(std::calloc(n, sizeof(void*))); }

// Replaces the slots by a larger block; false leaves the array as it was.
static bool Grow(KR_Array* a, int32_t capacity) {
  void** items = NewSlots(capacity);
  if (!items) return false;
  // capacity must not be below mCount, or this copy runs past the new block. The old slots are
  // freed only after it.
  if (a->mItems) std::copy_n(a->mItems, a->mCount, items);
  std::free(a->mItems);
  a->mItems = items;
  a->mCapacity = capacity;
  return true;
}

// Overwrites the fields unseen, so an array that holds slots must be cleared first or they leak.
// Even n = 0 makes room for 8 items.
int KR_ArrayInit(KR_Array* a, int32_t n) {
  if (!a) return 0;
  *a = {0, 0, nullptr};
  return Grow(a, MaxInt(n, kGrowArrayBy));
}

void KR_ArrayDestroy(KR_Array* a) {
  if (a) std::free(a->mItems);
}

int32_t KR_ArrayCount1(const KR_Array* a) { return a ? a->mCount : 0; }

void* KR_ArrayElementAt1(const KR_Array* a, int32_t i) {
  return a && i >= 0 && i < a->mCount ? a->mItems[i] : nullptr;
}

int32_t KR_ArrayIndexOf(const KR_Array* a, const void* item) {
  for (int32_t i = 0; i < KR_ArrayCount1(a); ++i) {
    if (a->mItems[i] == item) return i;
  }
  return -1;
}

int KR_ArrayInsertElementAt(KR_Array* a, void* item, int32_t i) {
  if (!a || i < 0 || i > a->mCount) return 0;
  if (a->mCount + 1 > a->mCapacity && !Grow(a, a->mCount + kGrowArrayBy)) return 0;
  // Copies from the back because the ranges overlap; going forward would repeat the item at i over
  // the rest.
  std::copy_backward(a->mItems + i, a->mItems + a->mCount, a->mItems + a->mCount + 1);
  a->mItems[i] = item;
  ++a->mCount;
  return 1;
}

int KR_ArrayAppendElement(KR_Array* a, void* item) {
  return a ? KR_ArrayInsertElementAt(a, item, a->mCount) : 0;
}

int KR_ArrayReplaceElementAt(KR_Array* a, void* item, int32_t i) {
  if (!a || i < 0) return 0;
  // With 3 items, capacity 8 and i = 10 this asks for 3 + max(8, 8) = 11 slots, just enough for
  // index 10.
  if (i >= a->mCapacity && !Grow(a, a->mCount + MaxInt(kGrowArrayBy, i - a->mCount + 1))) return 0;
  if (i >= a->mCount) {
    // Removing an item only shifts and counts down, so slots behind mCount can hold old pointers;
    // the gap must be nulled.
    std::fill(a->mItems + a->mCount, a->mItems + i, nullptr);
    a->mCount = i + 1;
  }
  a->mItems[i] = item;
  return 1;
}

int KR_ArrayRemoveElementAt(KR_Array* a, int32_t i) {
  if (!a || i < 0 || i >= a->mCount) return 0;
  std::copy(a->mItems + i + 1, a->mItems + a->mCount, a->mItems + i);
  --a->mCount;
  return 1;
}

int KR_ArrayRemoveElement(KR_Array* a, const void* item) {
  // An item that is not there gives -1, which the removal refuses.
  return KR_ArrayRemoveElementAt(a, KR_ArrayIndexOf(a, item));
}

void KR_ArrayClear(KR_Array* a) {
  if (!a) return;
  std::free(a->mItems);
  *a = {0, 0, nullptr};
}

// --- lists ------------------------------------------------------------------------------------------------

KRList* InitializeList(KRList* list) {
  *list = {nullptr, nullptr, 0};
  return list;
}

KRListNode* GetHeadOfList(const KRList* list) { return list->mHead; }
KRListNode* GetTailOfList(const KRList* list) { return list->mTail; }
int32_t GetListLength(const KRList* list) { return list->mCount; }
KRListNode* GetNextLink(const KRListNode* node) { return node->mNext; }
KRListNode* GetPrevLink(const KRListNode* node) { return node->mPrev; }

// a->mNext is read before it is overwritten. The list's ends and count are not touched here.
void AddLinkToLink(KRListNode* a, KRListNode* b) {
  b->mPrev = a;
  b->mNext = a->mNext;
  if (a->mNext) a->mNext->mPrev = b;
  a->mNext = b;
}

// In an empty list the new node becomes the tail as well; otherwise the old head points back to
// it.
KRListNode* AddToFrontOfList(KRList* list, KRListNode* node) {
  node->mPrev = nullptr;
  node->mNext = list->mHead;
  (list->mHead ? list->mHead->mPrev : list->mTail) = node;
  list->mHead = node;
  ++list->mCount;
  return node;
}

KRListNode* AddToEndOfList(KRList* list, KRListNode* node) {
  node->mPrev = list->mTail;
  node->mNext = nullptr;
  (list->mTail ? list->mTail->mNext : list->mHead) = node;
  list->mTail = node;
  ++list->mCount;
  return node;
}

KRListNode* AddToList(KRList* list, KRListNode* a, KRListNode* b) {
  if (!b) return AddToEndOfList(list, a);
  if (!a) return AddToFrontOfList(list, b);
  AddLinkToLink(a, b);
  ++list->mCount;
  return b;
}

// node must belong to list, which is not checked. The list comes back only as a sign that
// something was removed.
void* DeleteFromList(KRList* list, KRListNode* node) {
  if (list->mCount <= 0 || !node) return nullptr;
  (node->mPrev ? node->mPrev->mNext : list->mHead) = node->mNext;
  (node->mNext ? node->mNext->mPrev : list->mTail) = node->mPrev;
  --list->mCount;
  KRFree(node);
  return list;
}

void* DeleteFromFrontOfList(KRList* list) { return DeleteFromList(list, list->mHead); }
void* DeleteFromEndOfList(KRList* list) { return DeleteFromList(list, list->mTail); }

// --- lists of words ---------------------------------------------------------------------------------------

namespace {
// The links come first, so a DataNode can be handed around and freed as a KRListNode.
struct DataNode : KRListNode {
  intptr_t mData;
};
}  // namespace

static KRListNode* NewNode(intptr_t data) {
  auto* node = static_cast<DataNode*>(Malloc(sizeof(DataNode)));
  if (node) node->mData = data;
  return node;
}

int KRC_List_List(KRList* list) { return list && InitializeList(list) ? 1 : 0; }
int KRC_List_DList(KRList* list) { return KRC_List_RemoveAll(list); }
int32_t KRC_List_GetLength(const KRList* list) { return list ? list->mCount : 0; }
KRListNode* KRC_List_GetHead(const KRList* list) { return list ? list->mHead : nullptr; }
KRListNode* KRC_List_GetTail(const KRList* list) { return list ? list->mTail : nullptr; }
KRListNode* KRC_List_GetNext(const KRListNode* node) { return node ? node->mNext : nullptr; }
KRListNode* KRC_List_GetPrev(const KRListNode* node) { return node ? node->mPrev : nullptr; }
intptr_t KRC_List_GetData(const KRListNode* node) {
  return node ? static_cast<const DataNode*>(node)->mData : 0;
}

KRListNode* KRC_List_AddTail(KRList* list, intptr_t data) { return KRC_List_Insert(list, data, nullptr); }

KRListNode* KRC_List_AddHead(KRList* list, intptr_t data) {
  KRListNode* node = list ? NewNode(data) : nullptr;
  return node ? AddToFrontOfList(list, node) : nullptr;
}

KRListNode* KRC_List_Insert(KRList* list, intptr_t data, KRListNode* after) {
  KRListNode* node = list ? NewNode(data) : nullptr;
  if (!node) return nullptr;
  // AddToList does not move mTail, so adding behind the tail goes through AddToEndOfList.
  return after && after != list->mTail ? AddToList(list, after, node) : AddToEndOfList(list, node);
}

void* KRC_List_RemoveTail(KRList* list) { return list ? DeleteFromEndOfList(list) : nullptr; }
void* KRC_List_RemoveHead(KRList* list) { return list ? DeleteFromFrontOfList(list) : nullptr; }

int KRC_List_RemoveAll(KRList* list) {
  if (!list) return 0;
  // Ends when the list is empty and the deletion returns null.
  while (DeleteFromFrontOfList(list)) {
  }
  return 1;
}

void* KRC_List_RemoveAt(KRList* list, KRListNode* node) {
  return list ? DeleteFromList(list, node) : nullptr;
}

void* KRC_List_Remove(KRList* list, intptr_t data) {
  for (KRListNode* node = KRC_List_GetHead(list); node; node = node->mNext) {
    // Must return here: the node is freed, and the loop would read its mNext. Later nodes with the
    // same data stay.
    if (KRC_List_GetData(node) == data) return DeleteFromList(list, node);
  }
  return nullptr;
}

}  // namespace ktv
