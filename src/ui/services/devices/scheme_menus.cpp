// Pop-ups of the configuration page: the city and the room model whose schemes are wanted; and a scheme,
// which can be tried, applied, deleted, or traced to the venues that use it.
//
// They share one record. Work with servers and with the effects box runs on a thread of its own, while the
// keys rest.
#include <algorithm>
#include <fstream>
#include <functional>
#include <string>
#include <utility>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/worker.h"
#include "ktv/devices/effects_box.h"
#include "ui/lists/pixel_list.h"
#include "ui/services/boards/board.h"
#include "ui/services/devices/pages.h"
#include "ui/services/devices/schemes.h"
#include "ui/window/hotspots.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"
#include "widget/krdc.h"
#include "widget/messages.h"
#include "widget/screens.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kLog[] = "ui/scheme_menus";
constexpr KRRect kPlace = {290, 150, 990, 590};
constexpr int kMargin = 36, kKeysTop = 356, kKeyHeight = 56;

enum Key : uint32_t {
  kChoice = 0xF3501000,
  kTry = 0xF3502001,
  kApply,
  kDelete,
  kConfirmDelete,
  kVenues,
  kBack,
  kClose,
  kMore
};

std::optional<CityInfo> gCurCity;
std::optional<RoomModelInfo> gCurRoomModel;

WindowRecord gMenu;
struct {
  std::string title;
  std::vector<std::string> lines;
  int percent = -1;  // of what is being written, -1: nothing
  bool isBusy = false;
  std::vector<std::string> choices;
  int page = 0;
  SchemeInfo scheme;
  SchemeKind kind;
  bool isTried = false;  // the effects box sounds by it, and must go back
  int visit = 0;
} menu;

void Refresh() { RefreshPopUp(gMenu); }

void ShowVenueList();
PixelList venueList({.pane = {kPlace.left + kMargin, 234, kPlace.right - kMargin, 494}, .pitch = 40},
                    ShowVenueList);

void ShowVenueList() {
  venueList.Draw(ContentOf(gMenu));
  ShowContent(gMenu, ContentOf(gMenu), venueList.Area());
}

// ---- Frames of the effects box

constexpr uint8_t kMute[] = {0xD5, 8, 0, 0, 0, 0, 0xDD}, kMuteEnd[] = {0xD5, 9, 0, 0, 0, 0, 0xDE},
                  kDefaults[] = {0x2A, 0x61, 3, 0, 0, 0, 0, 0, 0xD0};

void RollBackScheme() {
  SetSoNixMode(gSoNixKtvEffect);
  gnIsSoNixInMovieMode = 0;
}

// ---- The window

int Draw(WindowRecord& window, int) {
  constexpr int kTitle = 26, kLine = 22, kPitch = 40, kFirstLine = 84;
  Canvas canvas(BeginPopUp(window));
  const int left = window.rcWindow.left + kMargin, right = window.rcWindow.right - kMargin;
  int y = window.rcWindow.top + 28;
  canvas.Write(left, y, menu.title, PageText(kTitle), right);
  y = window.rcWindow.top + kFirstLine;
  for (const std::string& line : menu.lines) {
    canvas.Write(left, y, canvas.Fit(line, PageText(kLine), right - left), PageText(kLine));
    y += kPitch;
  }
  if (venueList.Rows() > 0) venueList.Draw(ContentOf(window));
  if (menu.percent < 0 || !gpSmartDeviceConfigDC) return 1;
  const Picture &ground = (*gpSmartDeviceConfigDC)[kProgressGround],
                &bar = (*gpSmartDeviceConfigDC)[kProgress];
  LayPicture(ghScrMemDC2, left, y, ground);
  const int width = WidthOf(bar) * menu.percent / 100, height = HeightOf(bar);
  if (width > 0)
    KRBitBltEx(ghScrMemDC2, left, y, width, height, 49, bar.get(), 0, 0, width, height, ghScrMemDC2, left, y,
               width, height, 0, 255);
  return 1;
}

void Destroy(WindowRecord& window) {
  ++menu.visit;
  if (std::exchange(menu.isTried, false)) RollBackScheme();
  menu.lines.clear();
  menu.choices.clear();
  venueList.Clear();
  menu.percent = -1;
  menu.isBusy = false;
  window.pHotspot.reset();
}

int RunCommand(WindowRecord& window, uint32_t command);

void AddKeys(std::initializer_list<std::pair<uint32_t, const char*>> keys) {
  constexpr int kWidth = 116, kGap = 12;
  int right = kPlace.right - kPlace.left - kMargin;
  for (auto key = std::rbegin(keys); key != std::rend(keys); ++key) {
    AddKey(gMenu, key->first, {right - kWidth, kKeysTop, right, kKeysTop + kKeyHeight}, key->second);
    right -= kWidth + kGap;
  }
}

