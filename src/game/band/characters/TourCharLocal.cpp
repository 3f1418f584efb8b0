#include "game/band/characters/TourCharLocal.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"

namespace {

constexpr int32_t kRevision = 36;
/// The only older record there is. It has no closet.
constexpr int32_t kFirstRevision = 1;

}  // namespace

TourCharLocal::TourCharLocal(const DataArray* description) : CharData(description->Clone()) {
  SetGuid(VtGuid::Generate());
  ResetGroups();
}

DataNode TourCharLocal::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TourCharLocal> kMessages{
      {"set_char_name", &TourCharLocal::SetCharName},
      {"earn", &TourCharLocal::Earn},
      {"has_outfit", &TourCharLocal::HasOutfit},
      {"buy_outfit", &TourCharLocal::BuyOutfit},
      {"has_group_selection", &TourCharLocal::HasGroupSelection},
      {"outfit_color", &TourCharLocal::OutfitColor},
      {"look", &TourCharLocal::Look},
      {"set_look", &TourCharLocal::SetLook},
  };
  return kMessages.Dispatch<CharData>(*this, msg, warn);
}

void TourCharLocal::Save(BinStream& out) {
  out << kRevision << Guid() << mCharName << GetCharData() << mMoney << mHometown << mDirty;
  for (const Difficulty difficulty : mTourWinDiff) out << difficulty;
  SaveCloset(out);
}

void TourCharLocal::Load(BinStream& in) {
  const int revision = in.ReadInRange(kFirstRevision, kRevision);
  SetGuid(in.Get<VtGuid>());
  in >> mCharName;
  SetCharData(in.Get<DataArrayPtr>());
  in >> mMoney >> mHometown >> mDirty;
  for (Difficulty& difficulty : mTourWinDiff) difficulty = in.GetEnum(kDifficultyExpert);
  if (!Valid()) in.SetFailed("a character has no valid description");
  mCloset.clear();
  mPrefs.clear();
  ResetGroups();
  if (revision > kFirstRevision) LoadCloset(in);
}

void TourCharLocal::SetCharName(std::string_view name) {
  if (name == mCharName) return;
  mCharName = name;
  SetDirty(true, kDirtySave | kDirtyUpload);
  TextChanged(kDirtyName);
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
