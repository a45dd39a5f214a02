#include "PY_Input/syllables.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "PY_Input/shuangpin.h"
#include "PY_Input/state.h"

namespace ktv::py {

FuzzyPair MHPY_C[6] = {{"CD", 0}, {"HI", 0}, {"LM", 0}, {"PQ", 0}, {"VW", 0}, {"Za", 0}};
FuzzyPair MHPY_S[6] = {{"bc", 0}, {"TV", 0}, {"OQ", 0}, {"GH", 0}, {"AB", 0}, {"fg", 0}};

namespace {

// A row's code follows from its place: A to Z, then a and so on. Of two texts that begin alike the longer
// initial and the shorter final come first.
constexpr std::string_view syllabaryMapTable[] = {
    "zh", "z", "y", "x", "w",  "t",  "sh", "s", "r", "q",  "p", "ou", "o",  "ng",  "n",  "m",  "l", "k",
    "j",  "h", "g", "f", "er", "en", "ei", "e", "d", "ch", "c", "b",  "ao", "ang", "an", "ai", "a"};
constexpr std::string_view consonantMapTable[] = {
    "a",   "ai",   "an",  "ang", "ao",   "e",   "ei",   "en", "eng", "i",   "ia",
    "ian", "iang", "iao", "ie",  "in",   "ing", "iong", "iu", "o",   "ong", "ou",
    "u",   "ua",   "uai", "uan", "uang", "ue",  "ui",   "un", "uo",  "v",   "ve"};

constexpr char Code(size_t row) { return char(row < 26 ? 'A' + row : 'a' + row - 26); }
constexpr size_t RowOf(char code) { return size_t(code >= 'a' ? code - 'a' + 26 : code - 'A'); }

// All syllables, the longer ones first. "/x" marks a misspelling that counts while the fuzzy pair x is on.
constexpr std::string_view kSyllables =
    "zuo zun zui zuang/uan zuang/z zuan zua/z zu zou zong zi zhuo zhun zhui zhuang zhuan zhuai zhua zhu "
    "zhou zhong zhi zheng zhen zhe zhao zhang zhan zhai zha zeng zen zei ze zao zang zan zai za yun yue "
    "yuang/uan yuan yu you yong yo ying yin yi ye yao yang yan ya xun xue xuang/uan xuan xu xou/ou xiu "
    "xiong xing xin xie xiao xiang xian xia xi wu wo weng wen wei wang wan wai wa tuo tun tui tuang/uan "
    "tuan tu tou tong ting tin/in tie tiao tiang/ian tian ti teng ten/en tei te tao tang tan tai ta suo "
    "sun sui suang/s suang/uan suan sua/s su sou song si shuo shun shui shuang shuan shuai shua shu shou "
    "shi sheng shen shei she shao shang shan shai sha seng sen se sao sang san sai sa ruo run rui "
    "ruang/uan ruan ru rou rong ri reng ren re rao rang ran qun que quang/uan quan qu qiu qiong qing qin "
    "qie qiao qiang qian qia qi pu pou po ping pin pie piao piang/ian pian pi peng pen pei pao pang pan "
    "pai pa ou o nve nv nuo nue nuang/uan nuang/n nuan nu nou nong niu ning nin nie niao niang nian ni ng "
    "neng nen nei ne nao nang nan nai na n mu mou mo miu ming min mie miao miang/ian mian mi meng men mei "
    "me mao mang man mai ma m lve lv luo lun lue luang/uan luang/n luan lu lou long lo liu ling lin lie "
    "liao liang lian lia li leng lei le lao lang lan lai la kuo kun kui kuang kuan kuai kua ku kou kong "
    "keng ken kei ke kao kang kan kai ka jun jue juang/uan juan ju jiu jiong jing jin jie jiao jiang jian "
    "jia ji huo hun hui huang huan huai hua hu hou hong heng hen hei he hao hang han hai ha guo gun gui "
    "guang guan guai gua gu gou gong geng gen gei ge gao gang gan gai ga fu fou fo feng fen fei fang fan "
    "fa er eng/en en ei e duo dun dui duang/uan duan du dou dong diu ding din/in die diao diang/ian dian "
    "dia di deng den dei de dao dang dan dai da cuo cun cui cuang/uan cuang/c cuan cu cou cong ci chuo "
    "chun chui chuang chuan chuai chu chou chong chi cheng chen che chao chang chan chai cha ceng cen ce "
    "cao cang can cai ca bu bo bing bin bie biao biang/ian bian bi beng ben bei bao bang ban bai ba ao "
    "ang an ai a ";

struct SyllableRow {
  std::string_view text;
  const int32_t* bOn;
};

const int32_t* SwitchNamed(std::string_view pair) {
  static constexpr std::string_view kFinals[] = {"an", "en", "ian", "in", "ou", "uan"},
                                    kInitials[] = {"c", "f", "n", "s", "z"};
  auto final = std::find(std::begin(kFinals), std::end(kFinals), pair);
  if (final != std::end(kFinals)) return &MHPY_C[final - kFinals].bOn;
  return &MHPY_S[std::find(std::begin(kInitials), std::end(kInitials), pair) - kInitials].bOn;
}

const std::vector<SyllableRow>& PYTable() {
  static const std::vector<SyllableRow> table = [] {
    std::vector<SyllableRow> rows;
    for (std::string_view rest = kSyllables; !rest.empty(); rest.remove_prefix(rest.find(' ') + 1)) {
      std::string_view word = rest.substr(0, rest.find(' '));
      size_t slash = word.find('/');
      rows.push_back(
          {word.substr(0, slash), slash == word.npos ? nullptr : SwitchNamed(word.substr(slash + 1))});
    }
    return rows;
  }();
  return table;
}

template <size_t N>
int FindText(const std::string_view (&table)[N], std::string_view text, bool prefix) {
  for (size_t i = 0; i < N; ++i) {
    if (prefix ? text.starts_with(table[i]) : text == table[i]) return int(i);
  }
  return -1;
}

// Index of the pair that the code belongs to while its switch is on, else -1.
template <size_t N>
int FuzzyIndex(const FuzzyPair (&pairs)[N], char code, bool widen) {
  for (size_t i = 0; i < N; ++i) {
    if (pairs[i].szPair[0] == code || pairs[i].szPair[1] == code) return pairs[i].bOn || widen ? int(i) : -1;
  }
  return -1;
}

bool IsZ_C_S(char code) { return code == 'c' || code == 'H' || code == 'B'; }

// A bare z, c or s stands for zh, ch and sh as well.
bool Widens(std::string_view typed, size_t i) {
  return i % 2 == 0 && IsZ_C_S(typed[i]) && (i + 1 == typed.size() || typed[i + 1] == '0');
}

// fangan is fan and gan: a g or n at the end may belong to the next syllable.
std::string_view LongestSyllable(std::string_view input) {
  int index = FindPYFAIndex(input, true);
  if (index < 0) return {};
  std::string_view whole = Syllable(index);
  if (whole.back() != 'g' && whole.back() != 'n') return whole;
  std::string_view shorter = whole.substr(0, whole.size() - 1);
  if (FindPYFAIndex(shorter, false) < 0) return whole;
  int next = FindPYFAIndex(input.substr(shorter.size()), true);
  return next >= 0 && Syllable(next).size() > 1 && Syllable(next) != "ng" ? shorter : whole;
}

// A part of a syllable: a final or an initial that stands alone.
std::string_view PartOfSyllable(std::string_view input, ParsedPinyin& result, char fill, std::string& map) {
  if (bFullPY && input[0] != '\'') result.nParseMode = PARSE_NONE;
  if (int final = IsConsonant(input, true); final >= 0) {
    result.nParseMode = PARSE_NONE;
    map = {fill, Code(size_t(final))};
    return consonantMapTable[final];
  }
  int initial = IsSyllabary(input, true);
  if (initial < 0) return {};
  if (result.nParseMode != PARSE_NONE) result.nParseMode = PARSE_HAS_INITIAL_ONLY;
  map = {Code(size_t(initial)), fill};
  return syllabaryMapTable[initial];
}

void ParseSpelling(std::string_view input, ParsedPinyin& result, char fill) {
  bool separated = false;
  while (!input.empty()) {
    std::string map;
    std::string_view syllable = LongestSyllable(input);
    if (!syllable.empty()) {
      map = MapPY(syllable, fill);
    } else {
      syllable = PartOfSyllable(input, result, fill, map);
    }
    if (syllable.empty()) {
      separated = true;
      input.remove_prefix(1);
      continue;
    }
    result.syllables.push_back({(separated ? "'" : "") + std::string(syllable), map});
    separated = false;
    input.remove_prefix(syllable.size());
  }
}

// Two keys a syllable.
void ParseKeyPairs(std::string_view input, ParsedPinyin& result, char fill) {
  while (!input.empty()) {
    std::string_view keys = input.substr(0, 2);
    std::string spelling = SP2QP(keys);
    if (keys.size() == 2 && FindPYFAIndex(spelling, false) < 0) {
      keys = keys.substr(0, 1);
      spelling = SP2QP(keys);
    }
    std::string map = MapPY(spelling, fill);
    result.syllables.push_back({std::string(keys), map.empty() ? std::string(keys) + fill : map});
    input.remove_prefix(keys.size());
    if (input.starts_with('\'')) result.syllables.back().spelling += '\'';
    input.remove_prefix(std::min(input.find_first_not_of('\''), input.size()));
  }
}

}  // namespace

int IsSyllabary(std::string_view text, bool prefix) { return FindText(syllabaryMapTable, text, prefix); }
int IsConsonant(std::string_view text, bool prefix) { return FindText(consonantMapTable, text, prefix); }

int FindPYFAIndex(std::string_view text, bool prefix) {
  const auto& table = PYTable();
  for (size_t i = 0; i < table.size(); ++i) {
    if (table[i].bOn && !*table[i].bOn) continue;
    if (prefix ? text.starts_with(table[i].text) : text == table[i].text) return int(i);
  }
  return -1;
}

std::string_view Syllable(int index) { return PYTable()[size_t(index)].text; }

std::string MapPY(std::string_view spelling, char fill) {
  if (spelling == "eng" && MHPY_C[kEnEng].bOn) return "X0";
  if (int whole = IsSyllabary(spelling, false); whole >= 0) return {Code(size_t(whole)), fill};
  if (int whole = IsConsonant(spelling, false); whole >= 0) return {fill, Code(size_t(whole))};
  if (spelling.size() < 2) return {};
  size_t letters = spelling[1] == 'h' || spelling[1] == 'g' ? 2 : 1;
  int initial = IsSyllabary(spelling.substr(0, letters), false);
  int final = IsConsonant(spelling.substr(letters), false);
  if (initial < 0 || final < 0) return {};
  return {Code(size_t(initial)), Code(size_t(final))};
}

bool MapToPY(std::string_view map, std::string& spelling) {
  spelling.clear();
  if (map[0] != ' ') {
    if (map[0] < 'A' || RowOf(map[0]) >= std::size(syllabaryMapTable)) return false;
    spelling = syllabaryMapTable[RowOf(map[0])];
  }
  if (map[1] == ' ') return true;
  if (map[1] < 'A' || RowOf(map[1]) >= std::size(consonantMapTable)) return false;
  spelling += consonantMapTable[RowOf(map[1])];
  return true;
}

void ParsePY(std::string_view input, ParsedPinyin& result, char fill) {
  result = {};
  if (bSP) {
    ParseKeyPairs(input, result, fill);
  } else {
    ParseSpelling(input, result, fill);
    if (input.ends_with('\'')) result.syllables.push_back({"'", "00"});
  }
  if (result.nParseMode == PARSE_NONE) return;
  result.nParseMode &= PARSE_HAS_INITIAL_ONLY;
  result.nParseMode |= result.syllables.size() < 2 ? PARSE_ONE_SYLLABLE : PARSE_SYLLABLES;
}

int Cmp1Map(char a, char b, bool initials, bool widen) {
  if (a == '0' || b == '0') return a == ' ' || b == ' ' || !bFullPY || bSP ? 0 : a - b;
  int index = initials ? FuzzyIndex(MHPY_S, a, widen) : FuzzyIndex(MHPY_C, a, false);
  if (index >= 0 && index == (initials ? FuzzyIndex(MHPY_S, b, widen) : FuzzyIndex(MHPY_C, b, false)))
    return 0;
  return uint8_t(a) - uint8_t(b);
}

int Cmp2Map(std::string_view a, std::string_view b) {
  int difference = Cmp1Map(a[0], b[0], true, Widens(b, 0));
  return difference ? difference : Cmp1Map(a[1], b[1], false, false);
}

int CmpMap(std::string_view a, std::string_view b, int& matched) {
  for (matched = 0; size_t(matched) < b.size(); ++matched) {
    size_t i = size_t(matched);
    int difference = Cmp1Map(i < a.size() ? a[i] : 0, b[i], i % 2 == 0, Widens(b, i));
    if (difference || i >= a.size()) return difference ? difference : -1;
  }
  return a.size() > b.size() ? uint8_t(a[b.size()]) : 0;
}

TypedCode::TypedCode(const ParsedPinyin& typed) {
  std::string codes;
  for (const ParsedSyllable& syllable : typed.syllables) codes += syllable.map;
  for (size_t i = 0; i < codes.size(); ++i) {
    uint64_t accepted = 0;
    for (int code = ' '; code <= 'z'; ++code) {
      bool exists = code == ' ' || code == '0' || (code >= 'A' && code <= 'Z') || code >= 'a';
      if (exists && Cmp1Map(char(code), codes[i], i % 2 == 0, Widens(codes, i)) == 0) {
        accepted |= uint64_t(1) << Place(char(code));
      }
    }
    accepted_.push_back(accepted);
  }
}

}  // namespace ktv::py
