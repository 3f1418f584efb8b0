#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <vector>

/// duvi-backend in a process of its own, on free ports of the loopback and on the machine's clock.
/// The test fails unless it ends cleanly, or was killed.
class BackEndProcess {
 public:
  /// Returns once it listens. It has the game's own settings and battles, unless `options` say
  /// otherwise.
  explicit BackEndProcess(std::vector<std::string> options = {});
  BackEndProcess(const BackEndProcess&) = delete;
  BackEndProcess& operator=(const BackEndProcess&) = delete;
  ~BackEndProcess() { Stop(); }

  uint16_t Port() const { return mPort; }
  /// What the game's option --server takes.
  std::string Address() const { return "127.0.0.1:" + std::to_string(mPort); }
  bool IsResponsive() const { return mProcess != 0 && !mFrozen; }

  /// It keeps its ports, and answers nothing.
  void Freeze();
  void Kill();
  /// Once it is dead. It gets other ports.
  void StartAgain();
  /// Asks it to end, and gives all that it has logged.
  std::string Stop();

 private:
  [[noreturn]] void Execute() const;

  std::vector<std::string> mCommand;
  int mProcess = 0;
  std::FILE* mOutput = nullptr;
  uint16_t mPort = 0;
  bool mFrozen = false;
};
