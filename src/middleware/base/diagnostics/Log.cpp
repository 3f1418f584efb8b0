#include "middleware/base/diagnostics/Log.h"

#include <algorithm>
#include <utility>

namespace Dideze {

void LogDeviceConsole::Output(const LogEntry& entry) {
  std::fprintf(mStream, "%s\n", entry.line.CStr());
  std::fflush(mStream);
}

void Log::Output(const char* format, ...) {
  va_list args;
  va_start(args, format);
  OutputString(String::FormattedList(format, args));
  va_end(args);
}

std::unique_ptr<LogDevice> Log::SetDevice(std::unique_ptr<LogDevice> device) {
  ScopedCS lock(mDeviceLock);
  return std::exchange(mDevice, std::move(device));
}

void Log::Write(const char* customPrefix, const String& message) {
  std::string line = mFormat.StartLine(customPrefix) + message.Str();
  line.resize(std::min(line.size(), kMaxLineLength));
  ScopedCS lock(mDeviceLock);
  if (mDevice) mDevice->Output({std::move(line)});
}

// The logs are never destroyed, so that the destructors of statics may still write to them.
EventLog* EventLog::GetInstance() {
  static EventLog* const sInstance = new EventLog;
  return sInstance;
}

TraceLog* TraceLog::GetInstance() {
  static TraceLog* const sInstance = new TraceLog;
  return sInstance;
}

const char* EventLog::LogLevelToString(LogLevel level) {
  constexpr const char* kNames[] = {"Debug", "Info", "Warning", "Error", "Fatal", nullptr};
  return level >= Debug && level <= Always ? kNames[level - Debug] : "Unknown";
}

void EventLog::OutputImpl(LogLevel level, const char* format, va_list args) {
  Count(level);
  if (level < mThreshold) return;
  const String message = String::FormattedList(format, args);
  Write(LogLevelToString(level), message);
  if (mEchoToTrace) TraceLog::GetInstance()->OutputString(message);
}

void EventLog::Count(LogLevel level) {
  if (level == Warning) mWarningCounter.Inc();
  if (level == Error) mErrorCounter.Inc();
  if (level == Fatal) mFatalCounter.Inc();
}

void _QLOG(EventLog::LogLevel level, const char* format, ...) {
  va_list args;
  va_start(args, format);
  EventLog::GetInstance()->OutputImpl(level, format, args);
  va_end(args);
}

TraceLog::ScopedIndent::ScopedIndent(uint32_t spaces) : mSpaces(spaces) {
  GetInstance()->GetOutputFormat()->IncreaseIndent(mSpaces);
}

TraceLog::ScopedIndent::~ScopedIndent() {
  GetInstance()->GetOutputFormat()->DecreaseIndent(mSpaces);
}

}  // namespace Dideze
