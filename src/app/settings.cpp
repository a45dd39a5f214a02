/*
 * Reads the box's settings into the globals that the rest of the program uses. Most keys stand in
 * tables that pair a key with a function, and Apply runs through them in order; volumes and a few
 * others have readers of their own, because their values depend on each other or need limits.
 * ReadFirstSettings must run before ReadVolumeSettings, which uses gnUserSetNotChangeVol. The
 * small templates differ in what a missing key does, so the choice of one is part of a setting's
 * meaning.
 */
#include "app/settings.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>

#include "device/box.h"
#include "device/gbk.h"
#include "device/krstring.h"
#include "device/log.h"
#include "device/settings.h"
#include "device/tv_places.h"
#include "ktv/cloud/business_settings.h"
#include "ktv/cloud/partner_link.h"
#include "ktv/devices/RoomSerial.h"
#include "ktv/engine/engine.h"
#include "ktv/play_state.h"
#include "ktv/score_state.h"
#include "platform/board.h"
#include "ui/services/drinks/drinks.h"
#include "ui/services/vip/vip.h"

namespace ktv {

namespace {

constexpr char kSource[] = "app/settings";

// A key of the file and what its value does. The value is empty when no line holds the key; without a file
// nothing is called and every global keeps its initial value.
struct Setting {
  const char* key;
  void (*apply)(const std::string& value);
};

// Gives 0 for an empty value and for one that does not begin with a number.
int Number(const std::string& value) { return atoi(value.c_str()); }

template <SharedInt& target>
void Int(const std::string& value) {
  // A missing key sets 0 here and does not keep the initial value; IntIfGiven is for settings that
  // must keep it.
  target = Number(value);
}
template <SharedInt& target>
void IntIfGiven(const std::string& value) {
  if (!value.empty()) target = Number(value);
}
template <SharedInt& target>
void IsOne(const std::string& value) {
  // Can only switch on: any other value leaves the target as it was.
  if (Number(value) == 1) target = 1;
}
template <auto& target>
void Text(const std::string& value) {
  // A missing key empties the target.
  gbk::Copy(target, value);
}
template <auto& target>
void Address(const std::string& value) {
  // The shortest dotted address has seven characters, four digits and three dots. Anything shorter
  // keeps the initial value.
  if (value.size() > 6) gbk::Copy(target, value);
}

// ---- The TV's lines and the places on its plane

struct Place {
  int32_t& target;
  int32_t on720, on480;  // 0 on480: stays as it is
};
const Place kPlaces[] = {
    {OSDPOS, 1130, 0},
    {OSDPOSY, 30, 0},
    {VOLOSDPOS, 1090, 0},
    {VOLOSDPOSY, 30, 0},
    {VOLOSDPOSDIG, 1197, 0},
    {VOLOSDPOSDIGY, 45, 0},
    {VOLOSDPOSDIG1, 1222, 0},
    {VOLOSDPOSDIG1Y, 45, 0},
    {FILLRECT2LEFT, 1018, 0},
    {FILLRECT2TOP, 30, 0},
    {FILLRECT2RIGHT, 250, 0},
    {FILLRECT2BOTTOM, 90, 0},
    {GRADELEFT, 500, 0},
    {GRADETOP, 275, 0},
    {KROSDWIDTH, 1280, 0},
    {KROSDHEIGHT, 720, 0},
    {WORD_WIDTH, 907, 0},
    {WORD_HEIGHT, 56, 0},
    {BACK_WIDTH, 991, 0},
    {BACK_HEIGHT, 72, 0},
    {TVOSDWXCODEPAOPAOSTARTX, 828, 500},
    {TVOSDWXCODEPAOPAOSTARTY, 300, 120},
    {TVWXCODEWIDTH, 684, 553},
    {TVWXCODEHEIGHT, 336, 298},
    {TVWXCODEFROGSTARTX, 199, 133},
    {TVWXCODEFROGSTARTY, 0, 0},
    {TVWXCODEPAOPAOWIDTH, 199, 133},
    {TVWXCODEPAOPAOHEIGHT, 180, 121},
    {TVWXCODEPAOPAOSTARTX, 0, 0},
    {TVWXCODEPAOPAOSTARTY, 0, 0},
    {TVWXCODEHEADSTARTX, 54, 36},
    {TVWXCODEHEADSTARTY, 13, 10},
    {TVWXCODEHEADWIDTH, 82, 55},
    {TVWXCODEHEADHEIGHT, 82, 55},
    {TVWXCODELOGOSTARTX, 46, 30},
    {TVWXCODELOGOSTARTY, 73, 40},
    {TVWXCODEFONTSTARTX, 34, 23},
    {TVWXCODEFONTSTARTY, 111, 71},
    {TVWXCODEFONTSIZE, 17, 12},
    {TVWXCODELINENUM, 7, 7},
    {TVWXCODELVSTARTX, 73, 48},
    {TVWXCODELVSTARTY, 152, 99},
};

void SetTvMode(const std::string& value) {
  struct Mode {
    const char* begin;
    int lines, output;
  };
  // "1080I" has to stand before "1080": only the beginning is compared, so the shorter name would
  // match both.
  static constexpr Mode kModes[] = {{"720", 720, 1}, {"1080I", 1080, 3}, {"1080", 1080, 2}};
  for (const Mode& mode : kModes) {
    if (value.compare(0, strlen(mode.begin), mode.begin) != 0) continue;
    gHDMI = mode.lines;
    gHDMIOutPutMode = mode.output;
    break;
  }
  // A value that matches no mode leaves gHDMI alone, and the places then follow from what it held
  // before.
  bool tall = gHDMI == 720 || gHDMI == 1 || gHDMI == 1080;
  gnResolution = tall ? 720 : 480;
  for (const Place& place : kPlaces) {
    if (tall) {
      place.target = place.on720;
    } else if (&place.target == &TVWXCODEFROGSTARTY || place.on480 != 0) {
      // For TVWXCODEFROGSTARTY the 0 is a real position; elsewhere a 0 in this column means no
      // change.
      place.target = place.on480;
    }
  }
}

// ---- Values with names

template <size_t N>
int IndexOf(const std::string& value, const char* const (&names)[N]) {
  // Compares the contents, since `value` is a std::string, and only a full match counts.
  auto found = std::find(std::begin(names), std::end(names), value);
  return found == std::end(names) ? -1 : int(found - std::begin(names));
}

void SetThemeColour(const std::string& value) {
  // The position in this list is the colour's index, so the order must stay.
  static constexpr const char* kColours[] = {"绿色",   "橘黄色", "蓝色",   "洋红色", "紫色",
                                             "蓝绿色", "红色",   "粉红色", "黄绿色"};
  if (int n = IndexOf(value, kColours); n >= 0) gnDefineColorIndex = n;
}

void SetController(const std::string& value) {
  static constexpr const char* kControllers[] = {"欢聚阁", "钧澜灯控", "智能设备"};
  int n = IndexOf(value, kControllers);
  // An unknown name leaves all three flags alone. A known one sets the first two afresh, so the
  // third name clears both.
  if (n < 0) return;
  gnRevelnst = n == 0;
  gnLightController = n == 1;
  if (n == 2) gnSmartDevice = 1;
}

// ---- The tables, in the order of reading

constexpr Setting kFirstSettings[] = {
    {"IsTamSelVersion", Int<gnVerIsTamsel>},
    {"PublicSetting", Int<gnPublicSetting>},
    {"LockPicShowTime",
     [](const std::string& value) { gnLockPicShowTime = Number(value) < 1 ? 10 : Number(value); }},
    {"AdjustBrightness", Int<gAdjustBrightness>},
    {"debugenable", Int<gDebugEnable>},
    {"CardNumFilter", Int<gCardNumFilter>},
    {"CreditCardLaidOff", [](const std::string& value) { SetUseBarGirlCancelWork(Number(value)); }},
    {"DNSIP", Text<gDNSIP>},
    {"KtvnextAccompanyModel", Int<gKtvnextAccompanyModel>},
    {"UserSetNotChangeVol",
     [](const std::string& value) { gnUserSetNotChangeVol = value.empty() ? -1 : Number(value); }},
    {"KtvYinXiaoKeepShowingFlag", Int<gnKtvYinXiaoKeepShowingFlag>},
    {"AdIntervalSongs", Int<gnADIntervalSongs>},
    {"NextMediaStillPlayAD", Int<gnNextMediaStillPlayAD>},
    {"WavMp3FilePath", Text<gzWavMp3FilePath>},
    {"ViZaDestIp", Text<gszViZaDestIp>},
    {"HdmiModel", SetTvMode},
    {"OpenScore",
     [](const std::string& value) {
       gOpenScore = Number(value);
       // Only switched on here; a score setting of 0 does not clear it.
       if (gOpenScore != 0) gIsScoreThread = 1;
     }},
};

constexpr Setting kDeviceSettings[] = {
    {"notcheckpanel", Int<gNotCheckPanel>},
    {"ShowUserSongIp", Address<gShowUserSongIp>},
    {"DamSongSrvIp", Address<gDamSongSrvIp>},
    {"HwMoviePlayer", Int<gnHwMoviePlayer>},
    {"disabledisco", Int<gnDisableDisco>},
    {"DjAutoLight",
     [](const std::string& value) {
       gnAutoLight = Number(value);
       // Only 1 selects the automatic light; 2, for example, is kept in gnAutoLight but selects
       // nothing.
       isAutoLightSelected = Number(value) == 1;
     }},
    {"DisableHouseCode", Int<gnDisableHouseCode>},
    {"micusenum", IntIfGiven<gnMicUseNum>},
    {"InitMic", IntIfGiven<gnInitMic>},
    {"MaxMic", IntIfGiven<gnMaxMic>},
    {"SetThemeColor", SetThemeColour},
    {"ControllerType", SetController},
    {"JovimarNo2", IntIfGiven<gnJovimarNo2Speed>},
    {"TVLoopPicTime", IntIfGiven<gnOsdShowLoopPicTime>},
    {"DamStopWaitTime",
     [](const std::string& value) {
       // A missing key keeps the initial value, while a given value below 1 becomes 100.
       if (!value.empty()) gnDamStopWaitTime = Number(value) < 1 ? 100 : Number(value);
     }},
    {"ScreenScale", IntIfGiven<gScreenScaleOffset>},
};

constexpr Setting kCardSettings[] = {
    {"usecard",
     [](const std::string& value) { gnUseCard = value == "Key_Port"      ? 1
                                                : value == "Seaial_Port" ? 2
                                                                         : 0; }},
    {"cardtype", [](const std::string& value) { gnCardType = value == "ci_tiao"; }},
    {"StaffCardPassword",
     [](const std::string& value) {
       if (!value.empty()) gszStaffCardPassword = value;
     }},
    {"LoginCardPassword",
     [](const std::string& value) {
       if (!value.empty()) gszLoginCardPassword = value;
     }},
    {"DanRuAudio", IsOne<bDanRuAudio>},
    {"veluno", Int<gnVLN>},
    {"SoundChannel", [](const std::string& value) { gnAudioChannel = Number(value) == 1; }},
    {"ShowCancelCall", IsOne<gnShowCancelCall>},
    {"TovelServer", [](const std::string& value) { SetTovelServer(value); }},
    {"TovelControlServer", [](const std::string& value) { SetTovelControlServer(value); }},
    {"SetSTBTone", IsOne<gnSetSTBTone>},
};

template <size_t N>
void Apply(const Setting (&settings)[N]) {
  for (const Setting& setting : settings) {
    // ReadSetting returns nothing when there is no file, and an empty value when only the key is
    // missing. In the second case `apply` still runs.
    if (auto value = ReadSetting(kNetworkSettings, setting.key)) setting.apply(*value);
  }
}

// No file, no key and no number all give 0, so callers take 0 as "not set".
int NetworkNumber(const char* key) { return Number(ReadSetting(kNetworkSettings, key).value_or("")); }

}  // namespace

void ReadFirstSettings() { Apply(kFirstSettings); }
void ReadDeviceSettings() { Apply(kDeviceSettings); }

void ReadVolumeSettings() {
  // The steps below go from weak to strong: maxvol sets gInitVol, initvol replaces it, and a fixed
  // volume, or else the guests' setting above 0, replaces both. With maxvol 80 and initvol 40 the
  // limit is 78 and the start is 40; staticvol 50 would make the start 50.
  int fixed = std::min(NetworkNumber("staticvol"), 90);
  KRSetStaticVol(fixed);

  if (auto value = ReadSetting(kNetworkSettings, "maxvol")) {
    int most = std::min(Number(*value), 99);
    if (most > 0) gInitVol = most;
    // Rounded down to a multiple of 3: 80 becomes 78, 99 stays. Without a usable maxvol the
    // initial gInitVol is the limit.
    KRSetMaxVol((most > 0 ? most : gInitVol.load()) / 3 * 3);
  } else {
    KRSetMaxVol(0);
  }
  if (int first = NetworkNumber("initvol"); first > 0) gInitVol = std::min(first, 99);

  if (fixed > 0) {
    gInitVol = fixed;
  } else if (gnUserSetNotChangeVol > 0) {
    gInitVol = gnUserSetNotChangeVol.load();
  }
}

void ReadCardSettings() {
  Apply(kCardSettings);
  gnUseSerialPanel = 1;
  gnIsAutoTune = 0;
  // Needs the SoundChannel setting, so it comes after the table.
  KM_AudioSetPassThrough(gnAudioChannel);
}

void ReadLoadingSettings() {
  // Zeroed and one byte longer than the 7 that are asked for, so atoi finds an end.
  char value[8] = {};
  if (KRGetConfigInfo("NotUseSoftCallWaiter", value, nullptr, 7) && atoi(value) >= 1)
    gnNotUseSoftCallWaiter = 1;
  int seconds = KRGetConfigInfo("danrutime", value, nullptr, 7) ? atoi(value) : 2;
  // Outside 1 to 20 the time falls back to 2, so 0 and 30 both give 2.
  gnDanRuTime = seconds < 1 || seconds > 20 ? 2 : seconds;
  KRGetConfigInfo("RMSvr", gszRMSvrIP, nullptr, sizeof gszRMSvrIP - 1);
}

void ReadRecordVolumes() {
  if (int volume = std::min(NetworkNumber("recordplayvol"), 90); volume != 0) {
    gnPhoneSongVolome = volume;
    // 50 is neutral: 40 lowers the volume by 15, 70 raises it by 10. This adds to the present
    // value, so a second run would shift it again.
    gRecordPlayVol += volume <= 50 ? -(3 * (50 - volume)) / 2 : (volume - 50) / 2;
  }
  // Both limits are copied after the correction above, so they hold the corrected volumes.
  gnPhoneSongVolomeMax = gnPhoneSongVolome.load();
  gRecordPlayVolMax = gRecordPlayVol.load();
  if (int volume = NetworkNumber("mixvoicevol")) gMixVoiceVol = volume;
  if (int volume = NetworkNumber("recordvol")) gRecordVol = volume / 2;
  std::string score = ReadSetting(kNetworkSettings, "scorevol").value_or("");
  // A score volume of 0 is a real choice, unlike in the other keys here. The text "0" is therefore
  // compared, which tells it from a missing value.
  if (Number(score) != 0 || score == "0") gScoreVol = Number(score);
  if (int volume = NetworkNumber("voicevol")) gVoiceVol = volume / 2;
}

void ReadDragSetting() {
  char value[8] = {};
  // Values below 2 keep the initial range.
  if (KRGetConfigInfo("RecgRange", value, nullptr, 7) && atoi(value) >= 2) gnRecgRange = atoi(value);
}

char* StrRemove(char* text, char byte) {
  *std::remove(text, text + strlen(text), byte) = 0;
  // The text is shortened in place and the same pointer comes back. It must be a terminated,
  // writable string and not null.
  return text;
}

int GetOwnIP() { return KRGetConfigInfo("IP", m_szMyIP, nullptr, sizeof m_szMyIP - 1); }

void GetRecordSvrIP(char* out) {
  auto value = ReadSetting(kNetworkSettings, "RecordSvr");
  if (!value) KRDebugFunction(kSource, __LINE__, "Not set record server");
  // `out` must have room for 18 bytes. Without a setting it becomes an empty string.
  gbk::Copy(out, 18, value.value_or(""));
}

}  // namespace ktv
