#include "middleware/support/MiddlewareTest.h"

#include <algorithm>

#include "middleware/base/Platform.h"
#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "platform/machine/Clock.h"

namespace Dideze {

class LogCapture::Device : public LogDevice {
 public:
  void Output(const LogEntry& entry) override {
    ScopedCS lock(mLock);
    if (!IsAllowed(entry.line.Str())) mLines.push_back(entry.line.Str());
  }

  std::vector<std::string> Take() {
    ScopedCS lock(mLock);
    return std::exchange(mLines, {});
  }

  void Allow(std::string text) {
    ScopedCS lock(mLock);
    mAllowed.push_back(std::move(text));
    std::erase_if(mLines, [this](const std::string& line) { return IsAllowed(line); });
  }

 private:
  bool IsAllowed(const std::string& line) const {
    return std::ranges::any_of(
        mAllowed, [&line](const std::string& text) { return line.find(text) != line.npos; });
  }

  CriticalSection mLock;
  std::vector<std::string> mLines;
  std::vector<std::string> mAllowed;
};

LogCapture::LogCapture() {
  auto device = std::make_unique<Device>();
  mDevice = device.get();
  mPrevious = EventLog::GetInstance()->SetDevice(std::move(device));
}

LogCapture::~LogCapture() {
  for (const std::string& line : Take()) {
    if (line.starts_with("(Warning") || line.starts_with("(Error") || line.starts_with("(Fatal")) {
      ADD_FAILURE() << "Unexpected in the event log: " << line;
    }
  }
  EventLog::GetInstance()->SetDevice(std::move(mPrevious));
}

std::vector<std::string> LogCapture::Take() { return mDevice->Take(); }

void LogCapture::Allow(std::string text) { mDevice->Allow(std::move(text)); }

MiddlewareTest::MiddlewareTest() {
  platform::Clock::SetStepped(true);
  Platform::SetRandomNumberSeed(1);
  SystemError::ClearLast();
  Core::s_bUsesThreads = false;
  AcquireCore();
}

MiddlewareTest::~MiddlewareTest() {
  ReleaseCore();
  EXPECT_EQ(Core::GetInstance(), nullptr) << "The core still has a user";
  platform::Clock::SetStepped(false);
}

void MiddlewareTest::Dispatch() {
  constexpr uint32_t kBudgetMs = 4;
  Scheduler::SingleThreadDispatch(kBudgetMs);
}

void MiddlewareTest::StepClock(uint32_t milliseconds) {
  platform::Clock::Step(milliseconds * platform::Clock::kNanosPerMilli);
}

void MiddlewareTest::RunFor(uint32_t milliseconds) {
  std::ignore = RunUntil([] { return false; }, milliseconds);
}

bool MiddlewareTest::RunUntil(const std::function<bool()>& done, uint32_t limitMs) {
  for (Dispatch(); !done(); Dispatch()) {
    if (limitMs == 0) return false;
    const uint32_t tick = std::min(limitMs, kTickMs);
    StepClock(tick);
    limitMs -= tick;
  }
  return true;
}

}  // namespace Dideze
