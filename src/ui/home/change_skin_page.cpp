// Guests choose the look of the interface: small pictures of all templates on a strip that follows the pen. A
// tap on one asks whether to use it.
//
// The strip is a ring of twelve 3-D pictures, of which four are seen. Pictures come from the venue's web
// server: a loader of its own paints the ones that the strip is about to show.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>
#include <vector>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/lock.h"
#include "device/log.h"
#include "gfx3d/object.h"
#include "ktv/net/http_services.h"
#include "ktv/net/query.h"
#include "ktv/net/servers.h"
#include "ui/bars/left_top_panel.h"
#include "ui/bars/panels.h"
#include "ui/home/change_skin.h"
#include "ui/lists/picture_loader.h"
#include "ui/window/background.h"
#include "ui/window/canvas.h"
#include "ui/window/draw_proc.h"
#include "ui/window/finger.h"
#include "ui/window/frame.h"
#include "ui/window/hotspots.h"
#include "ui/window/motion/glide.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/message_box.h"
#include "ui/window/registry.h"
#include "ui/window/way_back.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/change_skin_page";
constexpr int kRing = 12, kOnPage = 4, kFirstSlot = 406, kRestoreSlot = 405, kBottomSlot = 155;
constexpr int kPitch = 303, kWidth = 300, kHeight = 163, kLeft = 40,
              kTop = 352;  // of the cards on the screen
constexpr KRRect kRestorePlace = {1083, 274, 1240, 308}, kBottomPlace = {532, 540, 1280, 610};

enum Command : uint32_t {  // bits 12 to 19 of a button's id
  kCommandMask = 0xff000,
  kBack = 0x3000,
  kHome = 0x9000,
  kCardBefore = 0x31000,
  kCard = 0x41000,
  kRestore = 0x50000
};

SharedInt gnChangeSkinOffset{0}, gnChangeSkinMaxOffset{0}, inCard{0}, inPage{0};

// ---- The ring

int RingPlace(int n) { return ((n % kRing) + kRing) % kRing; }

// What the loader shares with the page. Pictures are fetched without the lock.
CriticalSection gChangeSkinMutex = PTHREAD_MUTEX_INITIALIZER;
struct {
  std::vector<TemplateRecord> templates;
  int first = 0;                 // template on the first card, as lCurData
  int object = 0;                // and the card's place on the ring, as lCurObject
  std::array<int, kRing> shown;  // template on each picture of the ring, -1 none
  int visit = 0;                 // what was fetched for an earlier one is dropped
} ring;

struct Card {
  int slot, index, visit;
  TemplateRecord record;
};

// The nearest card that is still to be painted; the visible ones first.
bool FindCard(int count, Card* card) {
  static constexpr int kOrder[] = {0, 1, 2, 3, 4, 5, 6, 7, -1, -2, -3, -4};
  LockGuard held(gChangeSkinMutex);
  for (int n = 0; n < count; ++n) {
    const int index = ring.first + kOrder[n], place = RingPlace(ring.object + kOrder[n]);
    if (index < 0 || index >= int(ring.templates.size()) || ring.shown[place] == index) continue;
    *card = {place, index, ring.visit, ring.templates[index]};
    return true;
  }
  return false;
}

void LayOver(HDC to, int x, int y, int width, int height, HDC from, int fromWidth, int fromHeight) {
  KRBitBltEx(to, x, y, width, height, 49, from, 0, 0, fromWidth, fromHeight, to, x, y, width, height, 0, 0);
}

void LayPicture(HDC to, int n, int x, int y, int width = 0) {
  MemoryDC picture(gpPngPic[n] ? CreateCompatibleDCExFromImage(ghDC, gpPngPic[n]) : nullptr);
  if (!picture) return;
  const int own = gpPngPic[n]->mWidth, height = gpPngPic[n]->mHeight;
  LayOver(to, x, y, width ? width : own, height, picture.get(), own, height);
}

