#include "platform/machine/Storage.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "platform/machine/Clock.h"
#include "platform/machine/NativeFile.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constinit std::string sDiscFolder;
constinit std::string sUserFolder;

std::string DefaultDiscFolder() {
  std::error_code error;
  return fs::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "disc";
}

fs::path DataHome() {
  const char* dataHome = std::getenv("XDG_DATA_HOME");
  if (dataHome && dataHome[0] == '/') return dataHome;
  const char* home = std::getenv("HOME");
  return AbsolutePath(fs::path(home ? home : ".").append(".local/share").string());
}

bool WriteAndSync(std::string_view path, std::string_view bytes) {
  NativeFile file(path, NativeFile::kWrite);
  return file.Write(bytes.data(), std::ssize(bytes)) && file.Sync();
}

}  // namespace

std::string DiscFolder() {
  static const std::string kDefault = DefaultDiscFolder();
  return sDiscFolder.empty() ? kDefault : sDiscFolder;
}

std::string UserFolder() {
  return sUserFolder.empty() ? (DataHome() / "duvi").string() : sUserFolder;
}

void SetDiscFolder(std::string_view path) { sDiscFolder = AbsolutePath(path); }

void SetUserFolder(std::string_view path) { sUserFolder = AbsolutePath(path); }

std::optional<FileStatus> StatusOf(std::string_view path) {
  struct stat status;
  if (stat(std::string(path).c_str(), &status) != 0) return std::nullopt;
  return FileStatus{
      .size = status.st_size,
      .modified = status.st_mtim.tv_sec * Clock::kNanosPerSecond + status.st_mtim.tv_nsec,
      .isFolder = S_ISDIR(status.st_mode)};
}

std::vector<std::string> ListFolder(std::string_view path) {
  std::vector<std::string> names;
  std::error_code error;
  for (fs::directory_iterator it(path, error), end; !error && it != end; it.increment(error)) {
    names.push_back(it->path().filename());
  }
  std::sort(names.begin(), names.end());
  return names;
}

std::optional<int64_t> FreeBytes(std::string_view path) {
  std::error_code error;
  const fs::space_info space = fs::space(path, error);
  if (error) return std::nullopt;
  return static_cast<int64_t>(space.available);
}

std::string AbsolutePath(std::string_view path) {
  std::error_code error;
  return path.empty() ? fs::path() : fs::absolute(path, error).lexically_normal();
}

std::string DisplayPath(std::string_view path) {
  const char* home = std::getenv("HOME");
  const std::string_view start = home ? home : "";
  const bool isInHome =
      !start.empty() && path.starts_with(start) && path.substr(start.size()).starts_with('/');
  return isInHome ? "~" + std::string(path.substr(start.size())) : std::string(path);
}

bool MakeFolders(std::string_view path) {
  std::error_code error;
  fs::create_directories(path, error);
  return fs::is_directory(path, error);
}

bool Remove(std::string_view path) {
  std::error_code error;
  fs::remove_all(path, error);
  return !error;
}

bool Rename(std::string_view from, std::string_view to) {
  std::error_code error;
  fs::rename(from, to, error);
  return !error;
}

std::optional<std::string> ReadWholeFile(std::string_view path) {
  NativeFile file(path, NativeFile::kRead);
  if (!file.IsOpen()) return std::nullopt;
  std::string bytes(file.Size(), '\0');
  if (file.Read(bytes.data(), std::ssize(bytes)) != std::ssize(bytes)) return std::nullopt;
  return bytes;
}

bool WriteWholeFile(std::string_view path, std::string_view bytes) {
  MakeFolders(fs::path(path).parent_path().native());
  const std::string draft = std::string(path) + ".new";
  if (WriteAndSync(draft, bytes) && Rename(draft, path)) return true;
  std::remove(draft.c_str());
  return false;
}

bool WriteWholeFile(std::string_view path, std::span<const uint8_t> bytes) {
  return WriteWholeFile(path, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

}  // namespace platform
