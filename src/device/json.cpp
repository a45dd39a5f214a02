/*
 * Reads and builds JSON over cJSON trees. Parsing makes a Json that owns its tree; JsonValue
 * pieces point into that tree without owning it, so they must not outlive it or be used after
 * their part is replaced. Names and texts lie in the tree as UTF-8 and are converted for callers
 * that use GBK. Building goes through one step that takes over each new node, and printing walks
 * the finished tree.
 */
#include "device/json.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <utility>

#include "device/gbk.h"

namespace ktv {

static std::string Take(char* printed) {
  std::string text = printed ? printed : "";
  cJSON_free(printed);
  return text;
}

// Casting a double beyond the range is undefined, so the ends are caught first; the upper literal
// rounds to 2^63, hence >=. NaN fails both tests and gives 0.
static int64_t Whole(double number) {
  if (number >= 9223372036854775807.0) return INT64_MAX;
  if (number <= -9223372036854775808.0) return INT64_MIN;
  return number == number ? static_cast<int64_t>(number) : 0;
}

bool JsonValue::IsText() const { return cJSON_IsString(item_); }
// Whole numbers that are built here are kept as their digits.
bool JsonValue::IsNumber() const { return cJSON_IsNumber(item_) || cJSON_IsRaw(item_); }
bool JsonValue::IsArray() const { return cJSON_IsArray(item_); }
bool JsonValue::IsObject() const { return cJSON_IsObject(item_); }
bool JsonValue::IsNull() const { return !item_ || cJSON_IsNull(item_); }

JsonValue JsonValue::operator[](const char* key) const {
  if (!IsObject()) return {};
  return JsonValue(cJSON_GetObjectItemCaseSensitive(item_, gbk::ToUtf8LeavingOut(key).c_str()));
}

JsonValue JsonValue::operator[](int index) const {
  return IsArray() ? JsonValue(cJSON_GetArrayItem(item_, index)) : JsonValue();
}

int JsonValue::Size() const { return IsArray() || IsObject() ? cJSON_GetArraySize(item_) : 0; }

std::string JsonValue::Key() const {
  return item_ && item_->string ? gbk::FromUtf8(item_->string).value_or("") : "";
}

std::string JsonValue::Text(std::string_view absent) const {
  if (IsText()) return gbk::FromUtf8(item_->valuestring).value_or("");
  if (IsNumber()) return Print();
  return std::string(absent);
}

// Limits instead of wrapping: 3000000000 reads as 2147483647.
int JsonValue::Int(int absent) const {
  return static_cast<int>(std::clamp<int64_t>(Int64(absent), INT_MIN, INT_MAX));
}

// Parsed numbers come from the double; texts and numbers built here are read from their
// characters, so "12ab" gives 12 and "ab" gives absent.
int64_t JsonValue::Int64(int64_t absent) const {
  if (cJSON_IsNumber(item_)) return Whole(item_->valuedouble);
  if (cJSON_IsBool(item_)) return cJSON_IsTrue(item_);
  if (!IsText() && !IsNumber()) return absent;
  char* end;
  int64_t number = std::strtoll(item_->valuestring, &end, 10);
  return end == item_->valuestring ? absent : number;
}

double JsonValue::Number(double absent) const {
  if (cJSON_IsNumber(item_)) return item_->valuedouble;
  if (!IsText() && !IsNumber()) return absent;
  char* end;
  double number = std::strtod(item_->valuestring, &end);
  return end == item_->valuestring ? absent : number;
}

std::string JsonValue::Print() const { return item_ ? Take(cJSON_PrintUnformatted(item_)) : ""; }

// A missing or plain value starts at null, which equals end(), so looping over it does nothing.
JsonValue::Iterator JsonValue::begin() const {
  return Iterator(IsArray() || IsObject() ? item_->child : nullptr);
}

JsonValue::Iterator& JsonValue::Iterator::operator++() {
  item_ = item_->next;
  return *this;
}

// --- whole texts ------------------------------------------------------------------------------------------

Json Json::Parse(std::string_view utf8) {
  // The text ends at its first zero byte; without one, find gives npos and the whole view stays.
  utf8 = utf8.substr(0, utf8.find('\0'));
  if (!gbk::FromUtf8(utf8)) return {};
  return Json(cJSON_ParseWithLength(utf8.data(), utf8.size()));
}

Json Json::ParseGbk(std::string_view gbk) {
  std::optional<std::string> utf8 = gbk::ToUtf8(gbk);
  return utf8 ? Parse(*utf8) : Json();
}

Json Json::Object() { return Json(cJSON_CreateObject()); }
Json Json::Array() { return Json(cJSON_CreateArray()); }

Json& Json::operator=(Json&& other) noexcept {
  // The old tree goes to other and is freed with it.
  std::swap(item_, other.item_);
  return *this;
}

Json::~Json() { cJSON_Delete(item_); }

cJSON* Json::Release() { return std::exchange(item_, nullptr); }

// Owns value on every path: it ends up in the tree or is deleted. An existing member is replaced,
// so setting "a" to 1 and then to 2 leaves one "a". A null value becomes a JSON null.
Json& Json::Attach(const char* key, cJSON* value) {
  if (!value) value = cJSON_CreateNull();
  bool attached = false;
  if (!key) {
    attached = IsArray() && cJSON_AddItemToArray(item_, value);
  } else if (IsObject()) {
    std::string name = gbk::ToUtf8LeavingOut(key);
    attached = cJSON_GetObjectItemCaseSensitive(item_, name.c_str()) &&
               cJSON_ReplaceItemInObjectCaseSensitive(item_, name.c_str(), value);
    if (!attached) attached = cJSON_AddItemToObject(item_, name.c_str(), value);
  }
  if (!attached) cJSON_Delete(value);
  return *this;
}

cJSON* Json::NewText(std::string_view gbk) { return cJSON_CreateString(gbk::ToUtf8LeavingOut(gbk).c_str()); }

// As digits: the library would print and read each number twice, and round long ones.
cJSON* Json::NewInteger(int64_t value) { return cJSON_CreateRaw(std::to_string(value).c_str()); }

cJSON* Json::NewDouble(double value) { return cJSON_CreateNumber(value); }
cJSON* Json::NewBool(bool value) { return cJSON_CreateBool(value); }

std::string Json::PrintGbk() const { return gbk::FromUtf8(Print()).value_or(""); }

std::string Json::PrintLinesGbk() const {
  return item_ ? gbk::FromUtf8(Take(cJSON_Print(item_))).value_or("") : "";
}

}  // namespace ktv
