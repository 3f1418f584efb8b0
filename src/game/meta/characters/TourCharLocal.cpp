#include "game/meta/characters/TourCharLocal.h"

#include "engine/os/BinStream.h"

namespace {
constexpr int32_t kRevision = 1;
}

TourCharLocal::TourCharLocal(const DataArray* description) : CharData(description->Clone()) {
  SetGuid(VtGuid::Generate());
}

void TourCharLocal::Save(BinStream& out) {
  out << kRevision << Guid() << mCharName << GetCharData() << mMoney << mHometown << mDirty;
  for (const Difficulty difficulty : mTourWinDiff) out << difficulty;
}

void TourCharLocal::Load(BinStream& in) {
  in.ReadInRange(1, kRevision);
  SetGuid(in.Get<VtGuid>());
  in >> mCharName;
  SetCharData(in.Get<DataArrayPtr>());
  in >> mMoney >> mHometown >> mDirty;
  for (Difficulty& difficulty : mTourWinDiff) difficulty = in.GetEnum(kDifficultyExpert);
  if (!Valid()) in.SetFailed("a character has no valid description");
}

void TourCharLocal::SetCharName(std::string_view name) {
  if (name == mCharName) return;
  mCharName = name;
  SetDirty(true, kDirtySave | kDirtyUpload | kDirtyName);
}

void TourCharLocal::SaveRemote(DataArray* out) const {
  const DataArrayPtr copy = GetCharData()->Clone();
  for (const DataNode& entry : copy->Nodes()) out->Append(entry);
}

void TourCharLocal::SetTourWinDiff(ControllerType type, Difficulty difficulty) {
  if (static_cast<size_t>(type) >= mTourWinDiff.size()) return;
  mTourWinDiff[type] = difficulty;
  SetDirty(true, kDirtySave);
}