void WriteName(HDC card, std::string_view name) {
  constexpr int kCaps[] = {111, 113}, kMiddle = 112;
  constexpr TextStyle kStyle = {.font = 0, .size = 15};
  MemoryDC text(CreateCompatibleDCEx(ghDC, kWidth, kHeight));
  Canvas canvas(text.get());
  const int width = canvas.Write(20, 19, name, kStyle, kWidth - 10) - 20;
  if (width > 0 && gpPngPic[kCaps[0]] && gpPngPic[kMiddle] && gpPngPic[kCaps[1]]) {
    const int cap = gpPngPic[kCaps[0]]->mWidth;
    LayPicture(card, kCaps[0], 0, 0);
    LayPicture(card, kMiddle, cap, 0, width);
    LayPicture(card, kCaps[1], cap + width, 0);
  }
  LayOver(card, 0, 0, kWidth, kHeight, text.get(), kWidth, kHeight);
}

// Null: its picture can't be had.
MemoryDC PaintCard(const TemplateRecord& record) {
  constexpr int kInset = 9, kMark = 114;
  const std::string folder(gbk::Field(record.folder)), name(gbk::Field(record.preview));
  PicturePtr picture(KRImageCreate());
  if (!GetPicFromApache(
          picture.get(),
          CommandText("http://%s/%s/%s", gKtvsvrip.Get().c_str(), folder.c_str(), name.c_str()).c_str())) {
    KRDebugFunction(kSource, __LINE__, "OneKeyChangeSkinDraw load error\n");
    return nullptr;
  }
  MemoryDC preview(CreateCompatibleDCExFromImage(ghDC, picture.get()));
  if (!preview) {
    KRDebugFunction(kSource, __LINE__, "OneKeyChangeSkinDraw load error pTempImage->mBitmap = NULL\n");
    return nullptr;
  }
  MemoryDC card(CreateCompatibleDCEx(ghDC, kWidth, kHeight));
  KRBitBlt(card.get(), kInset, 0, std::min(picture->mWidth, kWidth - kInset - 1),
           std::min(picture->mHeight, kHeight), preview.get(), 0, 0);
  if (int(record.id) == gnThemeSelectID) {
    LayPicture(card.get(), kMark, 24, 15);
  } else {
    WriteName(card.get(), gbk::Field(record.name));
  }
  return card;
}

void PaintCards(int count) {
  for (Card card; FindCard(count, &card);) {
    MemoryDC picture = PaintCard(card.record);
    LockGuard held(gChangeSkinMutex);
    if (card.visit != ring.visit) return;
    ring.shown[card.slot] = card.index;
    if (picture) GFX3D_Image_Update(gh3DImage[kFirstSlot + card.slot], picture.get(), 0, 0, kWidth, kHeight);
  }
}

void LoadCards() {
  PaintCards(kRing);
  GFX3D_MakeCurrent_NO();
  CallOnMessageThread(ShowPageAgain, kChangeSkinPage);
}

SharedInt gnSendEventChangeSkinState{0};
PageLoader loader("templates", gnSendEventChangeSkinState, LoadCards);

void TurnRing(int direction) {
  WindowRecord& view = gClientView[kChangeSkinView];
  const int step = direction == kTowardsStart ? -1 : 1;
  LockGuard held(gChangeSkinMutex);
  view.lCurObject = ring.object = RingPlace(ring.object + step);
  view.lCurData = ring.first = std::clamp(ring.first + step, 0, std::max(view.lDBTotal - 1, 0));
}

const RingStrip kStrip = {
    gnChangeSkinOffset,
    gnChangeSkinMaxOffset,
    inCard,
    inPage,
    kPitch,
    kPitch* kOnPage,
    [] { return gClientView[kChangeSkinView].lCurData == 0; },
    [] { return gClientView[kChangeSkinView].lCurData * kPitch >= gnChangeSkinMaxOffset; },
    TurnRing,
    [](int) { loader.Request(); },
};

void MakeRing() {
  for (int n = 0; n < kRing; ++n) MakePictureSlot(kFirstSlot + n, kWidth, kHeight);
  MakePictureSlot(kRestoreSlot, kRestorePlace.right - kRestorePlace.left,
                  kRestorePlace.bottom - kRestorePlace.top);
}

