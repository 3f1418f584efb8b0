#include "game/menus/save/SaveImage.h"

#include <zlib.h>

#include <algorithm>
#include <functional>

#include "engine/math/Rand.h"
#include "engine/os/stream/MemStream.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/ContentMgr.h"

namespace {

constexpr int32_t kSaveVersion = 12;
constexpr int32_t kOldestVersion = 10;
constexpr int kSeedOffset = 4;
constexpr int kRecordsOffset = 8;
constexpr bool kLittleEndian = true;

uint16_t Checksum(std::span<const uint8_t> records) {
  return static_cast<uint16_t>(crc32_z(0, records.data(), records.size()));
}

void SeekRecords(MemStream& in) {
  in.DisableEncryption();
  in.Seek(kSeedOffset);
  in.EnableReadEncryption();
}

/// Whether the records are those that were written. The file does not say where they end: after
/// them come only zeros, but the last of their scrambled bytes can be zeros too.
bool ChecksumHolds(MemStream& in) {
  constexpr int kMostZeros = 4;
  const std::span<const uint8_t> bytes = in.Bytes();
  const auto last = std::ranges::find_if(bytes.rbegin(), bytes.rend(), std::identity());
  const auto end = static_cast<int>(bytes.rend() - last);
  const int shortest = std::max(end - kRecordsOffset, 0);
  std::vector<uint8_t> records(std::min(shortest + kMostZeros, in.Size() - kRecordsOffset));

  in.Seek(kSeedOffset);
  const auto expected = in.Get<uint16_t>();
  SeekRecords(in);
  in.Read(records.data(), static_cast<int>(records.size()));
  for (size_t size = shortest; size <= records.size(); ++size) {
    if (Checksum(std::span(records).first(size)) == expected) return true;
  }
  return false;
}

}  // namespace

std::vector<uint8_t> MakeSaveImage() {
  MemStream records(kLittleEndian);
  TheProfileMgr->SaveGlobalOptions(records);
  TheProfileMgr->GetProfileFromPad(0)->Save(records);
  TheContentMgr->Save(records);
  if (records.Size() > kSaveFileBytes - kRecordsOffset) return {};

  MemStream image(kLittleEndian);
  image << kSaveVersion;
  image.EnableWriteEncryption(RandomInt(0, INT16_MAX) << 16 | Checksum(records.Bytes()));
  image.Write(records.Bytes().data(), records.Size());
  image.Resize(kSaveFileBytes);
  return image.TakeBytes();
}

MCResult ApplySaveImage(std::vector<uint8_t> image) {
  MemStream in(std::move(image), kLittleEndian);
  const auto version = in.Get<int32_t>();
  if (version < kOldestVersion) return kMCObsoleteVersion;
  if (version > kSaveVersion) return kMCFutureVersion;

  if (in.Size() < kRecordsOffset || !ChecksumHolds(in)) return kMCCorrupt;

  SeekRecords(in);
  TheProfileMgr->LoadGlobalOptions(in);
  TheProfileMgr->GetProfileFromPad(0)->Load(in);
  TheProfileMgr->PushAllOptions();
  TheContentMgr->Load(in);
  return in.Fail() ? kMCCorrupt : kMCSuccess;
}
