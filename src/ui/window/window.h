// Everything on the touch panel that draws itself and takes the pen is a WindowRecord: the pages (client
// views), the pop-ups (top menus), and the panels around the page.
//
// A window's module gives it its behaviour in its Create, which fills the slots `on`; everybody else calls
// the functions of the record, which pass empty slots over. Slots run on the message thread with gDCMutex
// held; drags and scrolls draw on the draw thread, and Show may come from there too.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "device/box.h"
#include "device/krrect.h"
#include "device/krstring.h"
#include "device/lock.h"
#include "ktv/net/query.h"
#include "widget/dc.h"
#include "widget/screens.h"

namespace ktv {

// A memory context that several windows may draw from. The shared background is wrapped without ownership.
using Picture = std::shared_ptr<DrawingContext>;
inline Picture OwnPicture(HDC dc) { return Picture(dc, MemoryDCDeleter()); }
inline Picture BorrowedPicture(HDC dc) {
  return Picture(dc, [](DrawingContext*) {});
}
inline int WidthOf(const Picture& picture) { return WidthOf(picture.get()); }
inline int HeightOf(const Picture& picture) { return HeightOf(picture.get()); }

// ---- Buttons

enum HotspotFlags : uint16_t {
  kLive = 0x80,        // drawn, and takes part in hit tests
  kStateFrame = 0x10,  // >> state: the picture has a frame for that state
  kPressedFrame = 0x08
};
enum HotspotState : uint16_t { kNormal = 0, kPressed = 1, kDisabled = 3, kHeld = 4 };

struct Hotspot {
  uint32_t dwID = 0;  // the command that a tap runs
  uint8_t byKeyCode = 0;
  uint8_t byAttribute = 0;
  uint16_t wFlags = 0;
  uint16_t wState = kNormal;
  Picture hBitmap;                // the frames of its states, one below the other; null: none
  KRRect rcHotspot{};             // relative to the window
  std::vector<KRPoint> pPolygon;  // hit instead of the rectangle when there is one
  uint64_t record = 0;            // what it stands for (WindowSlots::RecordOf); 0: it is not there
  int64_t since = 0;              // MonotonicMs(): when that came to stand there. Both are TakeStock's
};
using HotspotList = std::list<Hotspot>;  // nodes keep their places

// ---- Windows

struct OpenFrame;
struct PageSong;
struct WindowRecord;

enum ShowCode : int32_t {
  kShowAgain = 0,         // as the window stands
  kShowSpringEnd = 18,    // a page comes back from beyond its end
  kShowSpringStart = 19,  // and from before its start
  kShowWhole = 56,        // the whole window onto the screen, after Draw
  kShowReleased = 256,    // with a button: draws it released
  kShowPressed = 512,     // with a button: draws it pressed
  kKeepShowing = 0xff11   // low half: behind a pop-up
};
constexpr uint32_t SHOWNEXTANDPROCPAGE = 0xffff0000;  // high half: prepare the neighbour pages too

// What has changed elsewhere: Announce (ui/window/refresh.h) tells the open windows.
enum Change : uint32_t {
  kQueueChanged = 1,         // the songs that wait
  kSongChanged = 2,          // another one plays
  kTuneChanged = 4,          // volume, key, microphones or the sound effect
  kLightsChanged = 8,        // the light scene
  kBroadcastChanged = 16,    // the hall's or its volume
  kPlaybackEnded = 32,       // of a recording
  kRecordingChanged = 64,    // one begins or ends
  kRecordingsChanged = 128,  // their list
  kFilmFailed = 256          // it could not be opened
};

struct WindowSlots {
  void (*Create)(WindowRecord&) = nullptr;
  void (*Destroy)(WindowRecord&) = nullptr;  // leaves the record ready for the next Create
  int (*Initialize)(WindowRecord&, intptr_t mode, intptr_t data, intptr_t more) = nullptr;
  int (*Press)(WindowRecord&, int keyCode) = nullptr;                    // 1: a button carries the key
  void (*LBtnUp)(WindowRecord&, uint32_t tick, int x, int y) = nullptr;  // screen coordinates
  void (*LBtnDown)(WindowRecord&, uint32_t tick, int x, int y) = nullptr;
  void (*MouseMove)(WindowRecord&, uint32_t tick, int x, int y) = nullptr;
  int (*HandleLBtnUp)(WindowRecord&, uint32_t command) = nullptr;  // a button was tapped
  int (*Draw)(WindowRecord&, int argument) = nullptr;              // into the window's memory context
  void (*Show)(WindowRecord&, Hotspot*, int32_t code) = nullptr;   // from there onto the screen
  void (*IdlePro)(WindowRecord&,
                  int what) = nullptr;  // 1: repaint the page into ghScrMemDC; 0: the 3-D frame only
  intptr_t (*Proc)(WindowRecord&, int code, intptr_t wParam, intptr_t lParam) = nullptr;
  // Pages, on the draw thread: the pen has let go of what it dragged. Null: the page's column band flies on.
  void (*Fling)(WindowRecord&, int direction, int speed) = nullptr;
  std::optional<PageSong> (*SongAt)(const WindowRecord&, int64_t index) = nullptr;  // pages that list songs
  void (*Follow)(WindowRecord&, uint32_t changes) = nullptr;  // shows again what has changed elsewhere
  // Which record a button stands for: another number when another one comes to its place, 0 for a button of
  // no record. Null: whenever the window takes records, its buttons stand for others, but for a page's way
  // back and home.
  uint64_t (*RecordOf)(const WindowRecord&, const Hotspot&) = nullptr;
  // Of these buttons each tap counts, however quick: letters, arrows, plus and minus, instruments and games.
  // Of all others the second half of a double tap does nothing. 0: a place without a button.
  bool (*Counts)(const WindowRecord&, uint32_t command) = nullptr;
  // The same of places that are no buttons of their own, such as an arrow on a tile; screen coordinates.
  bool (*CountsAt)(WindowRecord&, int x, int y) = nullptr;
};

// For RecordOf: no button stands for a record. Lists that are scrolled by the pixel look after their own
// rows.
constexpr uint64_t OfNoRecord(const WindowRecord&, const Hotspot&) { return 0; }

// For Counts: the buttons whose ids are these under the mask.
template <uint32_t mask, uint32_t... ids>
constexpr bool CountsAmong(const WindowRecord&, uint32_t command) {
  return (((command & mask) == ids) || ...);
}

struct WindowRecord {
  int32_t dwIndex = 0;      // place in gClientView
  int32_t nEntryType = 0;   // how a page was entered: its own business
  uint32_t dwModuleID = 0;  // which window; openers may overwrite it with one of its variants
  uint32_t dwTopID = 0;     // variant chosen by the opener
  uint32_t dwState = 0;     // a second word beside it, cleared by Destroy