void Create(WindowRecord& window) {
  window.hBGBitmap = MakeBody(kPlace.right - kPlace.left, kPlace.bottom - kPlace.top);
  SetUpPopUp(
      window, {.place = kPlace},
      {.Destroy = Destroy, .HandleLBtnUp = RunCommand, .Draw = Draw, .Counts = CountsAmong<~0u, kMore>});
}

// The same window with other contents; opens it when it is not there.
void Turn(uint32_t id, std::string title, std::vector<std::string> lines,
          std::initializer_list<std::pair<uint32_t, const char*>> keys) {
  auto fill = [&](WindowRecord& window) {
    window.dwModuleID = window.dwTopID = id;
    PublishOpenWindows();
    menu.title = std::move(title);
    menu.lines = std::move(lines);
    window.pHotspot.reset();
    AddKeys(keys);
  };
  if (IsOpenPopUp(gMenu)) {
    fill(gMenu);
    return Refresh();
  }
  gMenu.on.Create = Create;
  OpenTopMenu(gMenu, {.module = id, .afterCreate = fill});
  MultiPointPicShow(1);
}

bool isWriting = false;  // a scheme, perhaps that of a pop-up that is closed by now

// `work` on a thread of its own, then `done` with its result here. A pop-up that was closed meanwhile stays
// closed.
template <typename Work, typename Done>
void RunWork(const char* text, Work work, Done done) {
  menu.isBusy = isWriting = true;
  menu.lines = {text};
  for (Hotspot& key : gMenu.Hotspots()) key.wState = kDisabled;
  Refresh();
  const bool started = StartJob("scheme", [=, visit = menu.visit](Worker&) {
    CallOnMessageThread([=, result = work()] {
      isWriting = false;
      done(result, visit == menu.visit);
    });
  });
  if (!started) menu.isBusy = isWriting = false;
}

void ShowPage() {
  if (gpCurDevice && gpCurClientView) gpCurClientView->Show(nullptr, kRedrawSchemes);
}

// ---- Cities and room models

constexpr int kColumns = 4, kRows = 4, kChoices = kColumns * kRows;

// The page's own picture with the name on it.
void AddChoice(int n, const std::string& name, const Picture& picture) {
  constexpr int kTop = 78, kPitchX = 158, kPitchY = 66;
  const int width = WidthOf(picture), height = HeightOf(picture) / 2;
  const int left = kMargin + n % kColumns * kPitchX, top = kTop + n / kColumns * kPitchY;
  Hotspot& key = gMenu.Hotspots().emplace_back();
  key.dwID = kChoice + uint32_t(n);
  key.wFlags = kLive | kStateFrame | kPressedFrame;
  key.rcHotspot = {left, top, left + width, top + height};
  key.hBitmap = OwnPicture(CreateCompatibleDCEx(ghDC, width, 2 * height));
  KRBitBlt(key.hBitmap.get(), 0, 0, width, 2 * height, picture.get(), 0, 0);
  WriteCaption(key, name);
}

void ShowChoices(uint32_t id) {
  const bool isCity = id == kSchemeCityPopUp;
  const int first = menu.page * kChoices, count = int(menu.choices.size());
  std::vector<std::string> lines;
  if (count == 0) lines = {"暂时没有可选项"};
  if (count > kChoices)
    Turn(id, isCity ? "选择城市" : "选择房型", lines, {{kMore, "更多"}, {kClose, "关闭"}});
  else
    Turn(id, isCity ? "选择城市" : "选择房型", lines, {{kClose, "关闭"}});
  for (int n = first; n < std::min(first + kChoices, count); ++n)
    AddChoice(n - first, menu.choices[size_t(n)],
              (*gpSmartDeviceConfigDC)[isCity ? kCityButton : kRoomModelButton]);
  Refresh();
}

void Choose(size_t n) {
  if (!gpCurDevice || n >= menu.choices.size()) return;
  const std::string name = menu.choices[n];
  if (gMenu.dwTopID == kSchemeCityPopUp)
    gbk::Copy(gCurCity.emplace().name, name);
  else
    gbk::Copy(gCurRoomModel.emplace().name, name);
  gpSchemeData = GetSchemeInfo(*gpCurDevice, gCurCity ? gbk::Field(gCurCity->name) : std::string_view(),
                               gCurRoomModel ? gbk::Field(gCurRoomModel->name) : std::string_view());
  CloseTopMenu();
  ShowPage();
}

template <typename Record>
void OpenChoices(uint32_t id, const std::vector<Record>& records) {
  CloseTopMenu();
  menu.choices.clear();
  for (const Record& record : records) menu.choices.emplace_back(gbk::Field(record.name));
  menu.page = 0;
  ShowChoices(id);
}

