#include "engine/obj/SceneContainer.h"

#include "engine/os/BinStream.h"

namespace {

constexpr uint32_t kMagic = 0x5645534b;  // "VESK"
constexpr int32_t kVersion = 1;
/// The lengths of a record's class, name and bytes.
constexpr int kMinRecordSize = 3 * sizeof(int32_t);

void LoadRecord(BinStream& in, SceneRecord& record) {
  record.className = in.ReadName();
  record.name = in.ReadName();
  if (record.name.empty()) in.SetFailed("an object has no name");
  record.bytes.resize(in.ReadCount());
  in.Read(record.bytes.data(), record.bytes.size());
}

}  // namespace

void SceneContainer::Save(BinStream& out) const {
  out << kMagic << kVersion << static_cast<int32_t>(records.size());
  for (const SceneRecord& record : records) {
    out << record.className << record.name << static_cast<int32_t>(record.bytes.size());
    out.Write(record.bytes.data(), record.bytes.size());
  }
}

void SceneContainer::Load(BinStream& in) {
  if (in.Get<uint32_t>() != kMagic) in.SetFailed("it is not a scene file");
  if (in.Get<int32_t>() != kVersion) in.SetFailed("it is of an unknown version");
  records.resize(in.ReadCount(kMinRecordSize));
  if (records.empty()) in.SetFailed("it has no root");
  for (SceneRecord& record : records) LoadRecord(in, record);
  if (!in.Eof()) in.SetFailed("bytes follow its last record");
}
