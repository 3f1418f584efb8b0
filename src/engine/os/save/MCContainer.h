#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "engine/system/String.h"

/// How an operation on saved data went. Scripts see these numbers.
enum MCResult : int {
  kMCSuccess = 0,
  kMCCorrupt = 5,  ///< The wrong size, or contents that make no sense.
  kMCNotEnoughSpace = 6,
  kMCFileExists = 7,
  kMCFileNotFound = 8,
  kMCObsoleteVersion = 10,
  kMCFutureVersion = 11,
  kMCGeneralError = 12,
  kMCNotEnoughInodes = 15,
  kMCSystemCorrupt = 16,
  kMCBusy = 17,
  kMCSystemMaxed = 18,
};

/// The folder that saved data lives in, with each failure told as a result code. It holds nothing
/// open, and any thread may use it.
class MCContainer {
 public:
  static constexpr int kBlockBytes = 16'384;

  /// The folder is made by the first write.
  explicit MCContainer(String folder) : mFolder(std::move(folder)) {}

  /// Whether the file is there and has exactly that size.
  MCResult ValidateFile(std::string_view name, int size) const;
  /// Whether so many more blocks can be written.
  MCResult CheckContainerSpace(int blocks) const;
  /// The free space in units of eight blocks; -1 when it is not known.
  int GetContainerBlocks() const;

  MCResult ReadFile(std::string_view name, std::vector<uint8_t>& bytes) const;
  /// Whatever happens meanwhile, the file is afterwards either the old one or the new.
  MCResult WriteFile(std::string_view name, std::span<const uint8_t> bytes) const;

 private:
  String PathOf(std::string_view name) const;
  /// -1 when it is not known.
  int64_t FreeBlocks() const;

  String mFolder;
};