void DropRing() {
  for (int slot = kRestoreSlot; slot < kFirstSlot + kRing; ++slot) DropPictureSlot(slot);
}

// ---- Frames

void DrawAt(int slot, int x, int y) {
  GFX3D_Object_Move(gh3DObject[slot], 0, float(x), float(y), 0);
  GFX3D_Object_Draw3D(gh3DObject[slot]);
}

void DrawFrame(WindowRecord& view, int repaint) {
  FrameLock frame;
  GFX3D_Display_Clear3D(ghDisplay);
  for (int n = -2; n <= kOnPage + 1; ++n) {
    const int index = view.lCurData + n, x = kLeft + n * kPitch - inCard;
    if (index < 0 || index >= view.lDBTotal || x + kPitch <= 0 || x >= 1280) continue;
    DrawAt(kFirstSlot + RingPlace(view.lCurObject + n), x, kTop);
  }
  DrawAt(kRestoreSlot, kRestorePlace.left, kRestorePlace.top);
  DrawAt(kBottomSlot, kBottomPlace.left, kBottomPlace.top);
  if (repaint) GFX3D_GetDisplay();
}

void Present(WindowRecord& view) {
  FrameLock frame;
  view.IdlePro();
  GFX3D_Display_Show(ghDisplay);
}

void UpdatePicture(int slot, const KRRect& place) {
  GFX3D_Image_Update(gh3DImage[slot], ghScrWithOutBGMemDC, place.left, place.top, place.right - place.left,
                     place.bottom - place.top);
}

int StateOf(const WindowRecord& view, uint32_t id) {
  switch (id & kCommandMask) {
    case kBack:
    case kHome:
    case kCardBefore:
      return kNormal;
    case kCard:
      return view.lCurData + int(id & 0xf) < view.lDBTotal ? kNormal : kDisabled;
    case kRestore:
      return view.lDBTotal > 0 ? kNormal : kDisabled;
    default:
      return kDisabled;
  }
}

int Draw(WindowRecord& view, int target) {
  if (target == 3) return 0;
  for (Hotspot& button : view.Hotspots()) {
    button.wFlags |= kLive;
    button.wState = uint16_t(StateOf(view, button.dwID));
  }
  ShowNoBGModuleHotspot(nullptr, view);
  UpdatePicture(kRestoreSlot, kRestorePlace);
  UpdatePicture(kBottomSlot, kBottomPlace);
  PaintCards(kOnPage);
  loader.Request();
  return 1;
}

void ShowButton(WindowRecord& view, const Hotspot& button, int32_t code) {
  const KRRect& place = button.rcHotspot;
  const int width = place.right - place.left, height = place.bottom - place.top;
  if (!button.hBitmap || ((code & 0xff00) != kShowPressed && (code & 0xff00) != kShowReleased)) return;
  KRBitBlt(ghScrWithOutBGMemDC, view.rcWindow.left + place.left, view.rcWindow.top + place.top, width, height,
           button.hBitmap.get(), 0, (code & 0xff00) == kShowPressed ? height : 0);
  UpdatePicture(kRestoreSlot, kRestorePlace);
  UpdatePicture(kBottomSlot, kBottomPlace);
  Present(view);
}

void BackBy(WindowRecord& view, int distance) {
  SpringBack(
      distance,
      [&](int step) {
        for (SharedInt* offset : {&gnChangeSkinOffset, &inCard, &inPage}) *offset += step;
        Present(view);
      },
      10, 3);
}

void Show(WindowRecord& view, Hotspot* button, int32_t code) {
  if (button) return ShowButton(view, *button, code);
  switch (code & 0xffff) {
    case kKeepShowing:
      return;
    case kShowSpringEnd:
      return BackBy(view, std::min(gnChangeSkinMaxOffset - gnChangeSkinOffset, 0));
    case kShowSpringStart:
      return BackBy(view, std::max(-gnChangeSkinOffset, 0));
    default:
      Present(view);
  }
}

// ---- The pen

Finger pen;  // on the strip

bool OnStrip(int y) { return y > kTop && y < kTop + kHeight; }

