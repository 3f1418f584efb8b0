#include "middleware/support/StationProcess.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

LogCapture* sLog = nullptr;

bool Write(int channel, const void* data, size_t size) {
  return send(channel, data, size, MSG_NOSIGNAL) == static_cast<ssize_t>(size);
}

bool Read(int channel, void* data, size_t size) {
  return recv(channel, data, size, MSG_WAITALL) == static_cast<ssize_t>(size);
}

}  // namespace

StationProcess::StationProcess(void (*finish)()) {
  int ends[2];
  EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
  std::fflush(nullptr);
  mProcess = fork();
  if (mProcess < 0) std::abort();
  const bool isChild = mProcess == 0;
  mChannel = ends[isChild];
  close(ends[!isChild]);
  if (!isChild) return;

  prctl(PR_SET_PDEATHSIG, SIGKILL);
  const bool failedBefore = testing::Test::HasFailure();
  Serve(finish);
  std::exit(testing::Test::HasFailure() && !failedBefore ? EXIT_FAILURE : EXIT_SUCCESS);
}

StationProcess::~StationProcess() {
  if (IsAlive()) {
    const Request end;
    Write(mChannel, &end, sizeof end);
    int status = -1;
    waitpid(mProcess, &status, 0);
    EXPECT_EQ(status, 0) << "A station's process failed";
  }
  close(mChannel);
}

void StationProcess::Allow(const char* text) { sLog->Allow(text); }

void StationProcess::Kill() {
  kill(mProcess, SIGKILL);
  waitpid(std::exchange(mProcess, 0), nullptr, 0);
}

void StationProcess::Call(Request request, const void* closure, void* result) {
  if (!Write(mChannel, &request, sizeof request) ||
      !Write(mChannel, closure, request.closureSize) ||
      !Read(mChannel, result, request.resultSize)) {
#ifdef DUVI_FUZZING
    // A fuzzer ends its process when its time is up, and the test with it.
    if (int status = 0; waitpid(mProcess, &status, 0) > 0 && status == 0) std::_Exit(0);
#endif
    std::fputs("A station's process has died\n", stderr);
    std::abort();
  }
}

void StationProcess::Serve(void (*finish)()) {
  LogCapture log;
  sLog = &log;
  for (Request request; Read(mChannel, &request, sizeof request) && request.thunk;) {
    Bytes closure(request.closureSize), result(request.resultSize);
    Read(mChannel, closure.data(), closure.size());
    request.thunk(closure.data(), result.data());
    Write(mChannel, result.data(), result.size());
  }
  finish();
  sLog = nullptr;
}

}  // namespace Dideze
