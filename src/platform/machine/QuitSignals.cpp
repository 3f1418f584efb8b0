#include "platform/machine/QuitSignals.h"

#include <signal.h>

#include <atomic>

namespace platform {
namespace {

constinit std::atomic<bool> sReceived = false;

void HandleQuitSignals(void (*handler)(int)) {
  struct sigaction action {};
  action.sa_handler = handler;
  action.sa_flags = static_cast<int>(SA_RESTART | SA_RESETHAND);
  for (int signal : {SIGINT, SIGTERM}) sigaction(signal, &action, nullptr);
}

}  // namespace

QuitSignals::QuitSignals() {
  sReceived = false;
  HandleQuitSignals([](int) { sReceived = true; });
}

QuitSignals::~QuitSignals() { HandleQuitSignals(SIG_DFL); }

bool QuitSignals::Received() const { return sReceived; }

}  // namespace platform
