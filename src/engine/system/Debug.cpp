#include "engine/system/Debug.h"

#include <cstdio>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "engine/system/TextStream.h"

namespace {

struct WarningChannel {
  /// Recursive, since a handler may itself warn.
  std::recursive_mutex mutex;
  WarningHandler handler;
};

/// Never destroyed, so that a static's destructor may still warn.
WarningChannel& Warnings() {
  static auto* const sChannel = new WarningChannel;
  return *sChannel;
}

thread_local TextStream* sLogStream = nullptr;

void WriteTo(std::FILE* file, std::string_view text) {
  std::fwrite(text.data(), 1, text.size(), file);
  std::fflush(file);
}

}  // namespace

TextStream* RedirectLog(TextStream* stream) { return std::exchange(sLogStream, stream); }

void LogText(std::string_view format, std::initializer_list<FormatArg> args) {
  const String text = FormatArgs(format, args);
  if (sLogStream) {
    sLogStream->Print(text);
  } else {
    WriteTo(stdout, text);
  }
}

void WarnText(std::string_view format, std::initializer_list<FormatArg> args) {
  const String text = FormatArgs(format, args);
  WarningChannel& channel = Warnings();
  const std::lock_guard lock(channel.mutex);
  if (channel.handler) {
    channel.handler(text);
  } else {
    WriteTo(stderr, "Warning: " + text + '\n');
  }
}

void FatalText(std::string_view format, std::initializer_list<FormatArg> args) {
  WriteTo(stderr, "Fatal: " + FormatArgs(format, args) + '\n');
  // Other threads still run, so statics must not be destroyed under them.
  std::_Exit(EXIT_FAILURE);
}

WarningHandler SetWarningHandler(WarningHandler handler) {
  WarningChannel& channel = Warnings();
  const std::lock_guard lock(channel.mutex);
  return std::exchange(channel.handler, std::move(handler));
}
