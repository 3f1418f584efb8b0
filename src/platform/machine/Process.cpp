#include "platform/machine/Process.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>

namespace platform {
namespace {

std::optional<pid_t> Spawn(std::vector<std::string>& command, int output) {
  std::vector<char*> words;
  for (std::string& word : command) words.push_back(word.data());
  words.push_back(nullptr);

  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
  pid_t child = 0;
  const int error = posix_spawnp(&child, words[0], &actions, nullptr, words.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  return error == 0 ? std::optional(child) : std::nullopt;
}

std::string ReadToEnd(int descriptor) {
  std::string bytes;
  std::array<char, 16384> buffer;
  ssize_t count = 0;
  while ((count = TEMP_FAILURE_RETRY(read(descriptor, buffer.data(), buffer.size()))) > 0) {
    bytes.append(buffer.data(), count);
  }
  return bytes;
}

bool Succeeds(pid_t child) {
  int status = 0;
  return TEMP_FAILURE_RETRY(waitpid(child, &status, 0)) == child && WIFEXITED(status) &&
         WEXITSTATUS(status) == 0;
}

}  // namespace

std::optional<std::string> RunProgram(std::vector<std::string> command) {
  std::array<int, 2> ends{};
  if (command.empty() || pipe2(ends.data(), O_CLOEXEC) != 0) return std::nullopt;
  const auto [reading, writing] = ends;
  const std::optional<pid_t> child = Spawn(command, writing);
  close(writing);
  std::string output = ReadToEnd(reading);
  close(reading);
  if (!child || !Succeeds(*child)) return std::nullopt;
  return output;
}

}  // namespace platform
