#pragma once

namespace platform {

/// While it lives, SIGINT, SIGTERM and SIGHUP ask the program to end instead of killing it. The
/// same signal a second time kills it, so that a hung program can still be stopped: except SIGHUP,
/// which comes several times when a terminal is closed. The application owns it.
class QuitSignals {
 public:
  QuitSignals();
  QuitSignals(const QuitSignals&) = delete;
  QuitSignals& operator=(const QuitSignals&) = delete;
  ~QuitSignals();

  bool Received() const;
};

}  // namespace platform
