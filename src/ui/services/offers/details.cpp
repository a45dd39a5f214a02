// The page of one hotel and that of one show: its picture, its particulars, and the code that books it.

#include <algorithm>
#include <optional>
#include <string>

#include "device/gbk.h"
#include "device/log.h"
#include "ui/lists/flat_page.h"
#include "ui/services/offers/cards.h"
#include "ui/services/offers/offers.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/offer_details";
constexpr int32_t kWholeWithNeighbours = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole);
constexpr uint32_t kWhite = 0xFFFFFFFF, kLight = 0xFFD2D2D2, kGrey = 0xFF787878;

TextStyle Style(int size, uint32_t colour) { return {LanguageFont(1), size, colour, true}; }

// `kind` is the id of the offers' page to return to; the row's window uses its module id to decide
// which cards it asks for.
void BackToOffers(uint32_t kind, const char* caption) {
  SwitchView(kOffersView, {.module = kind, .show = kWholeWithNeighbours, .caption = caption});
}

// ---- A hotel

std::optional<HotelRecord> hotel;

// True only when the picture is drawn, so that the caller can leave out the edge otherwise.
// `field` serves the log alone.
bool DrawHotelPicture(HDC to, const KMRect& box, std::string_view address, const char* field) {
  const PictureState state = DrawServicePicture(to, box, address, {kHotelPage});
  if (state == PictureState::kMissing)
    DebugLog(kSource, __LINE__, "ERROR: pHotel->%s: %.*s", field, int(address.size()), address.data());
  return state == PictureState::kThere;
}

// Name, tag and suffix share one line: each Write returns where its text ended, and the next piece
// starts from there.
void DrawHotelName(HDC to, Canvas& canvas) {
  constexpr int kTagEnd = 800;
  int x = canvas.Write(365, 190, gbk::Field(hotel->name), Style(24, kLight), 974);
  // The tag needs room to begin before 800: after a name that ends at 774 it starts at 799 and is
  // drawn, after one that ends at 775 it is left out.
  if (hotel->tag[0] && x + 25 < kTagEnd) {
    LayAt(to, x + 10, 193, SkinPictureOf(kBlueBar));
    x = canvas.Write(x + 25, 195, gbk::Field(hotel->tag), Style(16, kWhite), kTagEnd) + 22;
  } else {
    x += 5;
  }
  canvas.Write(x, 190, gbk::Field(hotel->suffix), Style(24, kLight), 900);
}

// Of a long address the end tells most.
void DrawWay(Canvas& canvas) {
  constexpr int kLeft = 365, kTop = 437, kRoom = 469;
  const TextStyle style = Style(18, kLight);
  const int end = canvas.Write(kLeft, kTop, std::string(gbk::Field(hotel->distance)) + " | ", style, 900);
  std::string address(gbk::Field(hotel->address));
  // The distance and the address share 469 pixels, so a longer distance leaves less for the
  // address, down to 0.
  const int room = std::max(kRoom - (end - kLeft), 0), width = canvas.Width(address, style);
  if (width > room) {
    // Estimates the bytes to keep from the share of the width that fits: 60 bytes measuring 600 in
    // a room of 300 keep 30. The width exceeds the room here, so it cannot be 0 as a divisor.
    const size_t kept = address.size() * size_t(room) / size_t(width);
    // Takes away the front, as measured by gbk::Cut, and puts the dots in its place.
    address.replace(0, gbk::Cut(address, address.size() - kept).size(), "...");
  }
  canvas.Write(end + 10, kTop, address, style);
}

int DrawHotel(WindowRecord& view, int) {
  constexpr KMRect kPhoto = {40, 180, 240, 350};
  ShowAllButtons(view);
  const HDC to = BeginFlatPage(view);
  // `hotel` is empty once the page has been destroyed, and the functions below read it unchecked,
  // so this test has to come before them.
  if (!hotel) return 1;
  if (DrawHotelPicture(to, kPhoto, gbk::Field(hotel->cImageID), "cImageID")) DrawEdgeAndCorners(to, kPhoto);
  DrawHotelPicture(to, {1094, 192, 132, 132}, gbk::Field(hotel->cLoadUrl), "cLoadUrl");
  Canvas canvas(to);
  DrawHotelName(to, canvas);
  canvas.Write(365, 268, gbk::Field(hotel->price), Style(24, kLight), 818);
  canvas.Write(365, 356, gbk::Field(hotel->phone), Style(20, kLight), 818);
  DrawWay(canvas);
  return 1;
}

int RunHotelCommand(WindowRecord&, uint32_t command) {
  // This page has a home command of its own; the show's page answers to kHomeCommand.
  constexpr uint32_t kHome = 0x1130B000;
  if (command == kBackCommand) BackToOffers(kHotelOffersPage, "订房");
  if (command == kHome) LeaveForFirstPage();
  return 1;
}

// ---- A show

std::optional<BarleyInfoRecord> show;

void DrawShowName(HDC to, Canvas& canvas) {
  const std::string name(gbk::Field(show->name));
  DebugLog(kSource, __LINE__, "Barley Name %s\n", name.c_str());
  const int x =
      canvas.Write(343, 187, canvas.Limited(name, Style(24, kLight), 36), Style(24, kLight), 820) + 15;
  const HDC bar = SkinPictureOf(kBlueBar);
  LayAt(to, x, 190, bar);
  // An unknown status leaves the bar without words. If the skin lacks the bar, the words are
  // centred on the spot where it would start.
  if (const char* status = KRGetBarleyStatus(show->status))
    canvas.WriteCentred(x + (bar ? WidthOf(bar) / 2 : 0), 192, status, Style(16, kWhite));
}

