#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The machine's folders and files. Paths here are the operating system's own.

namespace platform {

/// The game's read-only data: the folder "disc" beside the folder that holds the program.
std::string DiscFolder();
/// Where saves and downloaded songs go: $XDG_DATA_HOME/duvi. It may not exist yet.
std::string UserFolder();
/// Replace the two folders, before any other thread runs; an empty path restores the default.
void SetDiscFolder(std::string_view path);
void SetUserFolder(std::string_view path);

struct FileStatus {
  int64_t size = 0;
  /// Nanoseconds since 1970.
  int64_t modified = 0;
  bool isFolder = false;
};

std::optional<FileStatus> StatusOf(std::string_view path);
/// The names in a folder, sorted; none when it cannot be read.
std::vector<std::string> ListFolder(std::string_view path);
/// The bytes that can still be written to the volume that holds the path.
std::optional<int64_t> FreeBytes(std::string_view path);
std::string AbsolutePath(std::string_view path);
/// The path as people write it, with "~" for their home folder.
std::string DisplayPath(std::string_view path);

/// Makes a folder and those above it. True when it exists afterwards.
bool MakeFolders(std::string_view path);
/// Removes a file, or a folder with all in it. True when it is gone afterwards.
bool Remove(std::string_view path);
/// Replaces `to` in one step.
bool Rename(std::string_view from, std::string_view to);

std::optional<std::string> ReadWholeFile(std::string_view path);
/// Makes the file's folder and writes the file, so that a failure or a crash leaves the old one.
bool WriteWholeFile(std::string_view path, std::string_view bytes);
bool WriteWholeFile(std::string_view path, std::span<const uint8_t> bytes);

}  // namespace platform
