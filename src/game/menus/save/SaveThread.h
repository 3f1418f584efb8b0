#pragma once

#include <optional>

#include "platform/machine/Thread.h"

/// For as long as it lives, a second thread has the graphics context and draws the front end, if
/// that has the save screen on top. The main thread must meanwhile touch no engine object.
class SaveThread {
 public:
  SaveThread();
  ~SaveThread();

 private:
  std::optional<platform::Thread> mThread;  ///< None where there is nothing to draw.
};