// Writes "from ... to" on one line, carrying x along with a gap of 30 on either side of the dots,
// which sit 4 higher than the numbers.
void DrawRange(Canvas& canvas, int y) {
  constexpr int kGap = 30, kRight = 609;
  const TextStyle style = Style(16, kGrey);
  int x = canvas.Write(375, y, std::to_string(show->from), style, kRight);
  x = canvas.Write(x + kGap, y - 4, "...", style, kRight);
  canvas.Write(x + kGap, y, std::to_string(show->to), style, kRight);
}

// It takes the place of what the skin has there for other shows.
void DrawCastPanel(HDC to, WindowRecord& view) {
  constexpr uint32_t kRangeIcon = 0xF1800002;
  ClearArea(to, {340, 180, 840, 465});
  // The boxes give left, top, right and bottom, so these are lines one pixel high, 50 apart,
  // between the rows that DrawCast fills.
  for (int y : {227, 277, 327, 377}) ClearArea(to, {340, y, 840, y + 1}, 0x65FFFFFF);
  // The clearing above covers the place of this icon too, so it is laid again from its button's
  // own bitmap.
  if (const Hotspot* icon = view.Find(kRangeIcon); icon && icon->hBitmap) {
    const KRRect& size = icon->rcHotspot;
    KRBitBlt(to, 341, 238, size.right - size.left, size.bottom - size.top, icon->hBitmap.get(), 0, 0);
  }
}

void DrawCast(Canvas& canvas) {
  const TextStyle label = Style(18, kWhite), value = {LanguageFont(1), 16, 0xFFE5E5E5};
  DrawRange(canvas, 241);
  canvas.Write(342, 295, "导演:", label);
  canvas.Write(342, 345, "主演:", label);
  canvas.Write(342, 395, "简介:", label);
  canvas.Write(400, 301, gbk::Field(show->director), value, 750);
  canvas.Write(400, 351, gbk::Field(show->performers), value, 750);
  // The introduction is cut to 150 bytes at most, and the dots follow even a short one.
  canvas.WriteIn({400, 401, 845, 529}, std::string(gbk::Cut(gbk::Field(show->introduction), 150)) + "...",
                 value);
}

void DrawParticulars(Canvas& canvas) {
  // The same range as in DrawCast, but 31 lower, to suit the skin's own layout, which stays in
  // place here.
  DrawRange(canvas, 272);
  canvas.Write(375, 352, gbk::Field(show->information), Style(16, kGrey), 750);
  canvas.Write(378, 432, gbk::Field(show->performers), Style(16, kGrey), 750);
}

int DrawShow(WindowRecord& view, int) {
  constexpr int32_t kWithCast = 1001;
  constexpr KMRect kPoster = {40, 180, 256, 288};
  ShowAllButtons(view);
  const HDC to = BeginFlatPage(view);
  if (!show) return 1;
  DrawServicePicture(to, {1084, 188, 150, 150}, gbk::Field(show->buyPicture), {kShowDetailPage});
  // Goes to DrawPicture directly, so the poster is not held to PNG and BMP as the picture for
  // buying is.
  if (DrawPicture(to, kPoster, gbk::Field(show->poster), {kShowDetailPage}) == PictureState::kThere)
    DrawEdgeAndCorners(to, kPoster);
  // Has to come before the texts, since it clears the area in which the name and the cast are
  // written.
  if (show->category == kWithCast) DrawCastPanel(to, view);
  Canvas canvas(to);
  DrawShowName(to, canvas);
  show->category == kWithCast ? DrawCast(canvas) : DrawParticulars(canvas);
  return 1;
}

int RunShowCommand(WindowRecord&, uint32_t command) {
  if (command == kBackCommand) BackToOffers(kShowOffersPage, "大麦购票");
  if (command == kHomeCommand) LeaveForFirstPage();
  return 1;
}

}  // namespace

void BookingRoomsDetailCreate(WindowRecord& view) {
  SetUpFlatPage(
      view, {.badSkin = "BookintRoom parse Error ......"},
      {.Destroy = [](WindowRecord&) { hotel.reset(); }, .HandleLBtnUp = RunHotelCommand, .Draw = DrawHotel});
}

void BarleyNetDetailViewCreate(WindowRecord& view) {
  SetUpFlatPage(
      view, {.badSkin = "BarleyDetail.hst parse FAILED...CLIENTVIEW_BARLEYNETDETAIL"},
      {.Destroy = [](WindowRecord&) { show.reset(); }, .HandleLBtnUp = RunShowCommand, .Draw = DrawShow});
}

void OpenHotel(const HotelRecord& chosen) {
  // The hook captures the record by value, so it does not depend on the row's records, which may
  // go with their page. It fills `hotel`, which that page's Destroy empties.
  SwitchView(kHotelView, {.caption = "订房", .beforeCreate = [chosen](WindowRecord&) { hotel = chosen; }});
}

void OpenShow(const BarleyInfoRecord& chosen) {
  // As with a hotel, the show is copied into the hook and put into `show` before the page is
  // created.
  SwitchView(CLIENTVIEW_BARLEYNETDETAIL, {.show = kWholeWithNeighbours,
                                          .caption = "购票",
                                          .beforeCreate = [chosen](WindowRecord&) { show = chosen; }});
}

}  // namespace ktv