// ---- A scheme

bool IsRoomScheme() { return menu.kind == SchemeKind::kRoom; }

void ShowScheme() {
  const SchemeInfo& scheme = menu.scheme;
  std::vector<std::string> lines = {CommandText("被%d个包房使用", scheme.rooms)};
  const std::string provider(gbk::Field(scheme.provider)), publisher(gbk::Field(scheme.publisher)),
      recommender(gbk::Field(scheme.recommendedBy)), notice(gbk::Field(scheme.notice)), date = DateOf(scheme);
  if (!date.empty())
    lines.push_back(IsRoomScheme() ? date + " 保存"
                                   : CommandText("%s %s 发布", publisher.c_str(), date.c_str()));
  if (!provider.empty()) lines.push_back(CommandText("由%s提供", provider.c_str()));
  if (scheme.isRecommended)
    lines.push_back(recommender.empty() ? "热门推荐方案" : CommandText("%s推荐", recommender.c_str()));
  if (IsRoomScheme() && scheme.isPublished) lines.push_back(notice.empty() ? "已认证并发布" : notice);
  const std::string name(gbk::Field(scheme.name));
  if (IsRoomScheme())
    Turn(kSchemePopUp, name, lines,
         {{kTry, "试听"}, {kApply, "应用"}, {kDelete, "删除"}, {kVenues, "使用场所"}, {kClose, "关闭"}});
  else
    Turn(kSchemePopUp, name, lines,
         {{kTry, "试听"}, {kApply, "应用"}, {kVenues, "使用场所"}, {kClose, "关闭"}});
}

void ShowSchemeAnd(const char* line) {
  ShowScheme();
  menu.lines.push_back(line);
  Refresh();
}

// Two schemes at once would leave a mixture on the box.
bool MayWrite() {
  if (menu.scheme.id < 1 || !gpCurDevice) return false;
  if (isWriting) ShowSchemeAnd("另一个方案还在写入，请稍候");
  return !isWriting;
}

void OpenScheme(const SchemeInfo& scheme, SchemeKind kind) {
  CloseTopMenu();
  menu.scheme = scheme;
  menu.kind = kind;
  ShowScheme();
}

// With its last record the effects box would keep what it is only to try.
std::optional<SchemeFile> Download(int scheme, SchemeKind kind) {
  auto file = SmartDeviceDownloadConfig(scheme, kind);
  if (file && file->size() >= size_t(kParameterFileHeader + kParameterRecord)) return file;
  return {};
}

void Try() {
  if (!MayWrite()) return;
  RunWork(
      "正在加载方案，请稍候..",
      [id = menu.scheme.id, kind = menu.kind, device = *gpCurDevice] {
        const auto file = Download(id, kind);
        if (!file) return false;
        SetSoNixMode(kMute);
        const int failure =
            SmartDeviceWriteConfig(device, std::span(*file).first(file->size() - kParameterRecord));
        SetSoNixMode(kMuteEnd);
        return failure == 0;
      },
      [](bool isTried, bool isOpen) {
        if (!isOpen) {
          if (isTried) RollBackScheme();
          return;
        }
        menu.isTried |= isTried;
        menu.isBusy = false;
        ShowSchemeAnd(isTried ? "正在试听，关闭后恢复原来的效果" : "方案加载失败");
      });
}

// ---- Applying it

struct Application {
  int scheme;
  SchemeKind kind;
  SmartDeviceInfo device;
};

void ShowPercent(int percent, int visit) {
  CallOnMessageThread([=] {
    if (visit != menu.visit || percent == menu.percent) return;
    menu.percent = percent;
    Refresh();
  });
}

bool IsOwnFile(const SchemeFile& file) {
  char* bytes = nullptr;
  int32_t size = 0;
  const bool isThere = KRFileLoadSync(&bytes, kEffectsBoxFile, &size);
  const HeapBlock<char> owner(bytes);
  return isThere && size_t(size) == file.size() &&
         std::equal(file.begin(), file.end(), reinterpret_cast<uint8_t*>(bytes));
}

bool ApplyScheme(const Application& what, int visit) {
  const auto file = Download(what.scheme, what.kind);
  if (!file) return false;
  std::ofstream("./sonix_down.conf", std::ios::binary)
      .write(reinterpret_cast<const char*>(file->data()), std::streamsize(file->size()));
  if (gbk::Field(what.device.name) != kEffectsBox) return true;
  SetSoNixMode(kMute);
  SetSoNixMode(kDefaults);
  int shown = -1;
  const int failure = SmartDeviceWriteConfig(what.device, *file, [&](int percent) {
    if (percent / 5 != shown / 5) ShowPercent(shown = percent, visit);
  });
  SetSoNixMode(kMuteEnd);
  if (failure) return false;
  if (what.kind == SchemeKind::kPublic && !IsOwnFile(*file)) {
    UploadScheme(what.scheme, gbk::Field(what.device.name), gbk::Field(what.device.model), {});
    SoNixReadConfig(nullptr, kEffectsBoxFile);
  }
  return true;
}

