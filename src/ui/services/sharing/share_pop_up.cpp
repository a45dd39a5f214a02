// A recording's title, where it was sung, its calories and score, and the code that takes it to a phone.
// While a talent show is on: the show's code, and the recording's on a second tab.

#include <algorithm>
#include <optional>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "ktv/cloud/talent_show.h"
#include "ktv/net/http_services.h"
#include "ktv/net/servers.h"
#include "osd/shared_pictures.h"
#include "ui/bars/room_recordings.h"
#include "ui/lists/qr_box.h"
#include "ui/services/sharing/sharing.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/errand.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "ui/window/pop_ups/pop_up_frame.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/share_pop_up";
constexpr PopUpFrame kUsualFrame = {.place = {261, 45, 1019, 603}, .shadows = {77, 81, 81, 77}};
constexpr PopUpFrame kShowFrame = {
    .place = {305, 95, 1019, 569}, .shadows = {34, 34, 34, 34}, .backdrop = Backdrop::kPlain};
// Left, top, width and height, counted from the pop-up's corner, which Draw adds. The width is
// also the side length requested for the code, so the picture comes in the size it is shown in.
constexpr KMRect kUsualCode = {319, 225, 120, 120}, kShowCode = {278, 205, 150, 150};
constexpr uint32_t kToShowTab = 0xf280001, kToRecordingTab = 0xf280002, kClose = 0x60100000;

enum Tab { kRecordingTab = 1, kShowTab = 2 };

struct RecordMetaInfo {
  std::string roomname, ktvname, score, calorie, time;
};

Tab gnMusicShareType = kRecordingTab;
// Empty until the facts have arrived, and again if the request fails; Draw then leaves them out.
std::optional<RecordMetaInfo> meta;
QrCode code;
Errand metaErrand, codeErrand;

// A flag of 0 means that a show is on. It is asked afresh at each call and not kept with the
// pop-up.
bool IsTalentShow() { return GetMusicRecordFlag() == 0; }
KMRect CodePlace() { return IsTalentShow() ? kShowCode : kUsualCode; }

// ---- What the servers tell

std::optional<RecordMetaInfo> AskMeta(const std::string& recording) {
  Json request = Json::Object();
  request.Set("recordname", recording).Set("roomip", m_szMyIP);
  const Json reply = TellTransferServer("/stb/getrecordmeta", request).Parse();
  if (!reply) KRDebugFunction(kSource, __LINE__, "ERROR: cJSON_Parse json == NULL\n");
  const JsonValue data = reply["data"];
  // A reply that could not be parsed is only logged above and is turned away here, together with
  // any code other than 1 and a reply without data.
  if (reply["code"].Int() != 1 || !data) return {};
  // Copies each text, cut to its number of bytes, because the parsed reply ends with this function
  // while the facts live on in `meta`.
  auto text = [&](const char* key, size_t bytes) { return std::string(gbk::Cut(data[key].Text(), bytes)); };
  return RecordMetaInfo{text("roomname", 31), text("ktvname", 63), text("score", 31), text("calorie", 7),
                        text("time", 31)};
}

QrCode AskRecordingCode(const std::string& recording, int side) {
  const auto file =
      Query<char>(Ask::kCloudSongs, CommandText("GetRecordQrPicture Name:%s RoomIp:%s Width:%d Height:%d",
                                                recording.c_str(), m_szMyIP, side, side));
  return QrCode::FromBytes(file.records());
}

QrCode AskShowCode(int side) {
  PicturePtr image;
  // 0 is success here, and even then the image must be there.
  if (GetXuanxiuCode(side, side, image) != 0 || !image) return {};
  return {true, OwnPicture(CreateCompatibleDCExFromImage(ghDC, image.get()))};
}

void FetchCode(WindowRecord& menu) {
  // Taken away at once, so that after a change of tab the other tab's code isn't left on the
  // screen while the new one is fetched.
  code = {};
  // Name, size and tab are copied when the errand starts, so its work does not depend on globals
  // that a tap may change meanwhile.
  codeErrand.Start(
      "share code",
      [recording = std::string(gMyKsongMusicShareName), side = CodePlace().w,
       isOfShow = IsTalentShow() && gnMusicShareType == kShowTab] {
        return isOfShow ? AskShowCode(side) : AskRecordingCode(recording, side);
      },
      [&menu](QrCode fetched) {
        if (!fetched.picture) KRDebugFunction(kSource, __LINE__, "ERROR: Get QRCode");
        // Stored and drawn even when it has no picture; the failure is only logged.
        code = std::move(fetched);
        RefreshPopUp(menu);
      });
}

int Initialize(WindowRecord& menu, intptr_t, intptr_t, intptr_t) {
  // During a show the code does not wait for the facts, which are then merely stored. Otherwise it
  // is requested only once the facts have come, so a recording without facts gets no code either.
  if (IsTalentShow()) FetchCode(menu);
  metaErrand.Start(
      "share facts", [recording = std::string(gMyKsongMusicShareName)] { return AskMeta(recording); },
      [&menu](std::optional<RecordMetaInfo> fetched) {
        meta = std::move(fetched);
        if (IsTalentShow() || !meta) return;
        FetchCode(menu);
        RefreshPopUp(menu);
      });
  return 1;
}

// ---- Drawing

