// A function that a service gives to the code below it. The start fills them all; until then, and in a
// program without that service, it does nothing and gives 0.
#pragma once

#include <atomic>
#include <utility>

namespace ktv {

template <typename Signature>
class ServiceSlot;

template <typename Result, typename... Parameters>
class ServiceSlot<Result(Parameters...)> {
 public:
  void operator=(Result (*function)(Parameters...)) { function_ = function; }
  explicit operator bool() const { return function_ != nullptr; }

  Result operator()(Parameters... arguments) const {
    if (auto function = function_.load()) return function(std::forward<Parameters>(arguments)...);
    return Result();
  }

 private:
  std::atomic<Result (*)(Parameters...)> function_{nullptr};
};

}  // namespace ktv
