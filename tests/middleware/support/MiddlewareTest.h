#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "middleware/base/Buffer.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Core.h"

namespace Dideze {

using Bytes = std::vector<uint8_t>;

inline Bytes BytesOf(const Buffer& buffer) {
  return {buffer.GetContent().begin(), buffer.GetContent().end()};
}
inline Ref<Buffer> BufferOf(const Bytes& bytes) { return MakeRef<Buffer>(bytes); }

/// Takes the event log's lines while it lives, and fails the test for every warning or error that
/// the test has neither taken nor allowed.
class LogCapture {
 public:
  LogCapture();
  ~LogCapture();

  /// The lines written since the last call, such as "(Warning) Text".
  std::vector<std::string> Take();
  /// Drops the lines that contain the text, past and future. The empty text matches all.
  void Allow(std::string text);

 private:
  class Device;

  Device* mDevice;
  std::unique_ptr<LogDevice> mPrevious;
};

/// A core without threads, on a stepped clock, with repeatable random numbers. Time passes only in
/// the functions below and in blocking waits, and nothing sleeps. The test fails if the core still
/// has a user at the end.
class MiddlewareTest : public testing::Test {
 protected:
  /// The game's pace: a dispatch, then this many milliseconds.
  static constexpr uint32_t kTickMs = 5;

  MiddlewareTest();
  ~MiddlewareTest() override;

  /// Runs what is due, without moving the clock.
  static void Dispatch();
  /// Moves the clock, without running anything.
  static void StepClock(uint32_t milliseconds);
  /// Moves the clock tick by tick, dispatching before the first and after each.
  static void RunFor(uint32_t milliseconds);
  /// The same until `done` holds; false when the time runs out first.
  [[nodiscard]] static bool RunUntil(const std::function<bool()>& done, uint32_t limitMs = 60'000);

  /// For tests of start-up and teardown.
  void ReleaseCore() { mCore.reset(); }
  void AcquireCore() { mCore.emplace(); }

  LogCapture mLog;

 private:
  std::optional<Core::Use> mCore;
};

}  // namespace Dideze