std::string_view Title() {
  constexpr size_t kPrefix = 12, kEnding = 4;
  const std::string_view name = gMyKsongMusicShareName;
  // Drops the first 12 and the last 4 bytes of the name: of 30 bytes, the 14 from the thirteenth
  // on remain. A name of 16 bytes or fewer has nothing between them and gives an empty title.
  return name.size() > kPrefix + kEnding ? name.substr(kPrefix, name.size() - kPrefix - kEnding) : "";
}

int SizeOfFigures(const RecordMetaInfo& facts) {
  constexpr int kRoom = 185, kLargest = 40;
  // Both figures share the size that the longer one allows: 4 characters would give 185 / 4 = 46,
  // held to 40, and 6 give 30. The 1 prevents a division by zero when both are empty.
  const size_t longest = std::max({facts.score.size(), facts.calorie.size(), size_t(1)});
  return std::min(kLargest, kRoom / int(longest));
}

void WriteLine(Canvas& canvas, int middle, int y, std::string_view text, const TextStyle& style) {
  constexpr int kWidest = 600;
  canvas.WriteCentred(middle, y, canvas.Fit(text, style, kWidest), style);
}

void DrawFacts(Canvas& canvas, KRPoint corner, const RecordMetaInfo& facts) {
  constexpr size_t kLongestVenue = 24;
  constexpr int kTitleRoom = 480;  // beside the closing button
  const auto [x, y] = corner;
  const TextStyle title = {gMyKsongMusicNameFontID, 24};
  canvas.WriteCentred(x + 377, y + 110, canvas.Shortened(Title(), title, kTitleRoom), title);
  WriteLine(canvas, x + 377, y + 150,
            facts.time + " " + Shorten(facts.ktvname, kLongestVenue) + " " + facts.roomname,
            {0, 16, 0xFFBFBFBD});
  const TextStyle figures = {0, SizeOfFigures(facts), 0xFF846752};
  WriteLine(canvas, x + 219, y + 286, facts.calorie, figures);
  WriteLine(canvas, x + 542, y + 286, facts.score, figures);
}

void DrawInvitation(Canvas& canvas, KRPoint corner) {
  const auto show = TalentShow();
  // The show's data may be absent even on its own tab; the lines for the recording then take its
  // place.
  const bool isOfShow = show && gnMusicShareType == kShowTab;
  WriteLine(canvas, corner.x + 357, corner.y + 96, isOfShow ? show->data1 : "微信扫码", {0, 30});
  WriteLine(canvas, corner.x + 357, corner.y + 130, isOfShow ? show->data2 : "分享歌曲", {0, 30});
}

void DrawIcon(HDC to) {
  constexpr int kMusicIcon = 28;
  if (!gpPngPic[kMusicIcon]) return;
  // The temporary picture lives until the end of this statement, which is long enough for LayAt to
  // copy from it.
  LayAt(to, 338, 458, MemoryDC(CreateCompatibleDCExFromImage(ghDC, gpPngPic[kMusicIcon])).get());
}

int Draw(WindowRecord& menu, int mode) {
  // The shown tab's own button is disabled, which marks it as the current one.
  const uint32_t shownTab = gnMusicShareType == kShowTab ? kToShowTab : kToRecordingTab;
  for (Hotspot& button : menu.Hotspots()) SetLive(button, button.dwID == shownTab ? kDisabled : kNormal);
  // The button states are already updated here, and that is all this mode needs.
  if (mode == kButtonsOnly) return 1;
  const HDC to = BeginPopUp(menu);
  const KRPoint corner = {menu.rcWindow.left, menu.rcWindow.top};
  Canvas canvas(to);
  if (IsTalentShow()) {
    DrawInvitation(canvas, corner);
  } else {
    if (meta) DrawFacts(canvas, corner, *meta);
    DrawIcon(to);
  }
  const KMRect place = CodePlace();
  DrawQrBox(to, code, {{corner.x + place.x, corner.y + place.y, place.w, place.h}, QrCorners::kSquare});
  return 1;
}

// ---- Commands

int RunCommand(WindowRecord& menu, uint32_t command) {
  if (command == kClose) ClosePopUp(menu);
  if (command != kToShowTab && command != kToRecordingTab) return 1;
  gnMusicShareType = command == kToShowTab ? kShowTab : kRecordingTab;
  // Only during a show does the code depend on the tab; FetchCode reads the type set on the line
  // above.
  if (IsTalentShow()) FetchCode(menu);
  RefreshPopUp(menu);
  return 1;
}

void Destroy(WindowRecord&) {
  // Both errands go first: their last steps hold a reference to this window and would fill `meta`
  // and `code` again.
  metaErrand.Drop();
  codeErrand.Drop();
  meta.reset();
  code = {};
}

}  // namespace

void MusicShareTopMenuCreate(WindowRecord& menu) {
  // Set before the pop-up is set up, because Initialize may fetch the code at once, and which code
  // that is depends on the tab.
  gnMusicShareType = IsTalentShow() ? kShowTab : kRecordingTab;
  SetUpPopUp(menu, IsTalentShow() ? kShowFrame : kUsualFrame,
             {.Destroy = Destroy, .Initialize = Initialize, .HandleLBtnUp = RunCommand, .Draw = Draw});
}

}  // namespace ktv
