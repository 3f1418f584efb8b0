#include "engine/os/file/StreamChecksum.h"

#include <sha1.h>

#include <algorithm>
#include <charconv>
#include <optional>

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/system/Debug.h"

namespace {

constinit std::vector<FileChecksum> sTable;

const FileChecksum* FindEntry(std::string_view file, bool byName) {
  const auto key = [byName](std::string_view path) {
    return byName ? FileGetName(path) : FileMakePath(FileRoot(), path);
  };
  const String wanted = key(FileLocalize(file));
  const auto found = std::find_if(sTable.begin(), sTable.end(), [&](const FileChecksum& entry) {
    return key(entry.path) == wanted;
  });
  return found == sTable.end() ? nullptr : &*found;
}

/// A line is the digest in hexadecimal, two spaces and the path.
std::optional<FileChecksum> ParseLine(std::string_view line) {
  constexpr size_t kPathColumn = 2 * sizeof(Sha1Digest) + 2;
  if (line.size() <= kPathColumn) return std::nullopt;
  FileChecksum entry{.path = String(line.substr(kPathColumn))};
  const char* digits = line.data();
  for (uint8_t& byte : entry.digest) {
    if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return std::nullopt;
    digits += 2;
  }
  return entry;
}

}  // namespace

Sha1Digest Sha1(std::span<const uint8_t> bytes) {
  SHA1_CTX context;
  SHA1Init(&context);
  if (!bytes.empty()) SHA1Update(&context, bytes.data(), bytes.size());
  Sha1Digest digest;
  SHA1Final(digest.data(), &context);
  return digest;
}

void SetFileChecksumData(std::vector<FileChecksum> table) { sTable = std::move(table); }

std::vector<FileChecksum> ReadFileChecksums(std::string_view path) {
  const std::vector<uint8_t> bytes = FileReadAll(path).value_or(std::vector<uint8_t>());
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  std::vector<FileChecksum> table;
  for (int number = 1; !text.empty(); ++number) {
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(text.size(), line.size() + 1));
    if (auto entry = ParseLine(line)) {
      table.push_back(std::move(*entry));
    } else {
      Warn("%s, line %d: not a checksum and a path", path, number);
    }
  }
  return table;
}

struct StreamChecksum::Check {
  String file;
  Sha1Digest expected{};
  Sha1Digest actual{};
  SHA1_CTX context{};
};

StreamChecksum::StreamChecksum() = default;

StreamChecksum::~StreamChecksum() = default;

bool StreamChecksum::Begin(std::string_view file, bool byName) {
  mCheck.reset();
  const FileChecksum* entry = FindEntry(file, byName);
  if (!entry) {
    Log("No checksum found for file %s\n", file);
    return false;
  }
  mCheck = std::make_unique<Check>(Check{.file = String(file), .expected = entry->digest});
  SHA1Init(&mCheck->context);
  return true;
}

void StreamChecksum::Update(std::span<const uint8_t> bytes) {
  if (mCheck && !bytes.empty()) SHA1Update(&mCheck->context, bytes.data(), bytes.size());
}

void StreamChecksum::End() {
  if (mCheck) SHA1Final(mCheck->actual.data(), &mCheck->context);
}

void StreamChecksum::Validate() const {
  if (mCheck && mCheck->actual != mCheck->expected) {
    Fatal("Checksum failure for file %s\n", mCheck->file);
  }
}
