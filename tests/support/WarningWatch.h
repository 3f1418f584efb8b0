#pragma once

#include <mutex>
#include <string_view>
#include <vector>

#include "engine/system/Debug.h"

/// Collects warnings while it lives, and fails the running test for each one left unclaimed.
class WarningWatch {
 public:
  WarningWatch();
  ~WarningWatch();

  /// Claims the warnings so far.
  std::vector<String> Take();
  /// Claims the warnings so far that contain `text`, and returns how many there were.
  int Take(std::string_view text);

 private:
  std::mutex mMutex;
  std::vector<String> mWarnings;
  WarningHandler mOuterHandler;
};