bool HitsButton(const WindowRecord& view, const Hotspot& button, int x, int y) {
  const int scrolled = OnStrip(y) ? int(inCard) : 0;
  return KRPtInRect(&button.rcHotspot, {x - view.rcWindow.left + scrolled, y - view.rcWindow.top});
}

void LBtnDown(WindowRecord& view, uint32_t tick, int x, int y) {
  EndMotions();
  pen = {};
  if (OnStrip(y)) pen.Press(tick, {x, 0});
  for (Hotspot& button : view.Hotspots()) {
    if (!(button.wFlags & kLive) || button.wState >= kDisabled || !HitsButton(view, button, x, y)) continue;
    button.wState = kPressed;
    return view.Show(&button, kShowPressed);
  }
}

void MouseMove(WindowRecord& view, uint32_t tick, int x, int) {
  TryLockGuard drawing(gDrawDCMutex);
  if (!drawing || !pen.IsDown() || view.lDBTotal <= 0) return;
  const Finger::Does does = pen.Move(tick, {x, 0}, 3 * gnRecgRange - 1);
  const int way = does == Finger::kBeginsDrag ? pen.Way().x : pen.Step().x;
  if (does == Finger::kRests || does == Finger::kIsLate || way == 0) return;
  for (int left = std::abs(way); left > 0; left -= kPitch)  // the ring turns by one card a step
    MoveRingStrip(kStrip, way > 0 ? kTowardsStart : kTowardsEnd, std::min(left, kPitch));
  view.Show();
}

bool IsBeyondEnds() { return gnChangeSkinOffset < 0 || gnChangeSkinOffset > gnChangeSkinMaxOffset; }

// Also after a touch that has stopped the strip beyond an end.
void EndDrag(WindowRecord& view, int speed) {
  if (std::abs(speed) > 3) {
    nPauseDrawThread = 1;
    KM_SendDrawNotifyMessage(nullptr, DRAWMSG_CHANGESKINMOVE, speed > 0 ? kTowardsStart : kTowardsEnd,
                             std::abs(speed));
    return;
  }
  view.Show(nullptr, gnChangeSkinOffset < 0                       ? kShowSpringStart
                     : gnChangeSkinOffset > gnChangeSkinMaxOffset ? kShowSpringEnd
                                                                  : 0);
}

void LBtnUp(WindowRecord& view, uint32_t, int x, int y) {
  const Finger lifted = pen.Lift({x, y});
  std::optional<uint32_t> command;
  for (Hotspot& button : view.Hotspots()) {
    if (button.wState != kPressed) continue;
    button.wState = kNormal;
    view.Show(&button, kShowReleased);
    if (!lifted.Drags() && HitsButton(view, button, x, y)) command = button.dwID;
  }
  // Before a pop-up covers it.
  if (lifted.Drags() || IsBeyondEnds()) EndDrag(view, lifted.Speed().x);
  if (command) view.HandleLBtnUp(*command);
}

// ---- Commands

void AskForTemplate(WindowRecord& view, int n) {
  const int index = view.lCurData + n;
  const auto templates = view.Records<TemplateRecord>();
  if (index < 0 || index >= int(templates.size())) return;
  gnThemeSelItem = index;
  if (int(templates[index].id) == gnThemeSelectID) return;
  const int place = RingPlace(view.lCurObject + n);
  gTopMenu[kChangeSkinMenu].lCurObject = place;
  OpenTopMenu(kChangeSkinMenu, {.mode = place});
}

void Restore() {
  if (gnThemeSelectID <= 0 || gnThemeSelectID == gIsSetTempletModule)
    return KRMessageBox("已经是默认模版!", kSuccess);
  KRMessageBox("正在恢复，请稍等...", kSuccess);
  if (!RecoverTemplate()) TellLookStays();
}

int HandleLBtnUp(WindowRecord& view, uint32_t id) {
  switch (id & kCommandMask) {
    case kCard:
      AskForTemplate(view, int(id & 0xf));
      break;
    case kCardBefore:
      AskForTemplate(view, -1);
      break;
    case kRestore:
      Restore();
      break;
    case kBack:
      LeavePage();
      break;
    case kHome:
      SwitchView(kMainView);
      break;
  }
  return 1;
}

