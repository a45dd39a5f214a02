// Another user: his head, name and level, the songs that he likes, and a button that flashes him.

#include <algorithm>
#include <utility>

#include "device/gbk.h"
#include "ktv/queue/playlist.h"
#include "ui/bars/playback_bar.h"
#include "ui/lists/picture_store.h"
#include "ui/lists/pixel_list.h"
#include "ui/services/users/user_parts.h"
#include "ui/services/users/users.h"
#include "ui/songs/menus/song_menus.h"
#include "ui/window/buttons.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "ui/window/registry.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace users;

namespace {

constexpr uint32_t kClose = 0xF0100001, kFlash = 0xF0100002;
constexpr KRRect kPane = {598, 284, 962, 473}, kGrip = {598, 271, 984, 505};
constexpr int kButtonLeft = 272, kButtonRight = 332;  // in a row
constexpr int kNameLeft = 390, kNameWidth = 112, kNameTop = 348, kSecondLineTop = 374;
constexpr int kNoRow = -1;

// The steps by which the list runs on after the pen has left it, fast ones first. A speed below 7
// gives none. Speed 7 gives 13 steps: five of 7, four of 6, then 4, 2, 2 and 1, which is 68 in
// all; each further unit of speed adds another 7 in front. Entry 0 of kLastSteps is never read, as
// n stops at 1.
std::vector<int> SongsGlide(int speed) {
  constexpr int kSlowest = 7, kLastSteps[] = {1, 1, 2, 2, 4, 6, 6, 6, 6, 7}, kFastest = 7;
  std::vector<int> steps;
  for (int n = speed < kSlowest ? 0 : speed + 6; n > 0; --n)
    steps.push_back(n < int(std::size(kLastSteps)) ? kLastSteps[n] : kFastest);
  return steps;
}

void ShowSongs();
PixelList list({.pane = kPane,
                .pitch = 53,
                .gap = 23,
                .grip = kGrip,
                .track = {962, 273, 964, 458},
                .thumb = 85,
                .slack = 10,
                .glide = SongsGlide},
               ShowSongs);
// Set by OpenFlashPopUp before the pop-up is created and emptied when it is destroyed. It may be
// empty while the pop-up is open: then there is no profile and no songs.
std::optional<LoginUserInfo> user;
std::vector<CloudSongRecord> songs;  // change only while the list has no rows
std::atomic<int> heldRow{kNoRow};    // its button is under the finger

WindowRecord& Menu() { return gTopMenu[kFlashMenu]; }

// ---- Drawing

void ShowSongs() {
  list.Draw(ContentOf(Menu()));
  ShowContent(Menu(), ContentOf(Menu()), list.Area());
}

// Draws in the row's own coordinates, from 0. The text may take 12 times the font size, so a size
// of 20 gives 240, which ends short of the button at 272.
void DrawSong(HDC to, int row) {
  const CloudSongRecord& song = songs[size_t(row)];
  LayAt(to, kButtonLeft, 0, gPersonSpaceDC[row == heldRow].hDC);
  const std::string text = std::to_string(row + 1) + "." + std::string(gbk::Field(song.szSongName));
  const TextStyle style = {.font = SongFont(uint8_t(song.mediaType), 0), .colour = ColourOf(song)};
  Canvas canvas(to);
  canvas.Write(0, 0, canvas.Shortened(text, style, 24 * style.size / 2), style);
}

// On one line or two; a name that needs more is cut on the first.
void DrawName(Canvas& canvas, std::string_view name) {
  constexpr TextStyle kStyle;
  constexpr int kMiddle = kNameLeft + kNameWidth / 2;
  const int width = canvas.Width(name, kStyle);
  // With a line of 112, a name 100 wide is centred on the first line, one of 200 is split over
  // two, and one of 230 is shortened on the first line alone.
  if (width <= kNameWidth || width > 2 * kNameWidth)
    return canvas.WriteCentred(kMiddle, kNameTop, canvas.Shortened(name, kStyle, kNameWidth), kStyle);
  const std::string_view first = canvas.Fit(name, kStyle, kNameWidth);
  canvas.Write(kNameLeft, kNameTop, first, kStyle);
  // The rest can still be too wide, because the first line ends at a whole character: of 220, a
  // first line of 105 leaves 115, which has to be shortened too.
  canvas.WriteCentred(kMiddle, kSecondLineTop,
                      canvas.Shortened(name.substr(first.size()), kStyle, kNameWidth), kStyle);
}

void DrawProfile(HDC to) {
  // Without a group for his level, ring, level and head are all left out and only the name is
  // drawn. The caller has checked that there is a user.
  if (const auto group = LevelGroup(user->UserLv)) {
    LayScaled(to, {400, 235, 92, 109}, ghLoginUserOxHornDC[*group]);
    DrawLevel(to, {421, 409, 52, 22}, user->UserLv);
    DrawPicture(to, {411, 263, 70, 70}, gbk::Field(user->PicAddr), {kFlashPopUp},
                {.mask = ghLoginUserRound90DC, .standIn = WebPicture(kDefaultHead)});
  }
  Canvas canvas(to);
  DrawName(canvas, gbk::Field(user->UserName));
}

int TopMenuLightItDrawWindow(WindowRecord& menu, int) {
  ShowAllButtons(menu);
  const HDC to = BeginPopUp(menu);
  if (user) DrawProfile(to);
  list.RepaintAll();
  list.Draw(to);
  return 1;
}

// ---- Commands

void QueueSong(WindowRecord& menu, int row) {
  // The entry is a copy, so clearing its serial number and language leaves the record in the list
  // as it was. It must be complete before AppendMedia, which takes it over; if that refuses it,
  // neither the playback bar nor the pop-up is touched.
  SongEntry song = EntryOf(songs[size_t(row)]);
  song.szMediaSerialNo.clear();
  song.nLang = -1;
  ChosenByCurrentUser(song);
  if (!AppendMedia(-1, std::move(song))) return;
  RestartPlaybackBar();
  RefreshPopUp(menu);
}

int TopMenuLightItHandleLBtnUp(WindowRecord& menu, uint32_t command) {
  if (command == kFlash) Flash(user);
  if (command == kClose) ClosePopUp(menu);
  return 1;
}

// ---- The pen

int RowButtonAt(int x, int y) {
  // The grip begins 13 pixels above the pane, so a pen between 271 and 283 is taken as being at
  // 284. The button's limits are measured in the row, hence the test on the tap's own x.
  const auto tap = list.RowAt(x, y >= kGrip.top ? std::max(y, kPane.top) : y);
  return tap && tap->at.x >= kButtonLeft && tap->at.x <= kButtonRight ? tap->row : kNoRow;
}

void Hold(int row) {
  // Both the row that loses the button and the one that gains it need repainting, since DrawSong
  // picks the picture by heldRow. Either may be kNoRow. An unchanged row costs no drawing.
  const int before = heldRow.exchange(row);
  if (before == row) return;
  list.Repaint(before);
  list.Repaint(row);
  ShowSongs();
}

void TopMenuLightItLButtonDown(WindowRecord& menu, uint32_t tick, int x, int y) {
  if (list.PenDown(tick, x, y) && list.MayTap()) Hold(RowButtonAt(x, y));
  PressButtonAt(menu, x, y);
}

void TopMenuLightItMouseMove(WindowRecord&, uint32_t tick, int x, int y) {
  const int offset = list.Offset();
  list.PenMove(tick, y);
  // Scrolling or leaving the button lets go of it for the rest of this press: nothing here takes
  // hold again when the pen comes back.
  if (list.Offset() != offset || RowButtonAt(x, y) != heldRow) Hold(kNoRow);
}

void TopMenuLightItLButtonUp(WindowRecord& menu, uint32_t, int x, int y) {
  // The row is read before Hold forgets it. A song is queued only if the pen is lifted over the
  // same button that it went down on, and then the pop-up's other buttons are not looked at.
  const int row = heldRow;
  Hold(kNoRow);
  list.PenUp(x, y);
  if (row != kNoRow && RowButtonAt(x, y) == row) return QueueSong(menu, row);
  ReleaseButtonAt(menu, x, y);
}

// ---- Its life

int TopMenuLightItInitialize(WindowRecord&, intptr_t, intptr_t, intptr_t) {
  // DrawSong indexes songs by row, so the rows go before the songs change and come back only when
  // the new songs are in place.
  list.Clear();
  songs.clear();
  if (user) songs = AskCloud<CloudSongRecord>(RequestAbout("GetLonginUserPreferSong", KeyOf(*user)));
  list.Fill(int(songs.size()), DrawSong);
  return 1;
}

void TopMenuLightItDestroy(WindowRecord&) {
  // Rows first, then the songs they point to, as in TopMenuLightItInitialize.
  list.Clear();
  songs.clear();
  user.reset();
  heldRow = kNoRow;
  if (ModuleOf(gpCurClientView) == kUserInfoPage) gpCurClientView->Draw();  // its songs follow the queue
}

}  // namespace

void TopMenuLightItCreate(WindowRecord& menu) {
  SetUpPopUp(
      menu, {.place = {241, 125, 1044, 568}, .shadows = {68, 70, 70, 68}, .pageAgain = PageAgain::kAsItNeeds},
      {.Destroy = TopMenuLightItDestroy,
       .Initialize = TopMenuLightItInitialize,
       .LBtnUp = TopMenuLightItLButtonUp,
       .LBtnDown = TopMenuLightItLButtonDown,
       .MouseMove = TopMenuLightItMouseMove,
       .HandleLBtnUp = TopMenuLightItHandleLBtnUp,
       .Draw = TopMenuLightItDrawWindow});
}

void users::OpenFlashPopUp(const std::optional<LoginUserInfo>& shown) {
  // The user has to be set before TopMenuLightItInitialize asks for his songs. The lambda holds
  // `shown` by reference, so it may run only while this call lasts.
  OpenTopMenu(kFlashMenu, {.beforeCreate = [&](WindowRecord&) { user = shown; }});
}

}  // namespace ktv
