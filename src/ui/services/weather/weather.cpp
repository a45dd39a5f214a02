// Icon, city and temperature, below them date and weather, on the colour that the server chooses.

#include "ui/services/weather/weather.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>

#include "device/command_line.h"
#include "device/gbk.h"
#include "device/log.h"
#include "gfx3d/display.h"
#include "ktv/net/servers.h"
#include "ui/lists/flat_page.h"
#include "ui/lists/picture_store.h"
#include "ui/window/background.h"
#include "ui/window/buttons.h"
#include "ui/window/canvas.h"
#include "ui/window/pictures.h"
#include "ui/window/pop_ups/pop_up.h"
#include "widget/window_ids.h"

namespace ktv {

namespace {

constexpr char kSource[] = "ui/weather";

// The fields must keep their order and sizes, as the answer is read as this very structure. The
// texts take 362 bytes and the advice 4 * 288, which ends at 1514; two bytes of padding then put
// colour at 1516, as the assertion demands.
struct WeatherReport {
  char temperature[10], weather[16], wind[32], icon[256], city[16], date[32];
  struct Advice {
    char name[16], title[16], detail[256];
  } advice[4];
  int32_t colour;  // 0xRRGGBB
  char decoration[256], secondWeather[16];
};
static_assert(sizeof(WeatherReport) == 1792 && offsetof(WeatherReport, colour) == 1516);

// The order is that of gpImageWeatherPic, which WeatherViewCreate copies index by index: ten
// digits, then 10 to 13 for these.
enum Sign { kDegree = 10, kMinus, kSeparator, kGround, kSigns };  // after the ten digits
constexpr int kSignsTop = 230, kCityTop = 250, kDateTop = 350, kWeatherTop = 400;
constexpr int kCitySize = 60, kLineSize = 24, kGap = 20, kDateInset = 25, kWeatherInset = 15;
constexpr PictureSize kLargestIcon = {400, 360};

std::array<MemoryDC, kSigns> signs;

// Half the font size for each byte, so a two-byte character is as wide as the font is high: a city
// of two such characters at size 60 takes 4 * 60 / 2 = 120.
int WidthOf(std::string_view text, int size) { return int(text.size()) * size / 2; }

void Log(const WeatherReport& report) {
  auto line = [](const char* label, std::string_view text) {
    // A string_view need not end in a zero, so its length goes along.
    DebugLog(kSource, __LINE__, "%s: %.*s", label, int(text.size()), text.data());
  };
  line("温度", gbk::Field(report.temperature));
  line("天气", gbk::Field(report.weather));
  line("风力", gbk::Field(report.wind));
  line("图标", gbk::Field(report.icon));
  line("城市", gbk::Field(report.city));
  line("日期", gbk::Field(report.date));
  for (const WeatherReport::Advice& advice : report.advice) {
    line("指数", gbk::Field(advice.name));
    line("标题", gbk::Field(advice.title));
    line("详细", gbk::Field(advice.detail));
  }
  line("背景", CommandText("%06x", unsigned(report.colour)));
  line("点缀", gbk::Field(report.decoration));
}

// From left to right.
std::vector<HDC> SignsOf(std::string_view temperature) {
  // "-5" gives separator, minus, 5 and degree sign. Characters other than digits and a leading
  // minus are passed over, and an empty text still gives separator and degree sign.
  std::vector<HDC> row = {signs[kSeparator].get()};
  if (temperature.starts_with('-')) row.push_back(signs[kMinus].get());
  for (char digit : temperature) {
    if (digit >= '0' && digit <= '9') row.push_back(signs[size_t(digit - '0')].get());
  }
  row.push_back(signs[kDegree].get());
  return row;
}

std::string DateLine(std::string_view date) {
  // In bytes: a weekday of three two-byte characters takes six and fits.
  constexpr size_t kLongestWord = 7;
  int year = 0, month = 0, day = 0;
  char word[sizeof WeatherReport::date + 1] = {};
  // Nine digits always fit an int, and 32 characters leave room for the closing zero in word.
  // Parts that can't be read keep their zero or stay empty, so a malformed date still yields a
  // line.
  sscanf(std::string(date).c_str(), "%9d-%9d-%9d - %32s", &year, &month, &day, word);
  return CommandText("%d年%02d月%02d日  |  %s", year, month, day,
                     std::string(gbk::Cut(word, kLongestWord)).c_str());
}

Picture PictureOf(std::string_view address, PictureSize largest) {
  const StoredPicture stored = PictureAt(address, largest, {kWeatherPage}, {.fit = Fitting::kOwnSize});
  if (stored.state == PictureState::kMissing) KRDebugFunction(kSource, __LINE__, "KRImageLoadSync == NULL");
  return stored.picture;
}

void DrawBackground(const WindowRecord& view, const WeatherReport& report) {
  constexpr uint32_t kUsualColour = 0x14553F;
  constexpr size_t kShortestAddress = 11;
  // Both 0 and -1 stand for no choice, so pure black can't be chosen by the server. The value
  // carries no opacity, which is added below: 0x14553F becomes 0xFF14553F.
  const uint32_t colour = report.colour == 0 || report.colour == -1 ? kUsualColour : uint32_t(report.colour);
  ClearArea(ghScrMemBackgroundDC, {0, 0, kPanelWidth, kPanelHeight}, colour | 0xFF000000);
  // Aligned with the panel's lower edge, whatever the picture's height.
  if (HDC ground = signs[kGround].get())
    LayAt(ghScrMemBackgroundDC, 0, kPanelHeight - HeightOf(ground), ground);
  const std::string_view decoration = gbk::Field(report.decoration);
  // Shorter texts, the empty field included, are not looked up as a picture.
  if (decoration.size() >= kShortestAddress) {
    LayAt(ghScrMemBackgroundDC, view.rcWindow.left, view.rcWindow.top,
          PictureOf(decoration, {kPanelWidth, kPanelHeight - view.rcWindow.top}).get());
  }
  // Comes once colour, ground and decoration are all in the background's surface.
  BackgroundChanged();
}

// Everything ends at the temperature, and the whole is centred.
void DrawReport(HDC to, const WeatherReport& report) {
  const std::vector<HDC> temperature = SignsOf(gbk::Field(report.temperature));
  const Picture icon = PictureOf(gbk::Field(report.icon), kLargestIcon);
  const std::string_view city = gbk::Field(report.city);
  const std::string date = DateLine(gbk::Field(report.date));
  const std::string weather =
      std::string(gbk::Field(report.weather)) + "  " + std::string(gbk::Field(report.secondWeather));
  // Each of these is the distance from the common right edge back to where an item starts. A city
  // 120 wide and an icon 200 wide give 120 + 20 + 200 = 340 for the icon. The insets make date and
  // weather stop 25 and 15 short of that edge.
  const int toCity = WidthOf(city, kCitySize), toIcon = toCity + kGap + WidthOf(icon.get());
  const int toDate = WidthOf(date, kLineSize) + kDateInset,
            toWeather = WidthOf(weather, kLineSize) + kWeatherInset;
  // The widest item decides the left part. With 340 there and signs 300 wide in total, the whole
  // is 340 + 20 + 300 = 660; the left margin is half of what remains of the panel, and the common
  // edge lies 340 further right.
  const int before = std::max({toIcon, toDate, toWeather});
  int width = before + kGap;
  for (HDC sign : temperature) width += WidthOf(sign);
  const int end = (kPanelWidth - width) / 2 + before;

  int x = end + kGap;
  for (HDC sign : temperature) {
    LayAt(to, x, kSignsTop, sign);
    x += WidthOf(sign);
  }
  LayAt(to, end - toIcon, kCityTop, icon.get());
  Canvas canvas(to);
  canvas.Write(end - toCity, kCityTop, city, {.font = LanguageFont(1), .size = kCitySize, .laidOut = true});
  const TextStyle line = {.font = LanguageFont(1), .size = kLineSize, .laidOut = true};
  canvas.Write(end - toDate, kDateTop, date, line);
  canvas.Write(end - toWeather, kWeatherTop, weather, line);
}

// Returns 1 without a report too; Draw then sees an empty list. The log needs the check, as it
// reads the first record.
int Initialize(WindowRecord& view, intptr_t, intptr_t, intptr_t) {
  view.Take(Query<WeatherReport>(Ask::kCloudSongs, CommandText("GetRoomWeatherInfo_New Ip:%s", m_szMyIP)));
  if (view.lDBTotal > 0) Log(view.Records<WeatherReport>()[0]);
  return 1;
}

int Draw(WindowRecord& view, int) {
  ShowOnly(view, {kBackCommand, kHomeCommand});
  const HDC layer = BeginFlatPage(view);
  const auto reports = view.Records<WeatherReport>();
  // Without a report there is no colour to paint, so the saved background is laid instead.
  if (reports.empty()) {
    LaySavedBackground();
    return 1;
  }
  DrawBackground(view, reports[0]);
  DrawReport(layer, reports[0]);
  return 1;
}

// Sets back the flag that WeatherViewCreate cleared and releases the surfaces made there.
void Destroy(WindowRecord&) {
  gnLabelViewFlag = 1;
  signs = {};
}

}  // namespace

void WeatherViewCreate(WindowRecord& view) {
  KRDebugFunction(kSource, __LINE__, "WeatherViewCreate\n");
  gnLabelViewFlag = 0;
  SetUpFlatPage(view, {.background = PageBackground::kOwn},
                {.Destroy = Destroy, .Initialize = Initialize, .Draw = Draw});
  for (size_t n = 0; n < signs.size(); ++n) {
    // A picture that isn't loaded leaves its sign empty, which is why DrawBackground tests the
    // ground before laying it.
    if (gpImageWeatherPic[n]) signs[n].reset(CreateCompatibleDCExFromImage(ghDC, gpImageWeatherPic[n]));
  }
}

}  // namespace ktv
