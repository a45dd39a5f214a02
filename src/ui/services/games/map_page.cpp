// The level game's map, which is dragged sideways: a button or a chest for each level, a marker over the next
// one, and the code of a reward that waits.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "gfx3d/display.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/qr_box.h"
#include "ui/services/games/faces.h"
#include "ui/services/games/game_message.h"
#include "ui/services/games/levels.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/text_line.h"
#include "widget/window_ids.h"

namespace ktv::level_game {

namespace {

enum PictureSlot {
  kLevelPicture = 13,
  kClosedChestPicture,
  kOpenChestPicture,
  kMarkerPicture,
  kToolsPicture,
  kCodeFramePicture = 20,
  kRulesPicture
};
// A command is this base plus a group plus the level's index, so its low byte is the index plus
// one: the level at index 4 ends in 5.
constexpr uint32_t kLevelCommands = 0x11300001;  // with a group and a level's index
// The low byte of a command counts from 1 to 255. One more level would carry into the bits above
// it.
constexpr size_t kMostLevels = 255;
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};
constexpr QrBox kRewardCode = {.place = {40, 126, 128, 128}, .corners = QrCorners::kSmall};
constexpr const char* kLevelNames[] = {"第一关", "第二关", "第三关", "第四关", "第五关",
                                       "第六关", "第七关", "第八关", "第九关", "第十关"};

// lCurData is the highest level that may be played, nCurOffset how far the map is scrolled.
struct Map {
  std::vector<GameLevelRecord> levels;
  MemoryDC picture;  // may be null
  // Holds the whole map's buttons, names, code and marker in map coordinates. Scrolling then
  // copies another part of it and draws nothing anew but the way back.
  MemoryDC buttons;  // as wide as the picture
  Picture marker;
  QrCode reward;
  // 0 when the picture is missing or no wider than the panel, which also turns dragging off. A
  // picture 700 pixels wider than the panel gives 700.
  int mostOffset = 0;
} map;

Finger pen;

std::string_view NameOf(const GameLevelRecord& level) {
  return level.level >= 1 && size_t(level.level) <= std::size(kLevelNames) ? kLevelNames[level.level - 1]
                                                                           : "";
}

const GameLevelRecord* LevelOf(uint32_t command) {
  // A low byte of 0 wraps round to a huge index, which the size check below turns into null.
  const size_t index = (command & 0xFF) - 1;
  const bool isOfLevel = GroupOf(command) >= kLevel && GroupOf(command) <= kOpenChest;
  return isOfLevel && index < map.levels.size() ? &map.levels[index] : nullptr;
}

Group ShownAs(const GameLevelRecord& level) {
  return !level.has ? kLevel : level.bRewardTaken ? kOpenChest : kClosedChest;
}

// ---- Drawing

void ChooseButtons(WindowRecord& view) {
  const bool hasCode = map.reward.picture != nullptr;
  for (Hotspot& button : view.Hotspots()) {
    const uint32_t id = button.dwID;
    if (const GameLevelRecord* level = LevelOf(id)) {
      // With lCurData at 4, level 4 is open and an uncleared level 5 without a reward is disabled.
      // Levels with a reward are not greyed here; GameViewHandleLBtnUp ignores a tap on one that
      // is still too high.
      const bool isShut = !level->has && !level->bPassed && level->level > view.lCurData;
      // A level with a reward owns three buttons in one place of the list: plain, closed chest and
      // open chest. At most the one that ShownAs names is live, and a "has" other than 0 or 1
      // leaves all three off.
      SetLiveIf(button, GroupOf(id) == ShownAs(*level) && (!level->has || level->has == 1),
                isShut ? kDisabled : kNormal);
    } else {
      // The code's frame and the rules button exclude each other. The frame is set disabled, so
      // GameViewLBtnDown, which wants kNormal, passes over it.
      SetLiveIf(button, GroupOf(id) == kBack || id == kToTools || id == (hasCode ? kCodeFrame : kShowRules),
                id == kCodeFrame ? kDisabled : kNormal);
    }
  }
}

void WriteNames(HDC to) {
  constexpr int kSize = 22;
  constexpr TextFace kFace = {.way = TextFace::kOutlined, .size = kSize, .outline = 0xFF004080};
  TextWriter writer;
  for (const GameLevelRecord& level : map.levels) {
    const std::string name(NameOf(level));
    const auto [x, y] = level.namepos;
    // Each byte of the name counts for half the letter height, so 6 bytes take 66 pixels. A name
    // that would stick out of the map is left out whole.
    const KRRect place = {x, y, x + int(name.size()) * kSize / 2, y + kSize};
    if (x < 0 || y < 0 || place.right > WidthOf(to) || place.bottom > HeightOf(to)) continue;
    writer.Draw(to, place, name, kFace);
  }
}

void LayMarker(WindowRecord& view, HDC to) {
  constexpr int kOverlap = 30;
  // The marker belongs to the level whose number equals lCurData. Once the last level is cleared
  // no level has that number, and no marker is drawn.
  const auto next = std::ranges::find(map.levels, view.lCurData, &GameLevelRecord::level);
  if (!map.marker || next == map.levels.end()) return;
  const Hotspot* button = view.Find(kLevelCommands + ShownAs(*next) + uint32_t(next - map.levels.begin()));
  if (!button) return;
  const int spare = button->rcHotspot.right - button->rcHotspot.left - WidthOf(map.marker);
  // The marker's lower edge reaches 30 pixels below buttonpos.y: one 100 high over y = 300 starts
  // at 230.
  LayAt(to, next->buttonpos.x + spare / 2, next->buttonpos.y - HeightOf(map.marker) + kOverlap,
        map.marker.get());
}

// What is seen of the map, into the background and the pages' layer. Only the way back stands still.
void LayVisiblePart(WindowRecord& view) {
  const KRRect& page = view.rcWindow;
  if (const HDC picture = map.picture.get()) {
    // The smaller of panel and picture is copied, so a picture below the panel's size is not read
    // past its edge.
    KRBitBlt(ghScrMemBackgroundDC, 0, 0, std::min(kPanelWidth, WidthOf(picture)),
             std::min(kPanelHeight, HeightOf(picture)), picture, view.nCurOffset, 0);
  }
  KRBitBlt(ghScrWithOutBGMemDC, 0, page.top, kPanelWidth, view.Height(), map.buttons.get(), view.nCurOffset,
           page.top);
  // The way back is laid last and without the offset, so it stays in its corner above whatever
  // scrolls beneath it.
  for (const Hotspot& button : view.Hotspots()) {
    if (GroupOf(button.dwID) == kBack) LayButton(ghScrWithOutBGMemDC, button, {page.left, page.top});
  }
}

int GameViewDraw(WindowRecord& view, int) {
  StopDrawThread();
  ChooseButtons(view);
  const HDC to = map.buttons.get();
  if (!to) return 0;
  // The surface keeps what was drawn before, so its full width is cleared, including the parts now
  // scrolled out of sight.
  ClearArea(to, {0, 0, WidthOf(to), kPanelHeight});
  for (const Hotspot& button : view.Hotspots()) {
    if (button.wFlags & kLive && GroupOf(button.dwID) != kBack)
      LayButton(to, button, {view.rcWindow.left, view.rcWindow.top});
  }
  // The order is the stacking: names over buttons, then the code, then the marker on top.
  // LayVisiblePart comes last because it copies the finished surface.
  WriteNames(to);
  DrawQrBox(to, map.reward, kRewardCode);
  LayMarker(view, to);
  LayVisiblePart(view);
  return 1;
}

void GameViewShow(WindowRecord& view, Hotspot* button, int32_t) {
  // A button's new state has to go through the map's surface, so the whole page is drawn again
  // before it is shown.
  if (button) view.Draw();
  ShowFlatPage(view);
}

void GameViewIdlePro(WindowRecord& view, int repaint) {
  if (!repaint) BackgroundChanged();
  FlatPageIdlePro(view, repaint);
}

// False: it has met an end.
bool Scroll(WindowRecord& view, int by) {
  // At offset 690 of 700 a step of 30 stops at 700 and returns false. Offset 0 returns false as
  // well, so a map that can't scroll does so every time.
  view.nCurOffset = std::clamp(view.nCurOffset + by, 0, map.mostOffset);
  LayVisiblePart(view);
  ShowFlatArea(kScreen);
  return view.nCurOffset > 0 && view.nCurOffset < map.mostOffset;
}

// ---- The pen

bool IsUnder(const WindowRecord& view, const Hotspot& button, int x, int y) {
  // Hotspots lie in map coordinates, the pen in screen coordinates: with the map scrolled by 500,
  // x = 100 meets a button at 600. The way back does not scroll and gets no offset.
  const int scrolled = GroupOf(button.dwID) == kBack ? 0 : view.nCurOffset;
  return Hits(button, {x - view.rcWindow.left + scrolled, y - view.rcWindow.top});
}

const Hotspot* LetGo(WindowRecord& view) {
  // Finds the pressed button by its state, so no pointer to it has to be kept between pen events.
  // Null when nothing was pressed or a drag has already let go of it.
  const auto pressed = std::ranges::find(view.Hotspots(), kPressed, &Hotspot::wState);
  if (pressed == view.Hotspots().end()) return nullptr;
  pressed->wState = kNormal;
  view.Show(&*pressed, kShowReleased);
  return &*pressed;
}

void GameViewLBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  // Asked before EndMotions, which would make the answer useless. A touch that halts a gliding map
  // presses no button, but the pen is already down, so a new drag can follow.
  const bool stopsGlide = SomethingMoves();
  EndMotions();
  pen.Press(tick, {x, y});
  if (stopsGlide) return;
  for (Hotspot& button : view.Hotspots()) {
    if (!(button.wFlags & kLive) || button.wState != kNormal || !IsUnder(view, button, x, y)) continue;
    button.wState = kPressed;
    return view.Show(&button, kShowPressed);
  }
}