// ---- Its life

void Reset(WindowRecord& view) {
  for (SharedInt* offset : {&gnChangeSkinOffset, &inCard, &inPage}) *offset = 0;
  LockGuard held(gChangeSkinMutex);
  ++ring.visit;
  ring.shown.fill(-1);
  ring.templates.clear();
  view.lCurData = ring.first = 0;
  view.lCurObject = ring.object = kOnPage;
}

int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  Reset(view);
  view.Take(Query<TemplateRecord>(Ask::kVenue, CommandText("GetTemplateInfo Ver:%d \r\n\r\n", 1)));
  gnChangeSkinMaxOffset = std::max(view.lDBTotal - kOnPage, 0) * kPitch;
  const auto templates = view.Records<TemplateRecord>();
  LockGuard held(gChangeSkinMutex);
  ring.templates.assign(templates.begin(), templates.end());
  return view.lDBTotal;
}

// The records stay: the pop-up reads the tapped one while the page closes. Nobody waits for the loader.
void Destroy(WindowRecord& view) {
  StopDrawThread();
  Reset(view);
  LockGuard held(gChangeSkinMutex);
  DropRing();
  if (gnCurLable == 0) {  // on the way to the first page, which has a background of its own
    DropSavedBackground(&view);
    return;
  }
  gnLabelViewFlag = 1;
  RestoreBackground(&view);
}

}  // namespace

SharedInt gnThemeSelItem{0};

void OneKeyChangeSkinCreate(WindowRecord& view) {
  view.on = {.Create = OneKeyChangeSkinCreate,
             .Destroy = Destroy,
             .Initialize = Initialize,
             .Press = ClientViewPressShell,
             .LBtnUp = LBtnUp,
             .LBtnDown = LBtnDown,
             .MouseMove = MouseMove,
             .HandleLBtnUp = HandleLBtnUp,
             .Draw = Draw,
             .Show = Show,
             .IdlePro = DrawFrame,
             .Proc = ViewWindowProcNormal};
  view.lPageSize = kOnPage;
  view.pNavigation = &gNavigationView;
  gnThemeSelItem = 0;
  MakeRing();
  if (gnCurLable != 0) {
    gnLabelViewFlag = 0;
    SaveBackground(&view);
  }
  KR3D_UpdateBGSurface();
}

void CreateChangeSkinHotSpot(WindowRecord& view) {
  constexpr uint16_t kFlags = kLive | kStateFrame | kStateFrame >> kPressed;
  const int top = kTop - view.rcWindow.top, bottom = top + kHeight;
  auto add = [&](uint32_t id, const KRRect& place) -> Hotspot& {
    Hotspot& button = view.Hotspots().emplace_back();
    button.dwID = id;
    button.wFlags = kFlags;
    button.rcHotspot = place;
    return button;
  };
  for (int i = 0; i <= kOnPage; ++i) {
    const int left = kLeft + i * kPitch;
    add(0x11341000 + uint32_t(i), {left, top, left + kWidth, bottom});
  }
  add(0x11331000, {kLeft - kPitch, top, kLeft - kPitch + kWidth, bottom});
  const KRImage* picture = gpPngPic[115];
  const KRPoint at = {kRestorePlace.left, kRestorePlace.top - view.rcWindow.top};
  Hotspot& restore = add(0x11350000, {at.x, at.y, at.x, at.y});
  if (!picture) return;
  restore.rcHotspot.right += picture->mWidth;
  restore.rcHotspot.bottom += picture->mHeight / 2;
  restore.hBitmap = OwnPicture(CreateCompatibleDCExFromImage(ghDC, picture));
}

void GlideChangeSkinPage(intptr_t direction, intptr_t speed) {
  if (ModuleOf(gpCurClientView) == kChangeSkinPage)
    FlingRingStrip(kStrip, int(direction), int(speed), {.cap = 39});
}

}  // namespace ktv
