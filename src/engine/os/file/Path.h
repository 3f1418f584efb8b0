#pragma once

#include <string_view>

#include "engine/system/String.h"

// Paths as text. A relative path starts at the top of the disc, so it is the same on every machine;
// an absolute one is the operating system's own, as for saves and downloaded songs.

/// The top of the disc.
inline std::string_view FileRoot() { return "."; }
/// Where the engine's own data lies, which is with the game's.
inline std::string_view FileSystemRoot() { return FileRoot(); }

/// The folder part: "." when there is none, and a root keeps its slash.
String FileGetPath(std::string_view path);
/// The file name with its extension.
String FileGetName(std::string_view path);
/// The file name without its extension.
String FileGetBase(std::string_view path);
/// The extension without its dot, or nothing.
String FileGetExt(std::string_view path);

/// `path` taken from the folder `root`, with forward slashes and "." and ".." resolved.
String FileMakePath(std::string_view root, std::string_view path);
/// The path that leads from the folder `root` to `path`, or `path` itself where none does.
String FileRelativePath(std::string_view root, std::string_view path);
/// Makes backslashes slashes and ASCII letters lower case.
void FileNormalizePath(String& path);
/// Replaces a folder named "eng" with the folder of the player's language, if the file is there.
String FileLocalize(std::string_view path);
/// The operating system's path for the file.
String FileQualifiedFilename(std::string_view path);

/// Whether a name from outside (a song pack, a server, a peer) may become a path: it must stay
/// inside the folder that it is joined to, and name nothing hidden.
bool FileIsSafePath(std::string_view name);
