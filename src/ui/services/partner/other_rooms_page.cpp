// The partner's other rooms. A tap opens the menu for a gift to one of them.

#include "ui/services/partner/pages.h"
#include "ui/window/registry.h"

namespace ktv {

namespace {

constexpr Column kColumns[] = {
    {"房台号", 40, 364}, {"状态", 364, 704}, {"订房人", 704, 1161}, {"开台时间", 1161, 1240}};

std::vector<TovelOtherRoomInfo> rooms;

std::vector<TovelOtherRoomInfo> AskRooms(const char* list) {
  return GetDataBaseForTovel(kTovelOtherRooms, {std::to_string(int64_t(GetTovelRoomInfo().firstNumber) + 1),
                                                "", list, "0", "0", "0", "", TovelStaffNumber(), "", ""})
      .List<TovelOtherRoomInfo>();
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  rooms = AskRooms("4");
  for (const TovelOtherRoomInfo& room : AskRooms("5")) {
    if (room.isMarked) rooms.push_back(room);
  }
  view.lDBTotal = int(rooms.size());
  EnterLevel(view);
  SetPath(view, CurrentLevel().szNavigation);
  return 1;
}

void DrawRoom(const WindowRecord&, Canvas& canvas, int place, int index) {
  constexpr size_t kLongest = 24;
  const TovelOtherRoomInfo& room = rooms[index];
  const Column& time = kColumns[3];
  DrawInColumn(canvas, kColumns[0], place, room.number, kLongest);
  DrawInColumn(canvas, kColumns[1], place,
               room.state[0] == 'I'   ? "消费中"
               : room.state[0] == 'S' ? "预买房"
                                      : "");
  DrawInColumn(canvas, kColumns[2], place, room.booker, kLongest);
  canvas.WriteRight(time.right, RowTop(place),
                    canvas.Fit(room.openingTime, kCellStyle, time.right - time.left), kCellStyle);
}

void Choose(WindowRecord&, int index) {
  if (gszOtherRoomIP != rooms[index].number) gTovelGiftCart = {};  // it was for another one
  gnIsOtherRoom = gnIsPresent = true;
  gszOtherRoomIP = gszOtherRoomName = rooms[index].number;
  ClearTovelRecipeTypeNo();
  GoDeeper(kDrinkRecipeView, PathWith("房台: " + gszOtherRoomName + " 赠送"));
}

constexpr ListKey kKeys[] = {{kPreviousPageKey.id, TurnToPreviousPage},
                             {kNextPageKey.id, TurnToNextPage},
                             kBackKey,
                             kBillHomeKey,
                             {.id = kRowKeyId, .run = Choose, .isOfRecord = true}};
constexpr PagedList kList = {
    .perPage = kRowsOfPage,
    .keys = kKeys,
    .cells = kRowButtons,
    .DrawPage = [](const WindowRecord&, Canvas& canvas, HDC) { DrawHeads(canvas, kColumns); },
    .DrawCell = DrawRoom,
    .hasPath = true,
    .background = PageBackground::kAsItIs};

void Destroy(WindowRecord& view) {
  rooms.clear();
  NewDrinkViewDestroyNormal(view);
}

}  // namespace

void TovelDrinkOtherRoomViewCreate(WindowRecord& view) {
  SetUpPagedList(view, kList, {.Destroy = Destroy, .Initialize = Initialize});
}

}  // namespace ktv