void UpdateRoomSchemes() {
  if (!gpCurDevice) return;
  gpLocalSchemeData = GetLocalSchemeInfo(*gpCurDevice);
  ShowPage();
}

void Apply() {
  if (!MayWrite()) return;
  const Application what = {menu.scheme.id, menu.kind, *gpCurDevice};
  Turn(kSchemeApplyPopUp, std::string(gbk::Field(menu.scheme.name)), {}, {{kClose, "关闭"}});
  menu.percent = 0;
  // Closing the pop-up must send no rollback into the middle of the write.
  const bool wasTried = std::exchange(menu.isTried, false);
  RunWork(
      "正在应用方案，请勿拔出设备..", [what, visit = menu.visit] { return ApplyScheme(what, visit); },
      [wasTried](bool isApplied, bool isOpen) {
        if (wasTried && !isApplied && !isOpen) RollBackScheme();
        if (isOpen) {
          menu.isTried = wasTried && !isApplied;
          menu.isBusy = false;
          menu.percent = -1;
          Turn(kSchemeApplyPopUp, menu.title, {isApplied ? "方案已应用" : "方案应用失败，请检查设备"},
               {{kClose, "关闭"}});
        }
        if (isApplied) UpdateRoomSchemes();
        Refresh();
      });
}

void DeleteIt() {
  DebugLog(kLog, __LINE__, "DeleteScheme %d", menu.scheme.id);
  DeleteScheme(menu.scheme.id);
  CloseTopMenu();
  UpdateRoomSchemes();
}

// ---- The venues that use it: a list that the pen scrolls

void ShowVenues() {
  const auto venues = GetKtvList(menu.scheme.id, menu.kind);
  venueList.Fill(int(venues.size()), [venues](HDC to, int row) {
    Canvas(to).Write(0, 0, gbk::Field(venues[size_t(row)].name), PageText(22));
  });
  gMenu.on.LBtnDown = [](WindowRecord& window, uint32_t tick, int x, int y) {
    if (venueList.Rows() == 0 || !venueList.PenDown(tick, x, y)) PressButtonAt(window, x, y);
  };
  gMenu.on.MouseMove = [](WindowRecord&, uint32_t tick, int, int y) { venueList.PenMove(tick, y); };
  gMenu.on.LBtnUp = [](WindowRecord& window, uint32_t, int x, int y) {
    venueList.PenUp(x, y);
    ReleaseButtonAt(window, x, y);
  };
  std::vector<std::string> lines;
  if (venues.empty()) lines = {"暂时没有场所使用"};
  Turn(kSchemeVenuesPopUp, "使用场所", lines, {{kBack, "返回"}});
}

int RunCommand(WindowRecord& window, uint32_t command) {
  if (menu.isBusy) return 1;
  if (command >= kChoice && command < kChoice + kChoices) {
    Choose(size_t(menu.page * kChoices) + command - kChoice);
    return 1;
  }
  switch (command) {
    case kTry:
      Try();
      break;
    case kApply:
      Apply();
      break;
    case kDelete:
      Turn(kSchemeDeletePopUp, std::string(gbk::Field(menu.scheme.name)), {"确定要删除这个方案吗？"},
           {{kConfirmDelete, "删除"}, {kBack, "取消"}});
      break;
    case kConfirmDelete:
      DeleteIt();
      break;
    case kVenues:
      ShowVenues();
      break;
    case kBack:
      StopDrawThread();
      venueList.Clear();
      ShowScheme();
      break;
    case kMore:
      menu.page = (menu.page + 1) * kChoices < int(menu.choices.size()) ? menu.page + 1 : 0;
      ShowChoices(window.dwTopID);
      break;
    case kClose:
      CloseTopMenu();
      break;
  }
  return 1;
}

}  // namespace

void ForgetSchemeChoices() {
  gCurCity.reset();
  gCurRoomModel.reset();
}

void OpenCityMenu() { OpenChoices(kSchemeCityPopUp, GetCityList()); }
void OpenRoomModelMenu() { OpenChoices(kSchemeRoomModelPopUp, GetRoomModelList()); }

void OpenSchemeMenu(const SchemeInfo& scheme) { OpenScheme(scheme, SchemeKind::kPublic); }
void OpenSchemeMenu(const LocalSchemeInfo& scheme) {
  SchemeInfo whole = {};
  static_cast<LocalSchemeInfo&>(whole) = scheme;
  OpenScheme(whole, SchemeKind::kRoom);
}

}  // namespace ktv
