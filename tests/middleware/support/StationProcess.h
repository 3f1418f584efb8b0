#pragma once

#include <cstring>
#include <functional>
#include <type_traits>
#include <vector>

namespace Dideze {

/// A copy of the test's process, which runs functions on request and otherwise stands still. An
/// expectation that fails there, an unexpected warning or a leak fails the test when the process
/// ends.
class StationProcess {
 public:
  /// `finish` is the last thing that the process runs.
  explicit StationProcess(void (*finish)());
  StationProcess(const StationProcess&) = delete;
  StationProcess& operator=(const StationProcess&) = delete;
  ~StationProcess();

  /// The function and its result travel as bytes, so it captures plain values only.
  template <class Function>
  auto Run(Function function) {
    using Result = std::invoke_result_t<Function>;
    if constexpr (std::is_void_v<Result>) {
      Run([function] { return function(), true; });
    } else {
      static_assert(std::is_trivially_copy_constructible_v<Function> &&
                    std::is_trivially_copyable_v<Result>);
      const Thunk thunk = [](const void* closure, void* result) {
        const Result value = (*static_cast<const Function*>(closure))();
        std::memcpy(result, &value, sizeof value);
      };
      Result result{};
      Call({thunk, sizeof function, sizeof result}, &function, &result);
      return result;
    }
  }

  /// Inside the process: lets the warnings that contain the text pass.
  static void Allow(const char* text);

  bool IsAlive() const { return mProcess != 0; }
  void Kill();

 private:
  using Thunk = void (*)(const void* closure, void* result);
  struct Request {
    Thunk thunk = nullptr;  ///< Null ends the process.
    size_t closureSize = 0;
    size_t resultSize = 0;
  };

  void Call(Request request, const void* closure, void* result);
  void Serve(void (*finish)());

  int mProcess = 0;
  int mChannel = -1;
};

}  // namespace Dideze
