#include "game/menus/charselect/CharPanel.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/ui/PanelDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/menus/charselect/CharSelectPanel.h"
#include "game/menus/shell/InputMgr.h"

CharPanel::CharPanel() : mInputUser(this), mCharacter(this) {}

CharPanel::~CharPanel() = default;

DataNode CharPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharPanel> kMessages{
      {"save", [](CharPanel& self) { self.Save(); }},
      {"play_attitude_group",
       [](CharPanel& self) {
         if (self.mCharacter) CharSelectPanel::ShowAttitude(*self.mCharacter);
       }},
  };
  return kMessages.Dispatch<OutfitChar>(*this, msg, warn);
}

bool CharPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharPanel> kProperties{
      {"char", &CharPanel::GetChar},
      {"tour_char", &CharPanel::GetTourChar},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

CompositeCharacter* CharPanel::GetChar() const { return mCharacter; }

void CharPanel::Load() {
  mInputUser = TheInputMgr->GetUser();
  if (!mInputUser) return;
  mTourChar = ShareChar(mInputUser->GetCharLocal());
  const int slot = mInputUser->UserNum();
  TheCharCache->Request(slot, mInputUser->GetControllerType(), mTourChar.get(), true);
  TheCharCache->SetWorldNames(slot, "char0", nullptr);
}

bool CharPanel::IsLoaded() {
  if (mSceneRequested) return UIPanel::IsLoaded();
  if (NumLoadHolds() > 0 && TakeCharacter()) {
    mSceneRequested = true;
    UIPanel::Load();
  }
  return false;
}

bool CharPanel::TakeCharacter() {
  if (!mTourChar) return true;
  mCharacter = TheCharCache->Loaded(mInputUser->UserNum());
  return mCharacter || !TheCharCache->IsLoading();
}

void CharPanel::Enter() {
  TheCharCache->LightCharacters(LoadedDir());
  Save();
  UIPanel::Enter();
}

void CharPanel::Save() {
  mSnapshot.Compact();
  if (mTourChar) mTourChar->Save(mSnapshot);
}

void CharPanel::Unload() {
  if (mSnapshot.Size() > 0) RestoreSnapshot();
  mCharacter = nullptr;
  mTourChar.reset();
  if (mInputUser) {
    TheCharCache->ReclaimCharacter(mInputUser->UserNum());
    TheCharCache->SetWorldNames(mInputUser->UserNum(), "", nullptr);
  }
  mSceneRequested = false;
  UIPanel::Unload();
}

void CharPanel::RestoreSnapshot() {
  // The online service may have taken the character since.
  const int dirty = mTourChar->GetDirty();
  MemStream in(mSnapshot.TakeBytes());
  mTourChar->Load(in);
  DressAsDescribed();
  mTourChar->SetDirty(false, ~dirty);
  mTourChar->SetDirty(true, dirty);
}

void CharPanel::DressAsDescribed() {
  OutfitLoader* loader = mCharacter ? OutfitLoader::FirstIn(mCharacter) : nullptr;
  if (!loader) return;
  loader->SetPrefab(mTourChar->GetCharData()->FindArray("outfit", false));
  loader->Handle(
      Message("select_instrument", mTourChar.get(), TheCharCache->FindControllerSym(mCharacter)),
      true);
  loader->StartLoad(true);
}
