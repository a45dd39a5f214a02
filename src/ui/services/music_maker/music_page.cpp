// The music maker's page: the choice of instrument, the piano with its octaves, the drums.

#include <algorithm>
#include <utility>

#include "device/command_line.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/player/playback.h"
#include "ktv/room_slots.h"
#include "ui/lists/flat_page.h"
#include "ui/services/music_maker/fingers.h"
#include "ui/services/music_maker/music_maker.h"
#include "ui/services/music_maker/players.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/cover.h"
#include "ui/window/hotspots.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/registry.h"
#include "ui/window/skin_files.h"
#include "ui/window/surroundings.h"
#include "ui/window/way_back.h"
#include "widget/input.h"
#include "widget/messages.h"
#include "widget/window_ids.h"

namespace ktv {

using namespace music_maker;

namespace {

constexpr char kSource[] = "ui/music_maker";
constexpr KRRect kScreen = {0, 0, kPanelWidth, kPanelHeight};

constexpr uint32_t kFirstId = 0x94000000;  // keys and pads: this and their note
enum Kind : uint32_t {
  kNote = 0,
  kToPiano = 0x10000,
  kToDrums = 0x20000,
  kMute = 0x30000,
  kUnmute = 0x40000,
  kToWelcome = 0x50000,
  kOctave = 0x60000,
  kHome = 0xe0000,
  kBack = 0xf0000
};
// Drops the page's prefix and the low twelve bits, which hold a note or an octave step: 0x94060002
// becomes kOctave.
constexpr uint32_t KindOf(uint32_t id) { return id & 0xff000; }

constexpr int kOctaveKeys = 12, kHighestOffset = 24, kFirstC = 3;
constexpr const char* kLabelsOfC[] = {"Big_C.png", "Littie_c.png", "c1.png", "c2.png", "c3.png"};

struct SubPage {
  uint32_t id;
  Instrument instrument;
  int background;  // among the skin's pictures; its frame is the next one
  int frameTop;
};
constexpr SubPage kSubPages[] = {{kMusicMakerHomePage, Instrument::kNone, 148, 131},
                                 {kPianoPage, Instrument::kPiano, 150, 180},
                                 {kDrumsPage, Instrument::kDrums, 152, 197}};

// Hit in place of a pad's second button, and of a pad without an outline.
constexpr KRRect kPadPlaces[kPads] = {{139, 243, 291, 304}, {232, 139, 402, 211}, {706, 157, 934, 243},
                                      {174, 335, 360, 402}, {400, 228, 512, 278}, {556, 228, 668, 278},
                                      {405, 334, 645, 489}, {719, 326, 914, 411}};

// ---- Data

Samples samples;  // for the whole run

struct OpenPage {
  int octaveOffset = kOctaveKeys;
  bool isMuted = false;  // as the buttons tell it
  Fingers fingers;
  MemoryDC stage;  // background and frame of `staged`
  const SubPage* staged = nullptr;
  std::vector<Picture> labelsOfC;  // all or none
};
std::optional<OpenPage> page;

std::mutex playersLock;  // the song's thread silences them
std::shared_ptr<Players> players;
std::atomic<bool> showsPads{false}, isPadHeld{false};

WindowRecord& View() { return gClientView[kMusicMakerView]; }

const SubPage& SubPageOf(const WindowRecord& view) {
  const auto* found = std::ranges::find(kSubPages, view.dwTopID, &SubPage::id);
  return found == std::end(kSubPages) ? kSubPages[0] : *found;
}

// No button gives UINT32_MAX, and commands lie beyond both ranges, so neither has a note. A pad
// has two buttons, and clearing the lowest bit gives them one note; kFirstPad must be even for
// this.
std::optional<int> NoteOf(const Hotspot* button) {
  const uint32_t note = button ? button->dwID - kFirstId : UINT32_MAX;
  if (note < kKeys) return int(note);
  if (note >= kFirstPad && note < kFirstPad + 2 * kPads) return int(note & ~1u);
  return {};
}

// From the opening offset of 12, up gives 24, and up again stays at 24. setHotSpot reads an
// unchanged offset as the end of the range and disables the button.
int OctaveAfter(uint32_t id) {
  constexpr uint32_t kDown = 1, kUp = 2;
  const int step = (id & 0xf) == kDown ? -kOctaveKeys : (id & 0xf) == kUp ? kOctaveKeys : 0;
  return std::clamp(page->octaveOffset + step, 0, kHighestOffset);
}

// The former players leave with the parameter, after the lock is released: their destructor stops
// threads, and nobody should wait at this lock for that.
void SetPlayers(std::shared_ptr<Players> next) {
  std::lock_guard guard(playersLock);
  players.swap(next);
}

// Takes a share of the players and lets go of the lock, because Silence may wait up to 100 ms. The
// share keeps them alive if the page closes meanwhile.
void StopMakeMusicByIndex(int channel) {
  std::unique_lock guard(playersLock);
  const std::shared_ptr<Players> running = players;
  guard.unlock();
  if (running) running->Silence(channel);
}

// ---- Drawing

bool IsThere(const Hotspot& button, Instrument instrument) {
  const bool plays = instrument != Instrument::kNone;
  switch (KindOf(button.dwID)) {
    case kNote:
      // Keys and pads are of one kind; a bit in 0xf00 tells a pad.
      return instrument == (button.dwID & 0xf00 ? Instrument::kDrums : Instrument::kPiano);
    case kMute:
      return plays && !page->isMuted;
    case kUnmute:
      return plays && page->isMuted;
    case kToWelcome:
      return plays;
    case kOctave:
      return instrument == Instrument::kPiano;
    case kToPiano:
    case kToDrums:
    case kHome:
    case kBack:
      return !plays;
  }
  return false;
}

void setHotSpot(HotspotList& buttons, Instrument instrument) {
  for (Hotspot& button : buttons) {
    const bool isAtEnd = KindOf(button.dwID) == kOctave && OctaveAfter(button.dwID) == page->octaveOffset;
    SetLiveIf(button, IsThere(button, instrument), isAtEnd ? kDisabled : kNormal);
  }
}

// The C keys tell their octave. The skin keeps its own pictures of them.
void PaintButtons(WindowRecord& view) {
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  // Works on copies, so that the pressed look and the C labels do not stay in the view's own
  // buttons.
  WindowRecord painted;
  painted.rcWindow = view.rcWindow;
  for (const Hotspot& original : view.Hotspots()) {
    if (!(original.wFlags & kLive)) continue;
    Hotspot& button = painted.Hotspots().emplace_back(original);
    const std::optional<int> note = NoteOf(&button);
    if (!note) continue;
    button.wState = page->fingers.down().contains(*note) ? kPressed : kNormal;
    // With offset 12, key 15 gives (15 + 12) / 12 = 2, which is c1.png. The list is complete or
    // empty, so testing for empty is enough.
    if (*note < kKeys && *note % kOctaveKeys == kFirstC && !page->labelsOfC.empty())
      button.hBitmap = page->labelsOfC[size_t((*note + page->octaveOffset) / kOctaveKeys)];
  }
  ShowMakeMusicModuleHotspot(ghScrWithOutBGMemDC, painted);
}

void ShowButtons(WindowRecord& view) {
  const Instrument instrument = SubPageOf(view).instrument;
  page->isMuted = GetMuteStatus();
  setHotSpot(view.Hotspots(), instrument);
  // The reversed list is a copy: touches are looked up in it and pictures drawn from the other, so
  // both need the same flags.
  if (view.pReverseHotspot) setHotSpot(*view.pReverseHotspot, instrument);
  PaintButtons(view);
}

void SetStage(const SubPage& subPage) {
  const HDC stage = page->stage.get();
  // The same sub page is not laid twice. Without a stage, nothing is marked as staged.
  if (!stage || std::exchange(page->staged, &subPage) == &subPage) return;
  ClearArea(stage, kScreen, 0xff000000);
  for (auto [picture, top] : {std::pair{subPage.background, 0}, {subPage.background + 1, subPage.frameTop}}) {
    if (!gpPngPic[picture]) continue;
    LayAt(stage, 0, top, MemoryDC(CreateCompatibleDCExFromImage(ghDC, gpPngPic[picture])).get());
  }
}

void LiftFingers() {
  page->fingers = {};
  isPadHeld = false;
}

int MakeMusicDraw(WindowRecord& view, int restoresBackground) {
  if (!page) return 0;
  const SubPage& subPage = SubPageOf(view);
  if (players) players->instrument = subPage.instrument;
  showsPads = subPage.instrument != Instrument::kNone;
  // Must come before ShowButtons, so that the keys are painted as up. A finger still resting on a
  // key sounds it again with its next move.
  LiftFingers();
  SetStage(subPage);
  ShowButtons(view);
  restoresBackground == 1 ? LaySavedBackground() : LayBackground(page->stage.get());
  return 1;
}

void ShowArea(const KRRect& area) {
  LayOver(ghScrMemDC, ghScrWithOutBGMemDC, page->stage.get(), area);
  ShowWithPopUps(area);
}

// Phones mute the music too: the page is shown again then, but not drawn.
void MakeMusicShow(WindowRecord& view, Hotspot*, int32_t) {
  if (!page) return;
  if (page->isMuted != (GetMuteStatus() != 0)) ShowButtons(view);
  ShowArea(kScreen);
  Set2DIsDisplay();
}

// ---- Fingers

bool Hits(const Hotspot& button, KRPoint point, std::optional<int> note) {
  const bool hasOutline = button.dwID % 2 == 0 && !button.pPolygon.empty();
  // An absent note compares below any number, so other buttons go on to the common test. The pad
  // at kFirstPad + 4 has place 4 / 2 = 2.
  if (note >= kFirstPad && !hasOutline) return KRPtInRect(&kPadPlaces[(*note - kFirstPad) / 2], point);
  return ktv::Hits(button, point);
}

// What is drawn last lies on top.
const Hotspot* find_Hotspot(const WindowRecord& view, int x, int y) {
  if (!view.pReverseHotspot) return nullptr;
  const KRPoint point = {x - view.rcWindow.left, y - view.rcWindow.top};
  for (const Hotspot& button : *view.pReverseHotspot) {
    if (button.wFlags & kLive && button.wState < kDisabled && Hits(button, point, NoteOf(&button)))
      return &button;
  }
  return nullptr;
}

// All buttons are painted, but only keys that went up or down since `before` are sent to the
// screen.
void ShowChangedKeys(WindowRecord& view, const std::set<int>& before) {
  PaintButtons(view);
  for (const Hotspot& button : view.Hotspots()) {
    const std::optional<int> note = NoteOf(&button);
    if (note && before.contains(*note) != page->fingers.down().contains(*note))
      ShowArea(PlaceOf(view, button.rcHotspot));
  }
}

// At most kFingers points may come in. Fingers without a point have no note, so Apply lets go of
// what they held: one point from the pen frees the other two fingers.
void MakeMusicAddMultiPoint(WindowRecord& view, std::span<const TouchPoint> points) {
  Touch touch;
  for (size_t n = 0; n < points.size(); ++n)
    touch[n] = {points[n].code, NoteOf(find_Hotspot(view, points[n].x, points[n].y))};
  const std::set<int> before = page->fingers.down();
  for (int note : page->fingers.Apply(touch)) players->Play(SampleOf(note, page->octaveOffset));
  isPadHeld = !page->fingers.down().empty();
  // Nothing went up or down, so of the samples that wait at each player only the newest stays.
  if (page->fingers.down() == before) return players->KeepNewest();
  // Lifting the last finger from the piano ends its backlog; drum hits that wait are still played.
  if (!isPadHeld && view.dwTopID == kPianoPage) players->DropWaiting();
  ShowChangedKeys(view, before);
}

// On the thread of the touch panel. It goes the pen's way, so that the two keep their order; a touch that
// still waits takes the places of a next one of its kind.
void PostTouch(const TouchPoint (&points)[kFingers]) {
  using Points = std::array<TouchPoint, kFingers>;
  static std::mutex lock;
  static std::weak_ptr<Points> last;
  std::lock_guard guard(lock);
  // Only equal codes for all fingers let the new places replace the waiting ones. A move replaces
  // a move, but a press is not overwritten by the move after it.
  if (const auto waiting = last.lock();
      waiting && std::ranges::equal(*waiting, points, {}, &TouchPoint::code, &TouchPoint::code)) {
    *waiting = std::to_array(points);
    return;
  }
  const auto touch = std::make_shared<Points>(std::to_array(points));
  const auto take = [touch] {
    std::unique_lock taking(lock);
    const Points newest = *touch;
    // This touch has been read, so a new one must be posted by itself from here on. A later touch
    // may already have taken `last` over, and then it is left alone.
    if (last.lock() == touch) last.reset();
    // Playing and painting may take a while, and the panel's thread needs the lock to post.
    taking.unlock();
    if (page && !PageIsCovered()) MakeMusicAddMultiPoint(View(), newest);
  };
  auto call = std::make_unique<MessageCall>(MessageCall{take, kPianoPage});
  last = touch;
  // Zero means that the message owns the call now. Otherwise call and touch die here, `last`
  // expires, and the next touch is posted afresh.
  if (KM_PostMessage(nullptr, kMsgCall, reinterpret_cast<intptr_t>(call.get()), 0) == 0) call.release();
}

// False: no key or pad lies there.
bool Play(WindowRecord& view, const TouchPoint& pen) {
  if (!NoteOf(find_Hotspot(view, pen.x, pen.y))) return false;
  MakeMusicAddMultiPoint(view, {&pen, 1});
  return true;
}

void MakeMusicLBtnDown(WindowRecord& view, uint32_t, int x, int y) {
  if (!page || Play(view, {MSG_LBUTTONDOWN, x, y})) return;
  const Hotspot* hit = find_Hotspot(view, x, y);
  // The hit comes from the reversed copy; the pressed look belongs in the view's own button, which
  // is the one painted.
  Hotspot* button = hit ? view.Find(hit->dwID) : nullptr;
  if (!button || !(button->wFlags & kPressedFrame)) return;
  button->wState = kPressed;
  PaintButtons(view);
  ShowArea(PlaceOf(view, button->rcHotspot));
}

void MakeMusicMouseMove(WindowRecord& view, uint32_t, int x, int y) {
  if (page) Play(view, {MSG_MOUSEMOVE, x, y});
}

void MakeMusicLBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  if (!page) return;
  bool wasPressed = false;
  for (Hotspot& button : view.Hotspots()) {
    if (button.wState == kPressed) button.wState = kNormal, wasPressed = true;
  }
  // Play has already shown the keys that changed. A command button that was pressed before must
  // still be redrawn, so then the whole page is refreshed even if the pen ends on a key.
  if (Play(view, {MSG_LBUTTONUP, x, y}) && !wasPressed) return;
  if (const Hotspot* button = find_Hotspot(view, x, y)) view.HandleLBtnUp(button->dwID);
  RefreshFlatPage(view);
}

// ---- Commands

int MakeMusicHandleLBtnUp(WindowRecord& view, uint32_t id) {
  if (!page) return 0;
  switch (KindOf(id)) {
    case kToPiano:
      view.dwTopID = kPianoPage;
      break;
    case kToDrums:
      view.dwTopID = kDrumsPage;
      break;
    case kMute:
    case kUnmute:
      // Both buttons make the same call; which one shows next follows from GetMuteStatus in
      // ShowButtons.
      KR_AudioMute(0);
      gBottomPanel.Draw();
      break;
    case kToWelcome:
      // What sounds now is played out, but nothing queued follows it on the home page.
      players->DropWaiting();
      view.dwTopID = kMusicMakerHomePage;
      break;
    case kOctave:
      page->octaveOffset = OctaveAfter(id);
      break;
    case kHome:
      gnCurLable = 0;
      [[fallthrough]];
    case kBack:
      LeavePage();
      break;
  }
  return 1;
}

// ---- Create and Destroy

std::vector<Picture> LoadLabelsOfC() {
  std::vector<Picture> labels;
  for (const char* file : kLabelsOfC) {
    // One missing picture empties the list, since PaintButtons takes any label once the list is
    // not empty.
    if (labels.emplace_back(LoadPictureContext(file, kFromSkin))) continue;
    DebugLog(kSource, __LINE__, "GetSkinFileFromDB(%s) error\n", file);
    return {};
  }
  return labels;
}

void LoadSamples(WindowRecord& view) {
  // The samples outlive the page, so a later opening loads only if an earlier load broke off.
  if (samples.size() == kSamples) return;
  SetStage(kSubPages[0]);
  LayBackground(page->stage.get());
  ClearArea(ghScrWithOutBGMemDC, view.rcWindow);
  view.Show();
  LoadMusic(samples, [](int percent) { KRMessageBox(CommandText("加载中 . . . %02d%%", percent), kNotice); });
  CloseTopMenu();
}

void MakeMusicDestroy(WindowRecord&) {
  showsPads = isPadHeld = false;
  SetPlayers(nullptr);
  page.reset();
}

bool createMainButton(WindowRecord& view) {
  constexpr int kLeft = 278, kRight = 1004, kTop = 300;
  for (auto [kind, file] : {std::pair{kToPiano, "PianoButton.png"}, {kToDrums, "DurmButton.png"}}) {
    Picture frames = LoadPictureContext(file, kFromSkin);
    if (!frames) {
      DebugLog(kSource, __LINE__, "GetSkinFileFromDB %s Error! \n", file);
      return false;
    }
    // The piano button starts at the left edge, the drums end at the right one: 300 wide, they
    // would start at 1004 - 300 = 704.
    const int left = kind == kToPiano ? kLeft : kRight - WidthOf(frames);
    view.Hotspots().push_back(
        ButtonOfPicture(kFirstId | kind, frames, {left, kTop}, kStateFrame | kPressedFrame));
  }
  for (auto [kind, common] : {std::pair{kHome, kHomeCommand}, {kBack, kBackCommand}}) {
    // Home and back borrow their look and place from another view but get ids of this page, so
    // that its own handler takes them.
    if (const Hotspot* button = gClientView[kUserInfoView].Find(common))
      view.Hotspots().emplace_back(*button).dwID = kFirstId | kind;
  }
  return true;
}

}  // namespace

