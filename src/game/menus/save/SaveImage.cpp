#include "game/menus/save/SaveImage.h"

#include <zlib.h>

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

/// Whether the records, which `in` has just been read to the end of, are those that were written.
bool ChecksumHolds(MemStream& in) {
  std::vector<uint8_t> records(in.Tell() - kRecordsOffset);
  in.DisableEncryption();
  in.Seek(kSeedOffset);
  const auto expected = in.Get<uint16_t>();
  in.Seek(kSeedOffset);
  in.EnableReadEncryption();
  in.Read(records.data(), static_cast<int>(records.size()));
  return Checksum(records) == expected;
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

  Profile* profile = TheProfileMgr->GetProfileFromPad(0);
  in.EnableReadEncryption();
  TheProfileMgr->LoadGlobalOptions(in);
  profile->Load(in);
  TheProfileMgr->PushAllOptions();
  TheContentMgr->Load(in);
  if (!in.Fail() && ChecksumHolds(in)) return kMCSuccess;

  in.SetFailed("the checksum is wrong");
  profile->Load(in);  // From a failed stream, this empties it.
  return kMCCorrupt;
}