  Picture hBGBitmap;
  KRRect rcWindow{};  // on the screen; edges count as inside
  int32_t bShow = 1;
  std::shared_ptr<HotspotList> pHotspot;  // windows with the same skin share one list
  std::shared_ptr<HotspotList> pReverseHotspot;

  std::unique_ptr<void, FreeBlock> pData;  // the records that the window shows
  int32_t lDBTotal = 0;                    // how many
  uint32_t takes = 0;                      // how often it has taken records
  int64_t since = 0;                       // MonotonicMs(): when it came up; 0: it always stands there
  int32_t lCurData = 0;                    // page, or position among them
  int32_t lPageSize = 0;                   // records on a page
  int32_t lCurObject = 0;                  // 3-D object of the current page
  char czNavigation[256] = {};             // text: breadcrumb of a page, message of a pop-up
  int64_t llUserData = 0;                  // the window's own word
  int32_t nLeftShadow = 0, nTopShadow = 0, nRightShadow = 0, nBottomShadow = 0;  // around a pop-up's body
  int32_t nCurOffset = 0;                                                        // scrolled by, in pixels
  int32_t nOffsetWord1 = 0, nOffsetWord2 = 0;

  WindowRecord* pDownChild = nullptr;   // took the pen inside this window
  WindowRecord* pNavigation = nullptr;  // the navigation bar of list pages
  WindowRecord* pSubView = nullptr;     // a list inside the page
  WindowRecord* pNextSibling = nullptr;
  WindowRecord* pFirstChild = nullptr;

  WindowSlots on;
  std::shared_ptr<OpenFrame> pFrame;  // of an open pop-up (ui/window/pop_ups/pop_up_frame.h)

