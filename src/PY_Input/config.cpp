#include "PY_Input/config.h"

#include <cstdio>
#include <span>
#include <sstream>
#include <variant>

#include "PY_Input/files.h"
#include "PY_Input/shuangpin.h"
#include "PY_Input/state.h"
#include "PY_Input/syllables.h"
#include "device/gbk.h"

namespace ktv::py {

namespace {

struct Unused {};  // describes windows that this engine doesn't have
struct Colours {   // likewise, but a value with too few numbers is a fault
  int numbers;
  const char* fault;
};
constexpr Colours kColour = {3, "error: configure file: color\n"},
                  kThreeColours = {9, "error: invalid configure format\n"};
using Target = std::variant<Unused, Colours, int32_t*, std::string*, HotKeyPair*, void (*)(std::string_view)>;

// An item is found by the beginning of its name, the first of its group's list that fits: the order matters.
struct ConfigItem {
  std::string_view name;
  Target target = Unused();
};

int32_t iMaxCandWordOfFile;  // the keyboards alone decide about the size of a page

void ReadTrigger(std::string_view text);
void ReadCharacterKeys(std::string_view text) {
  for (size_t i = 0; i < sizeof cPYYCDZ && i < text.size(); ++i) cPYYCDZ[i] = text[i];
}
void BlurAnAng(std::string_view text) { MHPY_C[kAnAng].bOn = MHPY_S[kWholeAnAng].bOn = Number(text); }

const ConfigItem program_config[] = {{"显示字体(中)"},   {"显示字体(英)"}, {"显示字体大小"},
                                     {"主窗口字体大小"}, {"字体区域"},     {"使用粗体"}};

const ConfigItem output_config[] = {
    {"数字后跟半角符号", &bEngPuncAfterNumber},
    {"Enter键行为", &enterToDo},
    {"分号键行为", &semicolonToDo},
    {"大写字母输入英文", &bEngAfterCap},
    {"转换英文中的标点", &bConvertPunc},
    {"联想方式禁止翻页", &bDisablePagingInLegend},
};

const ConfigItem interface_config[] = {
    {"候选词个数", &iMaxCandWordOfFile},
    {"主窗口使用3D界面"},
    {"输入条使用3D界面"},
    {"主窗口隐藏模式"},
    {"显示虚拟键盘"},
    {"输入条居中"},
    {"首次显示输入条"},
    {"输入条固定宽度"},
    {"输入条偏移量x"},
    {"输入条偏移量y"},
    {"序号后加点", &bPointAfterNumber},
    {"显示打字速度"},
    {"显示版本"},
    {"光标色", kColour},
    {"主窗口背景色", kColour},
    {"主窗口线条色", kColour},
    {"主窗口输入法名称色", kThreeColours},
    {"输入窗背景色", kColour},
    {"输入窗提示色", kColour},
    {"输入窗用户输入色", kColour},
    {"输入窗序号色", kColour},
    {"输入窗第一个候选字色", kColour},
    {"输入窗用户词组色", kColour},
    {"输入窗提示编码色", kColour},
    {"输入窗其它文本色", kColour},
    {"输入窗线条色", kColour},
    {"输入窗箭头色", kColour},
    {"虚拟键盘窗背景色", kColour},
    {"虚拟键盘窗字母色", kColour},
    {"虚拟键盘窗符号色", kColour},
};

const ConfigItem hotkey_config[] = {
    {"打开/关闭输入法", ReadTrigger},
    {"中英文快速切换键"},
    {"双击中英文切换", &bDoubleSwitchKey},
    {"击键时间间隔"},
    {"光标跟随", &hkTrack},
    {"隐藏主窗口", &hkHideMainWindow},
    {"切换虚拟键盘", &hkVK},
    {"GBK支持", &hkGBK},
    {"GBK繁体切换键", &hkGBT},
    {"联想", &hkLegend},
    {"反查拼音", &hkGetPY},
    {"全半角", &hkCorner},
    {"中文标点", &hkPunc},
    {"上一页", &hkPrevPage},
    {"下一页", &hkNextPage},
    {"第二三候选词选择键"},
};

const ConfigItem input_method_config[] = {
    {"使用拼音", &bUsePinyin},
    {"拼音名称", &strNameOfPinyin},
    {"使用双拼", &bUseSP},
    {"双拼名称", &strNameOfShuangpin},
    {"默认双拼方案", &strDefaultSP},
    {"使用区位", &bUseQW},
    {"区位名称", &strNameOfQuwei},
    {"使用码表", &bUseTable},
    {"提示词库中的词组", &bPhraseTips},
    {"其他输入法"},
};

const ConfigItem pinyin_config[] = {
    {"使用全拼", &bFullPY},
    {"拼音自动组词", &bPYCreateAuto},
    {"保存自动组词", &bPYSaveAutoAsPhrase},
    {"增加拼音常用字", &hkPYAddFreq},
    {"删除拼音常用字", &hkPYDelFreq},
    {"删除拼音用户词组", &hkPYDelUserPhr},
    {"拼音以词定字键", ReadCharacterKeys},
    {"拼音单字重码调整方式", &baseOrder},
    {"拼音词组重码调整方式"},
    {"拼音常用词重码调整方式", &freqOrder},
    {"模糊an和ang", BlurAnAng},
    {"模糊en和eng", &MHPY_C[kEnEng].bOn},
    {"模糊ian和iang", &MHPY_C[kIanIang].bOn},
    {"模糊in和ing", &MHPY_C[kInIng].bOn},
    {"模糊ou和u", &MHPY_C[kOuU].bOn},
    {"模糊uan和uang", &MHPY_C[kUanUang].bOn},
    {"模糊c和ch", &MHPY_S[kCCh].bOn},
    {"模糊f和h", &MHPY_S[kFH].bOn},
    {"模糊l和n", &MHPY_S[kLN].bOn},
    {"模糊s和sh", &MHPY_S[kSSh].bOn},
    {"模糊z和zh", &MHPY_S[kZZh].bOn},
};

struct Group {
  std::string_view name;
  std::span<const ConfigItem> items;
};
const Group configure_groups[] = {
    {"程序", program_config}, {"输出", output_config},         {"界面", interface_config},
    {"热键", hotkey_config},  {"输入法", input_method_config}, {"拼音", pinyin_config},
};

const ConfigItem profiles[] = {
    {"全角", &bCorner},         {"中文标点", &bChnPunc},
    {"GBK", &bUseGBK},          {"光标跟随", &bTrackCursor},
    {"联想", &bUseLegend},      {"当前输入法", &iIMIndex},
    {"禁止键盘切换", &bLocked}, {"简洁模式", &bCompactMainWindow},
    {"GBK繁体", &bUseGBKT},
};

bool readsTrigger;  // only the start reads the key that switches the engine on and off

// One or two key names with a blank between them.
void SetHotKey(std::string_view text, HotKeyPair& keys) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  size_t blank = text.find(' ');
  int first = ParseKey(text.substr(0, blank));
  int slot = 0;
  if (first != -1) keys.codes[slot++] = first;
  int second = 0;
  if (blank != std::string_view::npos) {
    std::string_view rest = text.substr(blank + 1);
    second = std::max(ParseKey(rest.substr(0, rest.find(' '))), 0);
  }
  keys.codes[slot] = second;
}

void ReadTrigger(std::string_view text) {
  if (readsTrigger) SetHotKey(text, hkTrigger);
}

int LeadingNumbers(std::string_view text) {
  std::istringstream words{std::string(text)};
  int count = 0;
  for (int number; words >> number;) ++count;
  return count;
}

// Its fault; null: none.
const char* ReadItem(const ConfigItem& item, std::string_view text) {
  if (auto number = std::get_if<int32_t*>(&item.target)) **number = Number(text);
  if (auto name = std::get_if<std::string*>(&item.target)) **name = gbk::Cut(text, 40);
  if (auto keys = std::get_if<HotKeyPair*>(&item.target)) SetHotKey(text, **keys);
  if (auto read = std::get_if<void (*)(std::string_view)>(&item.target)) (*read)(text);
  auto colours = std::get_if<Colours>(&item.target);
  return colours && LeadingNumbers(text) < colours->numbers ? colours->fault : nullptr;
}

template <typename T>
const T* FindByBeginning(std::span<const T> list, std::string_view beginning) {
  for (const T& entry : list) {
    if (entry.name.starts_with(beginning)) return &entry;
  }
  return nullptr;
}

const char* ReadLine(std::string_view line, const Group*& group) {
  if (line[0] == '[') {
    group = nullptr;  // the items below a faulty group are not taken for those of the group before
    size_t end = gbk::Find(line, ']');
    if (end == std::string_view::npos) return "error: configure file: configure group name\n";
    group = FindByBeginning(std::span<const Group>(configure_groups), line.substr(1, end - 1));
    return group ? nullptr : "error: invalid configure group name\n";
  }
  size_t equals = line.find('=');
  if (equals == std::string_view::npos) return "error: configure file: configure entry name\n";
  if (!group) return "error: configure file: no group name at beginning\n";
  const ConfigItem* item = FindByBeginning(group->items, line.substr(0, equals));
  return item ? ReadItem(*item, line.substr(equals + 1)) : nullptr;
}

}  // namespace

void LoadConfig(bool atStart) {
  readsTrigger = atStart;
  std::string content;
  if (!ReadEngineFile("config", content)) perror("fopen");
  const Group* group = nullptr;
  for (std::string_view rest = content; !rest.empty();) {
    size_t end = rest.find('\n');
    std::string_view line = rest.substr(0, end);
    rest.remove_prefix(end == std::string_view::npos ? rest.size() : end + 1);
    constexpr size_t kLongestLine = 4094;
    const char* fault = nullptr;
    if (end == std::string_view::npos || line.size() > kLongestLine) {
      fault = "error: configure file: line length\n";
    } else {
      line.remove_prefix(std::min(line.find_first_not_of(" \t\r\f\v"), line.size()));
      if (!line.empty() && line[0] != '#') fault = ReadLine(line, group);
    }
    if (fault) fputs(fault, stderr);
  }
  iMaxCandWord = 5;
}

void SaveProfile() {
  FILE* file = fopen((respath + "profile").c_str(), "w");
  if (!file) return perror("fopen");
  for (const ConfigItem& item : profiles) {
    fprintf(file, "%.*s=%d\n", int(item.name.size()), item.name.data(), *std::get<int32_t*>(item.target));
  }
  fclose(file);
}

}  // namespace ktv::py
