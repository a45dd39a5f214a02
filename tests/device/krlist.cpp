/*
 * Runs the linked list and the pointer array through insertions and removals and compares the
 * results with plain expected sequences. The list is inspected through its raw links, so a wrong
 * back link or count shows up even when the forward order is right. The array is judged by its
 * order, count and capacity, and by what it answers for positions outside its contents.
 */
#include "device/krlist.h"

#include <gtest/gtest.h>

#include <vector>

namespace ktv {
namespace {

std::vector<intptr_t> Items(const KRList& list) {
  std::vector<intptr_t> items, backwards;
  for (KRListNode* node = list.mHead; node; node = node->mNext) items.push_back(KRC_List_GetData(node));
  for (KRListNode* node = list.mTail; node; node = node->mPrev) {
    backwards.insert(backwards.begin(), KRC_List_GetData(node));
  }
  // Both walks must agree, which catches a node whose mPrev was not updated along with mNext.
  EXPECT_EQ(items, backwards);
  EXPECT_EQ(list.mCount, static_cast<int32_t>(items.size()));
  return items;
}

TEST(List, KeepsItsLinksThroughEveryInsertionAndRemoval) {
  using Data = std::vector<intptr_t>;
  KRList list;
  KRC_List_List(&list);
  EXPECT_EQ(KRC_List_RemoveHead(&list), nullptr);
  KRC_List_AddHead(&list, 2);
  KRC_List_AddHead(&list, 1);
  KRListNode* last = KRC_List_AddTail(&list, 4);
  // Insert places the item after the given node: the list is 1, 2, 4 and last->mPrev holds 2, so 3
  // lands before 4. A null node means the tail.
  KRC_List_Insert(&list, 3, last->mPrev);
  KRC_List_Insert(&list, 5, last);
  KRC_List_Insert(&list, 6, nullptr);
  EXPECT_EQ(Items(list), (Data{1, 2, 3, 4, 5, 6}));
  EXPECT_EQ(KRC_List_Remove(&list, 9), nullptr);
  EXPECT_NE(KRC_List_Remove(&list, 3), nullptr);
  KRC_List_RemoveHead(&list);
  KRC_List_RemoveTail(&list);
  EXPECT_EQ(Items(list), (Data{2, 4, 5}));
  KRC_List_DList(&list);
  EXPECT_EQ(Items(list), Data{});
}

TEST(Array, GrowsByEightAndKeepsTheOrder) {
  int items[32];
  KR_Array array;
  KR_ArrayInit(&array, 1);
  EXPECT_EQ(array.mCapacity, 8);
  for (int i = 0; i < 8; ++i) KR_ArrayAppendElement(&array, &items[i]);
  // With eight elements the last valid position for an insertion is 8, so 9 is refused and nothing
  // grows.
  EXPECT_EQ(KR_ArrayInsertElementAt(&array, &items[9], 9), 0);
  EXPECT_EQ(KR_ArrayInsertElementAt(&array, &items[8], 0), 1);
  EXPECT_EQ(array.mCapacity, 16);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(KR_ArrayIndexOf(&array, &items[i]), i + 1);
  EXPECT_EQ(KR_ArrayRemoveElement(&array, &items[8]), 1);
  EXPECT_EQ(KR_ArrayElementAt1(&array, 0), &items[0]);
  EXPECT_EQ(KR_ArrayElementAt1(&array, 8), nullptr);
  // Clear gives up the grown storage too: the next append starts again at 8, not 16.
  KR_ArrayClear(&array);
  KR_ArrayAppendElement(&array, items);
  EXPECT_EQ(array.mCapacity, 8);
  KR_ArrayDestroy(&array);

  KR_ArrayInit(&array, 0);
  // Replacing beyond the end extends the array to exactly index + 1, here 21, without rounding up
  // to a multiple of eight. The skipped positions read as null.
  KR_ArrayReplaceElementAt(&array, items, 20);
  EXPECT_EQ(array.mCapacity, 21);
  EXPECT_EQ(array.mCount, 21);
  EXPECT_EQ(KR_ArrayElementAt1(&array, 19), nullptr);
  KR_ArrayDestroy(&array);
}

}  // namespace
}  // namespace ktv
