#include "support/backend/BackEndProcess.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <iterator>
#include <utility>

BackEndProcess::BackEndProcess(std::vector<std::string> options)
    : mCommand{BACK_END_PROGRAM, "--port",       "0", "--settings", SERVER_SETTINGS,
               "--battles",      BATTLE_SETTINGS} {
  std::ranges::move(options, std::back_inserter(mCommand));
  StartAgain();
}

void BackEndProcess::Execute() const {
  std::vector<char*> arguments;
  for (const std::string& argument : mCommand) {
    arguments.push_back(const_cast<char*>(argument.c_str()));
  }
  arguments.push_back(nullptr);
  execv(BACK_END_PROGRAM, arguments.data());
  _exit(EXIT_FAILURE);
}

void BackEndProcess::StartAgain() {
  if (mOutput) std::fclose(mOutput);
  mPort = 0;
  mFrozen = false;
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0 || (mProcess = fork()) < 0) std::abort();
  if (mProcess == 0) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    dup2(ends[1], STDOUT_FILENO);
    Execute();
  }
  close(ends[1]);
  mOutput = fdopen(ends[0], "r");
  for (char line[256]; mPort == 0 && std::fgets(line, sizeof line, mOutput);) {
    std::sscanf(line, "Listening on %*[0-9.]:%hu", &mPort);
  }
  EXPECT_NE(mPort, 0) << "The back end did not start";
}

void BackEndProcess::Freeze() {
  kill(mProcess, SIGSTOP);
  waitpid(mProcess, nullptr, WUNTRACED);
  mFrozen = true;
}

void BackEndProcess::Kill() {
  if (mProcess == 0) return;
  kill(mProcess, SIGKILL);
  waitpid(std::exchange(mProcess, 0), nullptr, 0);
}

std::string BackEndProcess::Stop() {
  if (mFrozen) Kill();
  if (mProcess != 0) {
    kill(mProcess, SIGTERM);
    int status = -1;
    waitpid(std::exchange(mProcess, 0), &status, 0);
    EXPECT_EQ(status, 0) << "The back end failed";
  }
  std::string log;
  if (!mOutput) return log;
  for (char line[256]; std::fgets(line, sizeof line, mOutput);) log += line;
  std::fclose(std::exchange(mOutput, nullptr));
  return log;
}