  void Create() {
    if (on.Create) on.Create(*this);
  }
  void Destroy() {
    if (on.Destroy) on.Destroy(*this);
  }
  int Initialize(intptr_t mode = 0, intptr_t data = 0, intptr_t more = 0);
  int Press(int keyCode) { return on.Press ? on.Press(*this, keyCode) : 0; }
  void LBtnUp(uint32_t tick, int x, int y) {
    if (on.LBtnUp) on.LBtnUp(*this, tick, x, y);
  }
  void LBtnDown(uint32_t tick, int x, int y) {
    if (on.LBtnDown) on.LBtnDown(*this, tick, x, y);
  }
  void MouseMove(uint32_t tick, int x, int y) {
    if (on.MouseMove) on.MouseMove(*this, tick, x, y);
  }
  int HandleLBtnUp(uint32_t command) { return on.HandleLBtnUp ? on.HandleLBtnUp(*this, command) : 0; }
  int Draw(int argument = 0) { return on.Draw ? on.Draw(*this, argument) : 0; }
  void Show(Hotspot* button = nullptr, int32_t code = 0) {
    if (on.Show) on.Show(*this, button, code);
  }
  void Appear(int32_t code = kShowWhole);  // Show, where guests have not seen the window until now
  void IdlePro(int what = 0) {
    if (on.IdlePro) on.IdlePro(*this, what);
  }

  void Follow(uint32_t changes) {
    if (on.Follow) on.Follow(*this, changes);
  }

  HotspotList& Hotspots();             // never null: an empty list of its own where there was none
  Hotspot* Find(uint32_t command);     // the first button with this command
  void SetText(std::string_view gbk);  // czNavigation, cut at a character, the rest cleared

  // The records, as the type that the window asked for.
  template <typename Record>
  std::span<const Record> Records() const {
    return {static_cast<const Record*>(pData.get()), pData ? size_t(lDBTotal) : 0};
  }
  template <typename Record>
  void Take(Answer<Record>&& answer) {
    Take(int32_t(answer.size()));
    pData.reset(answer.release());
  }
  void Take(int32_t records) {  // wherever the window keeps them
    lDBTotal = records;
    ++takes;
  }
  void TakeStock();  // notes since when its buttons stand for what they do

