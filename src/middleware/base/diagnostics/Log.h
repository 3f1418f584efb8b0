#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <cstdio>
#include <memory>

#include "middleware/base/String.h"
#include "middleware/base/diagnostics/OutputFormat.h"
#include "middleware/base/diagnostics/PerfCounter.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

struct LogEntry {
  String line;
};

/// Where the lines of a Log go. Owned by the log, which hands it one line at a time.
class LogDevice {
 public:
  virtual ~LogDevice() = default;
  virtual void Output(const LogEntry& entry) = 0;
};

class LogDeviceConsole : public LogDevice {
 public:
  explicit LogDeviceConsole(std::FILE* stream = nullptr) : mStream(stream ? stream : stdout) {}
  void Output(const LogEntry& entry) override;

 private:
  std::FILE* mStream;
};

/// Formats lines and hands them to a device, by default the console. Safe on any thread.
class Log {
 public:
  /// Longer lines are cut.
  static constexpr size_t kMaxLineLength = 4094;

  [[gnu::format(printf, 2, 3)]] void Output(const char* format, ...);
  void OutputString(const String& message) { Write(nullptr, message); }

  OutputFormat* GetOutputFormat() { return &mFormat; }
  /// Returns the previous device. Without a device the log is silent.
  std::unique_ptr<LogDevice> SetDevice(std::unique_ptr<LogDevice> device);

 protected:
  void Write(const char* customPrefix, const String& message);

 private:
  CriticalSection mDeviceLock;
  std::unique_ptr<LogDevice> mDevice = std::make_unique<LogDeviceConsole>();
  OutputFormat mFormat;
};

/// The process-wide log of events, written through _QLOG.
class EventLog : public Log {
 public:
  enum LogLevel : int { Debug = 1, Info, Warning, Error, Fatal, Always };

  static EventLog* GetInstance();
  /// Null for Always, whose lines carry no level.
  static const char* LogLevelToString(LogLevel level);

  /// The lowest level that is written.
  LogLevel GetLogLevel() const { return mThreshold; }
  void SetLogLevel(LogLevel threshold) { mThreshold = threshold; }
  void EchoToTrace(bool echo) { mEchoToTrace = echo; }

  [[gnu::format(printf, 3, 0)]] void OutputImpl(LogLevel level, const char* format, va_list args);

 private:
  void Count(LogLevel level);

  std::atomic<LogLevel> mThreshold = Info;
  std::atomic<bool> mEchoToTrace = false;
  PerfCounter mWarningCounter{"Warning Event"};
  PerfCounter mErrorCounter{"Error Event"};
  PerfCounter mFatalCounter{"Fatal Event"};
};

/// Writes an event. Nothing is formatted for a level below the log's threshold.
[[gnu::format(printf, 2, 3)]] void _QLOG(EventLog::LogLevel level, const char* format, ...);

/// The process-wide log of traces. Each tracing site tests its own flag before it writes.
class TraceLog : public Log {
 public:
  static constexpr uint32_t kAlways = 0x1;
  static constexpr uint32_t kOperations = 0x10;
  static constexpr uint32_t kFaults = 0x20;
  static constexpr uint32_t kReplication = 0x200;
  static constexpr uint32_t kTraffic = 0x4000000;  ///< Every packet sent and delivered.

  /// Indents the trace for a scope.
  class ScopedIndent {
   public:
    [[nodiscard]] explicit ScopedIndent(uint32_t spaces = 2);
    ScopedIndent(const ScopedIndent&) = delete;
    ScopedIndent& operator=(const ScopedIndent&) = delete;
    ~ScopedIndent();

   private:
    uint32_t mSpaces;
  };

  static TraceLog* GetInstance();

  bool IsEnabled(uint32_t flags) const { return (mFlags & flags) != 0; }
  void SetFlags(uint32_t flags) { mFlags = flags; }

 private:
  std::atomic<uint32_t> mFlags = kAlways;
};

}  // namespace Dideze
