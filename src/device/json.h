// JSON at the edge: texts are UTF-8 outside and GBK inside, converted and escaped here.
//
//   Json reply = Json::Parse(received);
//   if (reply["code"].Int() != 200) return 0;
//   for (JsonValue song : reply["list"]) Add(song["name"].Text(), song["id"].Int());
//
//   Json request = Json::Object();
//   request.Set("name", gbkName).Set("count", 3).Set("list", std::move(list));
//   Send(request.Print());
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

struct cJSON;

namespace ktv {

// A piece of a parsed text, good while its Json lives. What is missing reads as empty, at any depth.
class JsonValue {
 public:
  JsonValue() = default;
  explicit JsonValue(cJSON* item) : item_(item) {}

  explicit operator bool() const { return item_ != nullptr; }  // is it there? (a null is)
  bool IsText() const;
  bool IsNumber() const;
  bool IsArray() const;
  bool IsObject() const;
  bool IsNull() const;  // "null", or not there

  JsonValue operator[](const char* key) const;  // letter case counts
  JsonValue operator[](int index) const;
  int Size() const;         // items of an array, members of an object
  std::string Key() const;  // name of a member when walking through an object

  // Servers write numbers as texts and the other way round: either reads as the other.
  std::string Text(std::string_view absent = {}) const;  // GBK
  int Int(int absent = 0) const;                         // also true and false
  int64_t Int64(int64_t absent = 0) const;
  double Number(double absent = 0) const;
  std::string Print() const;  // this piece as JSON in UTF-8

  class Iterator {
   public:
    explicit Iterator(cJSON* item) : item_(item) {}
    JsonValue operator*() const { return JsonValue(item_); }
    Iterator& operator++();
    bool operator!=(const Iterator& other) const { return item_ != other.item_; }

   private:
    cJSON* item_;
  };
  Iterator begin() const;
  Iterator end() const { return Iterator(nullptr); }

 protected:
  cJSON* item_ = nullptr;
};

// A whole text that was received or is being built.
class Json : public JsonValue {
 public:
  static Json Parse(std::string_view utf8);    // false when it is no JSON or not all of it is UTF-8
  static Json ParseGbk(std::string_view gbk);  // the few peers that send GBK
  static Json Object();
  static Json Array();

  Json() = default;
  Json(Json&& other) noexcept : JsonValue(other.item_) { other.item_ = nullptr; }
  Json& operator=(Json&& other) noexcept;
  ~Json();

  // Members of an object. Texts are GBK; bytes that are no character are left out.
  Json& Set(const char* key, std::string_view text) { return Attach(key, NewText(text)); }
  Json& Set(const char* key, const char* text) { return Attach(key, NewText(text ? text : "")); }
  Json& Set(const char* key, Json value) { return Attach(key, value.Release()); }
  template <typename T, typename = std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>>
  Json& Set(const char* key, T value) {
    return Attach(key, NewValue(value));
  }

  // Items of an array.
  Json& Add(std::string_view text) { return Attach(nullptr, NewText(text)); }
  Json& Add(const char* text) { return Attach(nullptr, NewText(text ? text : "")); }
  Json& Add(Json value) { return Attach(nullptr, value.Release()); }
  template <typename T, typename = std::enable_if_t<std::is_arithmetic_v<T> || std::is_enum_v<T>>>
  Json& Add(T value) {
    return Attach(nullptr, NewValue(value));
  }

  std::string PrintGbk() const;
  std::string PrintLinesGbk() const;  // with line breaks and tabs, as phones and client boxes get it

 private:
  explicit Json(cJSON* item) : JsonValue(item) {}
  cJSON* Release();
  Json& Attach(const char* key, cJSON* value);  // takes the value over
  static cJSON* NewText(std::string_view gbk);
  static cJSON* NewInteger(int64_t value);
  static cJSON* NewDouble(double value);
  static cJSON* NewBool(bool value);
  template <typename T>
  static cJSON* NewValue(T value) {
    if constexpr (std::is_same_v<T, bool>)
      return NewBool(value);
    else if constexpr (std::is_floating_point_v<T>)
      return NewDouble(value);
    else
      return NewInteger(static_cast<int64_t>(value));
  }
};

}  // namespace ktv