void GameViewMouseMove(WindowRecord& view, uint32_t tick, int x, int y) {
  if (!pen.IsDown() || map.mostOffset <= 0 || y < view.rcWindow.top || y > view.rcWindow.bottom) return;
  const Finger::Does does = pen.Move(tick, {x, y}, 3 * gnRecgRange);
  if (does == Finger::kRests || does == Finger::kIsLate) return;
  // Taking back the press here keeps the lift at the end of a drag from running the button's
  // command.
  if (does == Finger::kBeginsDrag) LetGo(view);
  // The offset moves against the pen: 10 pixels to the right lower it by 10, so the map follows
  // the finger.
  Scroll(view, -pen.Step().x);
}

void GameViewLBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  const Finger lifted = pen.Lift({x, y});
  // The command runs only if the pen is lifted over the same button that it pressed; sliding off
  // cancels it.
  if (const Hotspot* button = LetGo(view); button && IsUnder(view, *button, x, y))
    view.HandleLBtnUp(button->dwID);
  const int speed = lifted.Speed().x;
  if (!lifted.Drags() || speed == 0) return;
  nPauseDrawThread = 1;
  // A positive speed is a pen moving right, which leads to smaller offsets, hence towards the
  // start. Fling gets the direction and the bare speed and puts the sign back on each step.
  KM_SendDrawNotifyMessage(nullptr, DRAWMSG_VIEWPAGEMOVE, speed > 0 ? kTowardsStart : kTowardsEnd,
                           std::abs(speed));
}

