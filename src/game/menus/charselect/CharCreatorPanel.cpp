#include "game/menus/charselect/CharCreatorPanel.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/file/Path.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataLoader.h"
#include "engine/ui/PanelDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/menus/outfits/OutfitProvider.h"
#include "game/menus/outfits/Shop.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"

namespace {

constexpr int kMaxNameDraws = 100;

}  // namespace

CharCreatorPanel::CharCreatorPanel()
    : mInputUser(this), mOwnerUser(this), mPrefabSeed(RandomInt()) {}

CharCreatorPanel::~CharCreatorPanel() = default;

DataNode CharCreatorPanel::Handle(DataArray* msg, bool warn) {
  using Self = CharCreatorPanel;
  static const MessageTable<Self> kMessages{
      {"get_char", &Self::GetChar},
      {"get_tour_char", &Self::GetTourChar},
      {"input_user", [](Self& self) { return self.mInputUser.Get(); }},
      {"random_char_name", &Self::RandomCharName},
      {"is_char_name_unique", &Self::IsCharNameUnique},
      {"add_char_to_profile", &Self::AddCharToProfile},
      {"request", [](Self& self, const DataNode& gender) { self.Request(gender.ForceSym()); }},
      {"is_char_loaded", &Self::IsCharFullyLoaded},
      {"has_char_load_started", &Self::HasCharLoadStarted},
      {SigninChangedMsg::kType, &Self::OnSigninChanged},
  };
  return kMessages.Dispatch<OutfitChar>(*this, msg, warn);
}

bool CharCreatorPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharCreatorPanel> kProperties{
      {"owner_user", &CharCreatorPanel::mOwnerUser},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharCreatorPanel::Load() {
  UIPanel::Load();
  mInputUser = TheInputMgr->GetUser();
  if (mInputUser) TheCharCache->Free(mInputUser->UserNum());
  const DataArray* entry = SystemConfig("tour", "char_names");
  const FilePath file(FileGetPath(entry->File().View()), entry->Str(1));
  mNamesLoader = TheLoadMgr->AddLoader<DataLoader>(file, kLoadFront);
}

bool CharCreatorPanel::IsLoaded() {
  return (!mNamesLoader || mNamesLoader->IsLoaded()) && UIPanel::IsLoaded();
}

void CharCreatorPanel::FinishLoad() {
  UIPanel::FinishLoad();
  if (mNamesLoader) mNames = mNamesLoader->Data();
  mNamesLoader.reset();
}

void CharCreatorPanel::Unload() {
  Free();
  mInputUser = nullptr;
  mNamesLoader.reset();
  mNames = nullptr;
  UIPanel::Unload();
}

void CharCreatorPanel::Enter() {
  ThePlatformMgr->AddSink(this, SigninChangedMsg::kType);
  UIPanel::Enter();
}

void CharCreatorPanel::Exit() {
  ThePlatformMgr->RemoveSink(this, SigninChangedMsg::kType);
  mOwnerUser = nullptr;
  UIPanel::Exit();
}

void CharCreatorPanel::Poll() {
  UIPanel::Poll();
  FollowHead();
}

void CharCreatorPanel::FollowHead() const {
  CompositeCharacter* character = GetChar();
  if (!character || character->GetPollState() != Character::kCharPolled) return;
  const auto* room = ObjectDir::sMainDir->Find<UIPanel>("practice_space_panel", false);
  if (!room || !room->IsUp()) return;
  auto* follower = room->FindInScene<RndTransformable>("creator.trans", false);
  auto* head = character->Find<RndTransformable>("bone_head.mesh", false);
  if (follower && head) follower->SetWorldXfm(head->WorldXfm());
}

void CharCreatorPanel::OnSigninChanged() {
  if (!mOwnerUser || mOwnerUser->CanSaveData() || TheDuviUI->CurrentEvent() == "sign_out") return;
  HandleType(Message("on_owner_user_signed_out"));
  mOwnerUser = nullptr;
}

// The character

CompositeCharacter* CharCreatorPanel::GetChar() const {
  return mInputUser ? TheCharCache->Loaded(mInputUser->UserNum()) : nullptr;
}

DataArray* CharCreatorPanel::NextPrefab(Symbol gender, bool advance) {
  const DataArray* prefabs = SystemConfig("characters", "creator", gender);
  DataArray* prefab = prefabs->Array(mPrefabSeed % std::max(prefabs->Size() - 1, 1) + 1);
  if (advance) mPrefabSeed = RandomInt();
  return prefab;
}

void CharCreatorPanel::Request(Symbol gender) {
  if (!mInputUser) return;
  Free();
  mTourChar = std::make_shared<TourCharLocal>(NextPrefab(gender, true));
  mTourChar->SetEyebrowsMatchHair(true);
  TheCharCache->SetCreatorAlternative(NextPrefab(gender == "male" ? "female" : "male", false));
  TheCharCache->Request(mInputUser->UserNum(), mInputUser->GetControllerType(), mTourChar.get(),
                        false);
}

void CharCreatorPanel::Free() {
  if (std::exchange(mTourChar, nullptr) && mInputUser) TheCharCache->Free(mInputUser->UserNum());
}

// The profile

DuviUser* CharCreatorPanel::ProfileUser() const {
  return mOwnerUser ? mOwnerUser.Get() : mInputUser.Get();
}

bool CharCreatorPanel::IsCharNameUnique(std::string_view name) const {
  return TheProfileMgr->IsCharNameUnique(ProfileUser(), name);
}

String CharCreatorPanel::RandomCharName() const {
  const DataArray* names =
      mNames && mTourChar ? mNames->FindArray(mTourChar->GetGender(), false) : nullptr;
  if (!names || names->Size() < 2) return {};
  const auto draw = [names] { return names->Str(RandomInt(1, names->Size())); };
  for (int i = 0; i < kMaxNameDraws; ++i) {
    if (String name = draw(); IsCharNameUnique(name)) return name;
  }
  return draw();
}

void CharCreatorPanel::AddCharToProfile() {
  Profile* profile = TheProfileMgr->GetProfile(ProfileUser());
  if (!profile || !mTourChar) return;
  mTourChar->SetEyebrowsMatchHair(false);
  GiveWornOutfits();
  profile->AddNewChar(std::move(mTourChar));
  mOwnerUser = nullptr;
}

void CharCreatorPanel::GiveWornOutfits() {
  const DataArrayPtr description = DataArray::New();
  mTourChar->SavePrefab(description);
  for (const DataNode& entry : description->FindArray("outfit")->Nodes(1)) {
    const Symbol category = entry.Array()->Sym(0);
    const OutfitProvider* provider = TheShop->FindProvider(mTourChar->GetGender(), category);
    if (!provider || !provider->IsClosetCategory()) continue;
    for (const Symbol outfit : {provider->NoneOutfit(), entry.Array()->Sym(1)}) {
      if (outfit.Null() || mTourChar->HasOutfit(category, outfit)) continue;
      mTourChar->BuyOutfit(category, outfit, 0);
    }
  }
}
