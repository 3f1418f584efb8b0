#include "game/band/profile/ModifierMgr.h"

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

ModifierMgr* TheModifierMgr = nullptr;

namespace {

std::span<const DataNode> ConfigList(Symbol key) {
  const DataArray* list = FindSystemConfig("modifiers", key);
  if (list) return list->Nodes(1);
  Warn("The configuration has no (modifiers (%s ...))", key);
  return {};
}

}  // namespace

String Modifier::GetName() const { return Localize(GetSymbol()); }

String Modifier::GetDescription() const { return Localize(MakeString("%s_desc", GetSymbol())); }

String Modifier::GetHowToObtain() const { return Localize(MakeString("%s_obtain", GetSymbol())); }

void Modifier::Execute(Symbol script) const {
  if (DataArray* commands = mDefinition->FindArray(script, false))
    commands->ExecuteScript(1, nullptr);
}

ModifierMgr::ModifierMgr() {
  TheModifierMgr = this;
  SetName("modifier_mgr", ObjectDir::sMainDir);
  for (const DataNode& feature : ConfigList("features")) mFeatures.insert(feature.Sym());
  for (const DataNode& definition : ConfigList("modifiers"))
    mModifiers.emplace_back(definition.Array());
}

ModifierMgr::~ModifierMgr() { TheModifierMgr = nullptr; }

DataNode ModifierMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ModifierMgr> kMessages{
      {"activate_modifier", &ModifierMgr::ActivateModifier},
      {"deactivate_modifier", &ModifierMgr::DeactivateModifier},
      {"toggle_modifier_active", &ModifierMgr::ToggleModifierActive},
      {"is_modifier_active", &ModifierMgr::IsModifierActive},
      {"unlock_modifier", &ModifierMgr::UnlockModifier},
      {"is_modifier_unlocked", &ModifierMgr::IsModifierUnlocked},
      {"is_feature_enabled", &ModifierMgr::IsFeatureEnabled},
      {"does_disable_features", &ModifierMgr::DoesDisableFeatures},
      {"get_disabled_features", &ModifierMgr::GetDisabledFeatures},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

const Modifier* ModifierMgr::GetModifier(Symbol mod) const {
  for (const Modifier& modifier : mModifiers) {
    if (modifier.GetSymbol() == mod) return &modifier;
  }
  return nullptr;
}

void ModifierMgr::ActivateModifier(Symbol mod) {
  const Modifier* modifier = GetModifier(mod);
  if (!modifier || !IsModifierUnlocked(mod) || !mActive.insert(mod).second) return;
  const DataArrayPtr features = GetDisabledFeatures(mod);
  for (const DataNode& feature : features->Nodes()) {
    const bool wasEnabled = IsFeatureEnabled(feature.Sym());
    mDisabledFeatures.insert(feature.Sym());
    if (wasEnabled) OnFeatureDisabled(feature.Sym());
  }
  modifier->ExecuteActivateScript();
}

void ModifierMgr::DeactivateModifier(Symbol mod) {
  if (mActive.erase(mod) == 0) return;
  const DataArrayPtr features = GetDisabledFeatures(mod);
  for (const DataNode& feature : features->Nodes()) {
    mDisabledFeatures.erase(mDisabledFeatures.find(feature.Sym()));
    if (IsFeatureEnabled(feature.Sym())) OnFeatureEnabled(feature.Sym());
  }
  GetModifier(mod)->ExecuteDeactivateScript();
}

void ModifierMgr::ToggleModifierActive(Symbol mod) {
  IsModifierActive(mod) ? DeactivateModifier(mod) : ActivateModifier(mod);
}

void ModifierMgr::OnFeatureDisabled(Symbol feature) {
  if (feature == kSavingFeature) TheProfileMgr->MarkAllSaveDataAsCheated();
  if (feature == kOnlineFeature && Orbhall) Orbhall->ForceLogout();
}

void ModifierMgr::OnFeatureEnabled(Symbol feature) {
  if (feature == kSavingFeature) TheProfileMgr->MarkCheatersForPurge();
}

bool ModifierMgr::IsModifierUnlocked(Symbol mod) const {
  for (const Profile* profile : TheProfileMgr->GetAll()) {
    if (profile->IsModifierUnlocked(mod)) return true;
  }
  return IsModifierAlwaysUnlocked(mod);
}

bool ModifierMgr::IsModifierAlwaysUnlocked(Symbol mod) const {
  const Modifier* modifier = GetModifier(mod);
  return modifier && modifier->AlwaysUnlocked();
}

void ModifierMgr::UnlockModifier(Symbol mod, int player) {
  if (Profile* profile = TheProfileMgr->GetProfile(TheDuviUserMgr->GetDuviUser(player))) {
    profile->UnlockModifier(mod);
  }
}

bool ModifierMgr::DoesDisableFeatures(Symbol mod) const {
  const Modifier* modifier = GetModifier(mod);
  return modifier && modifier->GetDisabledFeatures();
}

DataArrayPtr ModifierMgr::GetDisabledFeatures(Symbol mod) const {
  return DoesDisableFeatures(mod) ? GetModifier(mod)->GetDisabledFeatures() : DataArray::New();
}

void ModifierMgr::InitData(RndDir* dir) {
  mCheckMat = dir ? dir->Find<RndMat>("check_bg.mat", false) : nullptr;
}

Symbol ModifierMgr::DataSymbol(int data) const {
  return data > 0 ? mModifiers[data - 1].GetSymbol() : Symbol();
}

bool ModifierMgr::IsHidden(int data) const {
  return data > 0 && mModifiers[data - 1].IsHidden() && !IsModifierUnlocked(DataSymbol(data));
}

String ModifierMgr::Text(int, int data, Symbol slot) const {
  if (data == 0) return slot == "entermodifier" ? Localize("modifier_enter_entry_name") : "";
  const Modifier& modifier = mModifiers[data - 1];
  const bool unlocked = IsModifierUnlocked(modifier.GetSymbol());
  if (slot == "name") return unlocked ? modifier.GetName() : Localize("modifier_locked_name");
  if (slot == "description")
    return unlocked ? modifier.GetDescription() : modifier.GetHowToObtain();
  if (slot == "active") return IsModifierActive(modifier.GetSymbol()) ? "X" : "";
  if (slot == "locked") return unlocked ? "" : "L";
  return slot == "entermodifier" ? "" : "ModifierMgr";
}
