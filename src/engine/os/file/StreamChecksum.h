#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/system/String.h"

using Sha1Digest = std::array<uint8_t, 20>;

Sha1Digest Sha1(std::span<const uint8_t> bytes);

/// Where the disc lists its checksums.
inline constexpr std::string_view kChecksumFile = "checksums.sha1";

/// What a data file must digest to.
struct FileChecksum {
  String path;
  Sha1Digest digest{};
};

/// Replaces the table that `StreamChecksum` checks against.
void SetFileChecksumData(std::vector<FileChecksum> table);
/// Reads a table from a file in the format of `sha1sum`. A file that is missing lists nothing.
std::vector<FileChecksum> ReadFileChecksums(std::string_view path);

/// Checks one file against the table while it is read: Begin, Update..., End, Validate.
class StreamChecksum {
 public:
  StreamChecksum();
  ~StreamChecksum();

  /// Finds the file by its bare name, or else by its localised path. False when the table does not
  /// list it; the other calls then do nothing.
  bool Begin(std::string_view file, bool byName);
  void Update(std::span<const uint8_t> bytes);
  void End();
  /// A mismatch is fatal.
  void Validate() const;

 private:
  struct Check;
  std::unique_ptr<Check> mCheck;
};
