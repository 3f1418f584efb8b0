#pragma once

#include <cstdint>
#include <vector>

#include "engine/os/save/MCContainer.h"

// The bytes of the save file, little-endian: a version, a seed, the records scrambled from that
// seed, and zeros up to the full size. The records are the global options, the profile and the
// content manager's. The seed's high half is random and its low half a checksum of the records.

constexpr int kGameFSBlocks = 448;
constexpr int kSaveFileBytes = kGameFSBlocks * MCContainer::kBlockBytes;

/// Empty when the records do not fit.
std::vector<uint8_t> MakeSaveImage();
/// A version that cannot be read changes nothing, and nor does damage.
MCResult ApplySaveImage(std::vector<uint8_t> image);
