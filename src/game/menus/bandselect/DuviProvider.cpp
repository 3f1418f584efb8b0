#include "game/menus/bandselect/DuviProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Locale.h"
#include "engine/system/data/DataFunc.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/hud/widgets/PlayerDiffIcon.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

/// A copy is left out when the band itself is here.
std::vector<DuviData*> ListedBands(bool withCopies) {
  std::vector<DuviData*> all;
  for (const Profile* profile : TheProfileMgr->GetAll()) {
    if (!profile->HasValidSaveData()) continue;
    for (DuviData* band : profile->FindAllBands()) all.push_back(band);
  }
  const auto isOwnedHere = [&](const DuviData* copy) {
    return std::ranges::any_of(all, [copy](const DuviData* band) {
      return band->HasWritePermission() && band->Guid() == copy->Guid();
    });
  };
  std::vector<DuviData*> listed;
  for (DuviData* band : all) {
    if (band->HasWritePermission() || (withCopies && !isOwnedHere(band))) listed.push_back(band);
  }
  return listed;
}

/// A copy that was read from a save has lost its owner's identity.
bool IsKnown(const OnlineID& owner) { return !owner.GetName().empty(); }

}  // namespace

std::unique_ptr<DuviProvider> DuviProvider::sInstance;

void DuviProvider::Init() {
  sInstance = std::make_unique<DuviProvider>();
  DataRegisterFunc("get_duvi_provider", [](DataArray*) { return DataNode(GetInstance()); });
}

void DuviProvider::Terminate() { sInstance.reset(); }

DuviProvider::DuviProvider() = default;

DuviProvider::~DuviProvider() { CancelPresenceRequest(); }

