#pragma once

// The debug channel. All of it is safe on any thread and at any time, and takes MakeString formats.

#include <functional>
#include <string_view>

#include "engine/system/MakeString.h"

void LogText(std::string_view format, std::initializer_list<FormatArg> args);
[[gnu::cold]] void WarnText(std::string_view format, std::initializer_list<FormatArg> args);
[[gnu::cold, noreturn]] void FatalText(std::string_view format,
                                       std::initializer_list<FormatArg> args);

/// Prints text that a developer asked for. No line end is added.
template <class... Args>
void Log(std::string_view format, const Args&... args) {
  LogText(format, {FormatArg(args)...});
}

/// Reports one line about something wrong that the program can live with. Players never see
/// warnings; tests fail on any that they did not expect.
template <class... Args>
void Warn(std::string_view format, const Args&... args) {
  WarnText(format, {FormatArg(args)...});
}

/// Prints what is wrong and ends the program with a non-zero status.
template <class... Args>
[[noreturn]] void Fatal(std::string_view format, const Args&... args) {
  FatalText(format, {FormatArg(args)...});
}

/// Sends warnings to `handler`, one call at a time, instead of printing them; an empty handler
/// prints them again. Returns the handler that it replaces.
using WarningHandler = std::function<void(std::string_view)>;
WarningHandler SetWarningHandler(WarningHandler handler);