void Fling(WindowRecord& view, int direction, int speed) {
  RunFling(speed, {.cap = 36, .pause = 10000},
           [&](int step) { return Scroll(view, direction == kTowardsStart ? -step : step); });
}

// ---- Commands

void OpenSongs(const GameLevelRecord level) {  // a copy: the map goes
  // The song page gets a bare pointer into this copy's songinfotxt, which lives until SwitchView
  // returns. A reference into map.levels would dangle once the map's Destroy empties it.
  SwitchView(kUserShowSongView3,
             {.data = reinterpret_cast<intptr_t>(level.songinfotxt.c_str()),
              .userData = level.level,
              .show = int32_t(SHOWNEXTANDPROCPAGE | kShowWhole),
              .caption = NameOf(level),
              .afterCreate = [&](WindowRecord& songs) { songs.nLeftShadow = level.score; }});
}

int GameViewHandleLBtnUp(WindowRecord& view, uint32_t command) {
  if (const GameLevelRecord* level = LevelOf(command)) {
    if (level->level <= view.lCurData) OpenSongs(*level);
  } else if (GroupOf(command) == kBack) {
    OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kLeaveGame});
  } else if (command == kToTools) {
    SwitchView(CLIENTVIEW_GAMEINFO, {.module = MODULE_GAME_TOOLS});
    PushScoreGameClicks(kToolClick, 1);
  } else if (command == kShowRules) {
    OpenTopMenu(TOPMENUVIEW_GAMEMSG, {.top = kRules});
    PushScoreGameClicks(kRulesClick, 1);
  }
  return 1;
}

