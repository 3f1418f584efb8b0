#include "middleware/base/diagnostics/OutputFormat.h"

#include <algorithm>

#include "middleware/base/DateTime.h"
#include "middleware/base/String.h"
#include "middleware/base/threads/ThreadVariable.h"

namespace Dideze {
namespace {

constexpr uint32_t kMaxIndent = 25;

String DatePrefix() {
  const DateTime now = DateTime::GetSystemTime();
  return String::Formatted("Da:%4d-%02d-%02d %02d:%02d:%02d|", now.GetYear(), now.GetMonth(),
                           now.GetDay(), now.GetHour(), now.GetMinute(), now.GetSecond());
}

String ResolvedPrefix(const char* label, const OutputFormat::Resolver& resolver, bool hex = false) {
  const auto resolve = resolver.load();
  const uint32_t value = resolve ? resolve() : 0;
  if (value == 0) return String::Formatted("%s:unknown|", label);
  return String::Formatted(hex ? "%s:%x|" : "%s:%d|", label, value);
}

}  // namespace

void OutputFormat::Show(Prefix prefix, bool show) {
  if (show) {
    mPrefixes |= prefix;
  } else {
    mPrefixes &= ~prefix;
  }
}

void OutputFormat::DecreaseIndent(uint32_t spaces) {
  uint32_t indent = mIndent;
  while (!mIndent.compare_exchange_weak(indent, indent - std::min(indent, spaces))) {
  }
}

std::string OutputFormat::StartLine(const char* customPrefix) {
  std::string line;
  for (const char* text : {customPrefix, mPrefixText.load()}) {
    if (text) line.append(text).append("|");
  }
  AddPrefixes(line);
  if (!line.empty()) {
    line.pop_back();  // the last prefix's separator
    line = "(" + line + ") ";
  }
  return line.append(std::min(mIndent.load(), kMaxIndent), ' ');
}

void OutputFormat::AddPrefixes(std::string& line) {
  const uint32_t shown = mPrefixes;
  if (shown & kProcess) line += "P:0|";
  if (shown & kThread) line += String::Formatted("%x,", GetCurrentThreadID());
  if (shown & kMessageNumber) line += String::Formatted("#:%d|", mMessageNumber++);
  if (shown & kDate) line += DatePrefix();
  if (shown & kElapsedTime) {
    line += String::Formatted("Ti:%d|", static_cast<int>(Time::GetTime() - mCreationTime));
  }
  if (const auto sessionTime = s_pfSessionTimeResolver.load();
      sessionTime && shown & kSessionTime) {
    line += String::Formatted("Ti:%d|", sessionTime());
  }
  if (shown & kLocalStationHandle) line += ResolvedPrefix("S", s_pfStationHandleResolver, true);
  if (shown & kConnectionID) line += ResolvedPrefix("CID", s_pfCIDResolver);
  if (shown & kPrincipalID) line += ResolvedPrefix("PID", s_pfPIDResolver);
  if (shown & kCallContext) line += ResolvedPrefix("Co", s_pfCurrentContextResolver);
}

}  // namespace Dideze
