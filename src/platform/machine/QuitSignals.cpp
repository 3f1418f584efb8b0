#include "platform/machine/QuitSignals.h"

#include <signal.h>

#include <atomic>
#include <csignal>

namespace platform {
namespace {

constinit std::atomic<bool> sReceived = false;

void HandleQuitSignals(void (*handler)(int)) {
  struct sigaction action {};
  action.sa_handler = handler;
  action.sa_flags = SA_RESTART;
  sigaction(SIGHUP, &action, nullptr);
  action.sa_flags = static_cast<int>(SA_RESTART | SA_RESETHAND);
  for (int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
}

/// What the program writes to a terminal that has gone must not kill it.
void IgnoreBrokenPipes(bool ignore) { std::signal(SIGPIPE, ignore ? SIG_IGN : SIG_DFL); }

}  // namespace

QuitSignals::QuitSignals() {
  sReceived = false;
  HandleQuitSignals([](int) { sReceived = true; });
  IgnoreBrokenPipes(true);
}

QuitSignals::~QuitSignals() {
  HandleQuitSignals(SIG_DFL);
  IgnoreBrokenPipes(false);
}

bool QuitSignals::Received() const { return sReceived; }

}  // namespace platform