// ---- Create and Initialize

int GameViewInitialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  if (map.levels.empty()) return 1;
  // No level and no answer are both negative and become 0 cleared, so a silent server still leaves
  // level 1 open.
  const int claimed = GetGameRewardInfo(), cleared = std::max(GetGameCurLevelInfo(), 0);
  view.lCurData = cleared + 1;
  if (cleared == 0) return 1;
  bool rewardWaits = false;
  for (int index = 0; GameLevelRecord & level : map.levels) {
    level.bPassed |= level.level <= cleared;
    // With 5 cleared, 3 claimed and rewards at 3 and 5, chest 3 is open and chest 5 closed, so a
    // reward waits. A negative claimed opens none.
    level.bRewardTaken |= level.has && level.bPassed && level.level <= claimed;
    // The increment stands first in the condition so that it runs for every level, whatever the
    // other tests say.
    rewardWaits |= index++ < view.lCurData && level.has && level.bPassed && !level.bRewardTaken;
  }
  // One code is fetched, for the highest cleared level, however many rewards wait. With none
  // waiting the server is not asked.
  if (const auto address = rewardWaits ? GetGameRewardQrCode(cleared) : std::nullopt)
    map.reward = QrCode::FromAddress(*address);
  return 1;
}

// The first missing picture ends it.
void InitGameViewObject(WindowRecord& view) {
  if (!AddButton(view, kToTools, GamePicture(kToolsPicture), {54, 420}, kTwoFrames) ||
      !AddButton(view, kCodeFrame, GamePicture(kCodeFramePicture), {40, 46}, kDisabledFrame) ||
      !AddButton(view, kShowRules, GamePicture(kRulesPicture), {45, 154}, kStateFrame))
    return;
  const Picture button = GamePicture(kLevelPicture), closed = GamePicture(kClosedChestPicture),
                open = GamePicture(kOpenChestPicture);
  // The file's places count from the screen's corner, a button's from the page's: with the page's
  // top at 80, y = 300 becomes 220.
  const auto onPage = [&](KRPoint at) {
    return KRPoint{at.x - view.rcWindow.left, at.y - view.rcWindow.top};
  };
  for (uint32_t command = kLevelCommands; const GameLevelRecord& level : map.levels) {
    AddButton(view, command + kLevel, button, onPage(level.buttonpos), kThreeFrames);
    // Both chests are made now, since bRewardTaken is set later, in GameViewInitialize.
    // ChooseButtons then picks between them at each drawing.
    if (level.has) AddButton(view, command + kClosedChest, closed, onPage(level.pos), kStateFrame);
    if (level.has) AddButton(view, command + kOpenChest, open, onPage(level.pos), kStateFrame);
    // Counts on for levels without a reward too, so the low byte stays in step with the index in
    // map.levels.
    ++command;
  }
}

}  // namespace

void CreateMap(WindowRecord& view) {
  GameLevels game = GetGameLevelInfo();
  map = {};
  pen = {};
  map.levels = std::move(game.levels);
  map.levels.resize(std::min(map.levels.size(), kMostLevels));
  if (game.map) map.picture.reset(CreateCompatibleDCExFromImage(ghDC, game.map.get()));
  if (map.picture) map.mostOffset = std::max(WidthOf(map.picture) - kPanelWidth, 0);
  // Exactly wide enough that a full panel can still be copied at the greatest offset. Without a
  // picture it is one panel wide, and the buttons still work.
  map.buttons.reset(CreateCompatibleDCEx(ghDC, kPanelWidth + map.mostOffset, kPanelHeight));
  map.marker = GamePicture(kMarkerPicture);
  if (SetUpFace(view, {.Destroy = [](WindowRecord&) { map = {}; },
                       .Initialize = GameViewInitialize,
                       .LBtnUp = GameViewLBtnUp,
                       .LBtnDown = GameViewLBtnDown,
                       .MouseMove = GameViewMouseMove,
                       .HandleLBtnUp = GameViewHandleLBtnUp,
                       .Draw = GameViewDraw,
                       .Show = GameViewShow,
                       .IdlePro = GameViewIdlePro,
                       .Fling = Fling}))
    InitGameViewObject(view);
}

}  // namespace ktv::level_game