DataNode DuviProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviProvider> kMessages{
      {"get_duvi", &DuviProvider::GetDuvi},
      {"is_duvi_local", &DuviProvider::IsDuviLocal},
      {"get_duvi_data", &DuviProvider::GetDuviData},
      {"select_remote_duvi", &DuviProvider::SelectRemoteDuvi},
      {"is_pos_create_duvi", &DuviProvider::IsPosCreateDuvi},
      {"is_pos_join_duvi", &DuviProvider::IsPosJoinDuvi},
      {"is_pos_duvi", &DuviProvider::IsPosDuvi},
      {"get_default_pos", &DuviProvider::GetDefaultPos},
      {"set_default_duvi_pos", &DuviProvider::SetDefaultDuviPos},
      {"orbhall_op_complete_msg", &DuviProvider::OnPresenceAnswer},
      // Nobody has to sign in here, and there are no players' cards.
      {"is_pos_sign_in_instruction", [](DuviProvider&) { return false; }},
      {"is_pos_not_active_instruction", [](DuviProvider&) { return false; }},
      {"show_gamercard", [](DuviProvider&) { return false; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void DuviProvider::InitData(RndDir* dir) {
  mTexTemplate = dir ? dir->Find<RndTex>("logo.tex") : nullptr;
  mMatTemplate = dir ? dir->Find<RndMat>("logo.mat") : nullptr;
  Reload();
}

void DuviProvider::Reload() {
  const bool networked = !ModeHas("local_network");
  mEntries.clear();
  mEntries.emplace_back().kind = kCreate;
  if (networked) mEntries.emplace_back().kind = kJoin;
  for (DuviData* band : ListedBands(networked)) AddBand(band);
  AskForPresence();
}

void DuviProvider::AddBand(DuviData* band) {
  DuviEntry& entry = mEntries.emplace_back();
  entry.band = band;
  if (!mTexTemplate || !mMatTemplate) return;
  entry.tex = New<RndTex>();
  entry.tex->Copy(mTexTemplate, kCopyShallow);
  entry.tex->SetBitmap(FilePath(FileRoot(), band->GetDuviLogo()));
  entry.mat = New<RndMat>();
  entry.mat->Copy(mMatTemplate, kCopyShallow);
  entry.mat->SetDiffuseTex(entry.tex.get());
}

void DuviProvider::Clear() {
  CancelPresenceRequest();
  mPresence.clear();
  mEntries.clear();
}

String DuviProvider::Text(int, int data, Symbol slot) const {
  if (const DuviData* band = GetDuviData(data)) return BandText(*band, slot);
  if (IsPosDuvi(data)) return {};
  const bool create = IsPosCreateDuvi(data);
  if (slot == "start") return Localize(create ? "duvi_chooser_create" : "duvi_chooser_join");
  if (slot != "start_desc") return {};
  return Localize(create ? "duvi_chooser_create_desc" : "duvi_chooser_join_desc");
}

String DuviProvider::BandText(const DuviData& band, Symbol slot) const {
  if (slot == "name") return band.DuviName();
  if (slot == "rating_stars") return band.StarRatingFormatted().Str();
  if (band.HasWritePermission()) return {};
  if (slot == "owner_name") return band.OwnerName();
  const PresenceResultRow* owner = slot == "owner_online" ? PresenceOf(*band.OwnerID()) : nullptr;
  if (!owner) return {};
  return owner->online ? "O" : "o";
}

void DuviProvider::Custom(int, int data, Symbol, Vtn::Object* object) const {
  auto* icon = dynamic_cast<PlayerDiffIcon*>(object);
  if (!icon) return;
  const DuviData* band = GetDuviData(data);
  // A new band has no members, and nothing yet that it finds hard.
  icon->SetShowing(band && band->RosterSize() > 0);
  if (band) icon->SetNumPlayersDiff(band->RosterSize(), band->DifficultyRating());
}

bool DuviProvider::IsKind(int row, Kind kind) const {
  return row >= 0 && row < NumData() && mEntries[row].kind == kind;
}

DuviData* DuviProvider::GetDuviData(int row) const {
  return IsPosDuvi(row) ? mEntries[row].band.Get() : nullptr;
}

TourDuviLocal* DuviProvider::GetDuvi(int row) const {
  return dynamic_cast<TourDuviLocal*>(GetDuviData(row));
}

bool DuviProvider::IsDuviLocal(int row) const {
  const DuviData* band = GetDuviData(row);
  return band && band->HasWritePermission();
}

void DuviProvider::SelectRemoteDuvi(int row) const {
  if (auto* copy = dynamic_cast<RemoteDuviData*>(GetDuviData(row))) TheTour->SetRemoteDuvi(copy);
}

int DuviProvider::GetDefaultPos() const {
  std::optional<int> first;
  for (int row = 0; row < NumData(); ++row) {
    const DuviData* band = GetDuviData(row);
    if (!band) continue;
    if (band->Guid() == TheTour->GetLastDuviSet()) return row;
    if (!first) first = row;
  }
  return first.value_or(0);
}

void DuviProvider::SetDefaultDuviPos(int row) const {
  if (const DuviData* band = GetDuviData(row)) TheTour->OverrideLastDuviSet(band->Guid());
}

const PresenceResultRow* DuviProvider::PresenceOf(const OnlineID& owner) const {
  const auto found = std::ranges::find(mPresence, owner, &PresenceResultRow::id);
  return found != mPresence.end() && IsKnown(owner) ? &*found : nullptr;
}

void DuviProvider::AskForPresence() {
  std::vector<const OnlineID*> owners;
  for (const DuviEntry& entry : mEntries) {
    if (!entry.band || entry.band->HasWritePermission()) continue;
    const OnlineID* owner = entry.band->OwnerID();
    const bool listed = std::ranges::any_of(owners, [&](auto* other) { return *other == *owner; });
    if (IsKnown(*owner) && !PresenceOf(*owner) && !listed) owners.push_back(owner);
  }
  if (owners.empty()) return;
  CancelPresenceRequest();
  mPresenceRequest = std::make_unique<PresenceResultList>();
  Orbhall->GetPresenceInfo(owners, *mPresenceRequest, this);
}

void DuviProvider::CancelPresenceRequest() {
  if (!mPresenceRequest) return;
  OrbhallGateway::CancelOutstandingCalls(this);
  mPresenceRequest.reset();
}

bool DuviProvider::OnPresenceAnswer(bool success) {
  const std::unique_ptr<PresenceResultList> answer = std::move(mPresenceRequest);
  if (!answer || !success) return true;
  for (const PresenceResultRow& row : answer->GetRowList()) {
    if (IsKnown(row.id)) UpdateOwnerName(row.id, row.name);
    mPresence.push_back(row);
  }
  TheUI->Handle(Message("presence_info_received"), false);
  return true;
}

void DuviProvider::UpdateOwnerName(const OnlineID& owner, std::string_view name) const {
  for (const DuviEntry& entry : mEntries) {
    auto* copy = dynamic_cast<RemoteDuviData*>(entry.band.Get());
    if (copy && *copy->OwnerID() == owner) copy->UpdateOwnerName(name);
  }
}

void DuviSelectPanel::FinishLoad() {
  UIPanel::FinishLoad();
  mList = FindInScene<UIList>("duvi.lst");
}

void DuviSelectPanel::Draw() {
  if (mList) mList->PreDraw();
  UIPanel::Draw();
}

void DuviSelectPanel::Unload() {
  DuviProvider::GetInstance()->Clear();
  UIPanel::Unload();
}
