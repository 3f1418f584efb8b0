#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

#include "middleware/base/Time.h"

namespace Dideze {

/// What a Log puts before each message: a group of prefixes, then the indentation. Owned by its
/// log; safe on any thread.
class OutputFormat {
 public:
  /// Installed by the layer that knows the value. A resolver answers 0 for "unknown".
  using Resolver = std::atomic<uint32_t (*)()>;
  static inline Resolver s_pfStationHandleResolver = nullptr;
  static inline Resolver s_pfCurrentContextResolver = nullptr;
  static inline Resolver s_pfSessionTimeResolver = nullptr;
  static inline Resolver s_pfCIDResolver = nullptr;
  static inline Resolver s_pfPIDResolver = nullptr;

  enum Prefix : uint32_t {
    kProcess = 1 << 0,
    kThread = 1 << 1,
    kMessageNumber = 1 << 2,
    kDate = 1 << 3,
    kElapsedTime = 1 << 4,
    kSessionTime = 1 << 5,
    kLocalStationHandle = 1 << 6,
    kConnectionID = 1 << 7,
    kPrincipalID = 1 << 8,
    kCallContext = 1 << 9,
  };

  void Show(Prefix prefix, bool show);
  void ShowLocalStationHandle(bool show) { Show(kLocalStationHandle, show); }
  /// A text that outlives the format, or null.
  void SetPrefixText(const char* text) { mPrefixText = text; }

  void IncreaseIndent(uint32_t spaces) { mIndent += spaces; }
  /// Stops at 0.
  void DecreaseIndent(uint32_t spaces);

  /// Everything that goes before the message. The log's own prefix, if any, comes first.
  std::string StartLine(const char* customPrefix);

 private:
  void AddPrefixes(std::string& line);

  std::atomic<uint32_t> mPrefixes = 0;
  std::atomic<const char*> mPrefixText = nullptr;
  std::atomic<uint32_t> mIndent = 0;
  std::atomic<uint32_t> mMessageNumber = 1;
  const Time mCreationTime = Time::GetTime();
};

}  // namespace Dideze