void ReverseHotSpot(WindowRecord& view) {
  KRDebugFunction(kSource, __LINE__,
                  createMainButton(view) ? "createMainButton Succes! \n" : "createMainButton Error! \n");
  const HotspotList& buttons = view.Hotspots();
  // Made after the last button is added, as the copy does not follow later changes; the reverse
  // order puts the topmost button first.
  view.pReverseHotspot = std::make_shared<HotspotList>(buttons.rbegin(), buttons.rend());
}

void MakeMusicCreate(WindowRecord& view) {
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.Destroy = MakeMusicDestroy,
                 .LBtnUp = MakeMusicLBtnUp,
                 .LBtnDown = MakeMusicLBtnDown,
                 .MouseMove = MakeMusicMouseMove,
                 .HandleLBtnUp = MakeMusicHandleLBtnUp,
                 .Draw = MakeMusicDraw,
                 .Show = MakeMusicShow,
                 .Counts = CountsAmong<0xff000, kNote, kOctave>});
  // Old players go first. New ones start last, since LoadSamples needs the open page and its
  // stage, and must have run before there is anything to play.
  SetPlayers(nullptr);
  page = OpenPage();
  page->isMuted = GetMuteStatus();
  page->stage.reset(CreateCompatibleDCEx(ghDC, kPanelWidth, kPanelHeight));
  page->labelsOfC = LoadLabelsOfC();
  LoadSamples(view);
  SetPlayers(std::make_shared<Players>(samples));
}

bool MusicMakerShowsPads() { return showsPads; }

void ConnectMusicMaker() {
  gRoomSlots.stopMusicMaker = StopMakeMusicByIndex;
  gInputSlots.padHeld = [] { return isPadHeld.load(); };
  gInputSlots.padTouch = PostTouch;
}

}  // namespace ktv
