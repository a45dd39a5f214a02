// A function that a service gives to the code below it. While it is empty it gives 0, and says so once.
#pragma once

#include <atomic>
#include <utility>

#include "device/log.h"

namespace ktv {

template <typename Signature>
class ServiceSlot;

template <typename Result, typename... Parameters>
class ServiceSlot<Result(Parameters...)> {
 public:
  explicit constexpr ServiceSlot(const char* name) : name_(name) {}

  void operator=(Result (*function)(Parameters...)) { function_ = function; }
  explicit operator bool() const { return function_ != nullptr; }

  Result operator()(Parameters... arguments) const {
    if (auto function = function_.load()) return function(std::forward<Parameters>(arguments)...);
    if (!isReported_.exchange(true))
      DebugLog("ktv/service_slot", __LINE__, "slot %s is still to come\n", name_);
    return Result();
  }

 private:
  const char* name_;
  std::atomic<Result (*)(Parameters...)> function_{nullptr};
  mutable std::atomic<bool> isReported_{false};
};

}  // namespace ktv