  int Width() const { return rcWindow.right - rcWindow.left; }
  int Height() const { return rcWindow.bottom - rcWindow.top; }
};

// ---- Who is open. Null: nobody. Only the message thread changes them.

extern WindowRecord* gpCurClientView;        // the page: an element of gClientView
extern WindowRecord* gpCurTopMenu;           // the pop-up: an element of gTopMenu
extern WindowRecord* gpCurSecondaryTopMenu;  // one over it: message box, keyboard
extern WindowRecord *gpGreetingTopPanel, *gpSurveyOpinionTopPanel, *gpCurRightCtrlPanel;
extern WindowRecord *gpReverbMainView, *gpCurLightControllerView;  // full-screen pages of the room's devices

inline bool DeviceHasScreen() { return gpReverbMainView || gpCurLightControllerView; }

extern WindowRecord gMainFrame, gLeftTopPanel, gRightTopPanel, gBottomPanel, gGreetingTopPanel,
    gSurveyOpinionTopPanel, gNavigationView, gCtrlTopMenu;
extern WindowRecord *gpMainFrame, *gpTotalTopMenu;

inline uint32_t ModuleOf(const WindowRecord* window) { return window ? window->dwModuleID : 0; }
inline uint32_t TopOf(const WindowRecord* window) { return window ? window->dwTopID : 0; }

// Tells other threads which windows are open (widget/open_windows.h). The functions below and the window
// procedure call it; code that changes a pointer or an id by hand does so too.
void PublishOpenWindows();

void TakeStock();       // of them all; the message thread, after each message
extern int gMovedInMs;  // for so long guests have seen what has come up last move in

// ---- Opening and closing

// In this order: the old window goes; ids, text, userData and caption are set; beforeCreate; Create;
// afterCreate; Initialize; afterInitialize; Draw; Show. Whatever Create reads is set in beforeCreate.
struct Opening {
  uint32_t module = 0;                    // variant, set before Create; 0: the registry's
  uint32_t top = 0;                       // dwTopID
  intptr_t mode = 0, data = 0, more = 0;  // for Initialize
  std::string_view text = {};             // czNavigation, before Create
  std::optional<int64_t> userData = {};   // llUserData, before Create
  int draw = 0;                           // argument of Draw
  int32_t show = kShowWhole;
  std::string_view caption = {};  // pages: the top bar's, before Create; none: it stays as it is
  std::function<void(WindowRecord&)> beforeCreate = {};
  std::function<void(WindowRecord&)> afterCreate = {};
  std::function<void(WindowRecord&)> afterInitialize = {};
  int effect = 3;          // pages: gnEffectState while the old one goes
  bool blur = false;       // pages: the old page repaints itself and becomes the blurred background first
  bool keepPopUp = false;  // pages: the open pop-up stays
  bool keepPage = false;   // pages: the old one is not closed, the new one opens over it
};

// Closes the pop-ups and the old page and brings up page `index` of gClientView. Null, with the old page
// still there: there is no such page.
WindowRecord* SwitchView(int index, const Opening& how = {});

// Closes open pop-ups and opens pop-up `index` of gTopMenu.
WindowRecord* OpenTopMenu(int index, const Opening& how = {});
WindowRecord* OpenSecondaryTopMenu(int index,
                                   const Opening& how = {});  // over the open one; shown with code 0

// The same for a window that no registry holds. It has its dwModuleID and its Create.
WindowRecord* SwitchView(WindowRecord& page, const Opening& how = {});
WindowRecord* OpenTopMenu(WindowRecord& menu, const Opening& how = {});
WindowRecord* OpenSecondaryTopMenu(WindowRecord& menu, const Opening& how = {});

void CloseTopMenu();           // the secondary one as well
void CloseSecondaryTopMenu();  // does nothing when there is none

// ---- The pen

bool Hits(const Hotspot& button, KRPoint point);        // point relative to the window
Hotspot* ButtonAt(WindowRecord& window, int x, int y);  // live and not disabled; screen coordinates
// Show gets the button with the row of its pressed frame (0 or 1), or kShowPressed when it has none.
void PressButtonAt(WindowRecord& window, int x, int y);
// Releases the pressed button; inside it, its command runs. Null: none was pressed, or the command has
// replaced the buttons. Show gets kShowReleased, in pop-ups the row 0 of a button with a pressed frame.
Hotspot* ReleaseButtonAt(WindowRecord& window, int x, int y);
void LetGoOfButtons(WindowRecord& window);  // without a command, and without showing it
extern WindowRecord* gpCurLButtonDownView;  // took the last pen-down and gets what follows
WindowRecord* GetCurLButtonDownView();
void ResetCurLButtonDownView();

// ---- The draw thread

// 1 the draw thread may run its motion, 0 it stops after the frame, -1 it drops everything.
extern SharedInt nPauseDrawThread;
// Ends a motion and waits for its last frame; does nothing on a thread that holds the drawing lock itself.
void StopDrawThread();
// The same for a window that goes: motions that were posted for it and have not begun go too.
void EndMotions();
// gDCMutex too, on the draw thread, without ever waiting for it with the other held. What the windows were
// before may have changed. The caller leaves gDCMutex; BothLocks does.
void LockBothFromDrawThread();
struct BothLocks {
  BothLocks() { LockBothFromDrawThread(); }
  ~BothLocks() { LeaveCriticalSection(&gDCMutex); }
  BothLocks(const BothLocks&) = delete;
  BothLocks& operator=(const BothLocks&) = delete;
};

// gDrawDCMutex, taken so that StopDrawThread() knows its holder. The draw thread's own.
struct DrawingLock {
  DrawingLock();
  ~DrawingLock();
  DrawingLock(const DrawingLock&) = delete;
  DrawingLock& operator=(const DrawingLock&) = delete;
};

bool HoldsDrawingLock();  // this thread does

// Both locks for a worker that has something to show: only when both are free.
//   if (TryWindows windows; windows) gpCurClientView->Show();
class TryWindows {
 public:
  TryWindows();
  ~TryWindows();
  explicit operator bool() const { return held_; }
  TryWindows(const TryWindows&) = delete;
  TryWindows& operator=(const TryWindows&) = delete;

 private:
  bool held_;
};

extern std::atomic<int>
    gnEffectState;  // switch of a page: 5 before the old one goes, 0 after; others: no motion

// ---- Handlers for windows that need nothing of their own

extern char gszRoomSNO[16];  // room that the VIP pages show; forgotten with every page

void ForgetPage(WindowRecord& view);  // its records, counters and texts; buttons and background stay
void ViewDestroyNormal(WindowRecord& view);
int ViewInitializeNormal(WindowRecord& view, intptr_t, intptr_t, intptr_t);
int ClientViewPressShell(WindowRecord& view, int keyCode);
void ViewLBtnDownNormal(WindowRecord& view, uint32_t tick, int x, int y);
void ViewLBtnUpNormal(WindowRecord& view, uint32_t tick, int x, int y);
int ViewHandleLBtnUpShell(WindowRecord& view, uint32_t command);
int ViewDrawNormal(WindowRecord& view, int);
intptr_t ViewWindowProcNormal(WindowRecord& view, int code, intptr_t wParam, intptr_t lParam);

}  // namespace ktv
