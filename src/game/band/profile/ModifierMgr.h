#pragma once

#include <set>
#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"

/// A switch that changes how the game plays, as the configuration defines it:
///
///   (mod_name [hidden] [unlocked] (disables (feature ...)) (activate ...) (deactivate ...))
class Modifier {
 public:
  explicit Modifier(DataArray* definition) : mDefinition(definition) {}

  Symbol GetSymbol() const { return mDefinition->Sym(0); }
  String GetName() const;
  String GetDescription() const;
  String GetHowToObtain() const;
  /// From the list, while it is locked.
  bool IsHidden() const { return mDefinition->Contains(Symbol("hidden")); }
  bool AlwaysUnlocked() const { return mDefinition->Contains(Symbol("unlocked")); }
  /// Null when it disables nothing.
  DataArrayPtr GetDisabledFeatures() const {
    return mDefinition->FindOr("disables", DataArrayPtr());
  }
  void ExecuteActivateScript() const { Execute("activate"); }
  void ExecuteDeactivateScript() const { Execute("deactivate"); }

 private:
  void Execute(Symbol script) const;

  DataArrayPtr mDefinition;
};

/// Knows the modifiers and which are on, and lists them after a first row for entering one by its
/// code. The front end's root panel owns it; scripts know it as "modifier_mgr".
class ModifierMgr : public ListProviderObject {
 public:
  static constexpr char kSavingFeature[] = "modifier_saving_feature";
  static constexpr char kOnlineFeature[] = "modifier_online_feature";

  /// Becomes TheModifierMgr.
  ModifierMgr();
  ~ModifierMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Null for a name that the configuration lacks.
  const Modifier* GetModifier(Symbol mod) const;
  bool IsModifierActive(Symbol mod) const { return mActive.contains(mod); }
  /// Only an unlocked modifier can be switched on.
  void ActivateModifier(Symbol mod);
  void DeactivateModifier(Symbol mod);
  void ToggleModifierActive(Symbol mod);

  bool IsModifierUnlocked(Symbol mod) const;
  bool IsModifierAlwaysUnlocked(Symbol mod) const;
  void UnlockModifier(Symbol mod, int player);

  /// Whether no active modifier disables it.
  bool IsFeatureEnabled(Symbol feature) const { return !mDisabledFeatures.contains(feature); }
  bool KnownFeature(Symbol feature) const { return mFeatures.contains(feature); }
  bool DoesDisableFeatures(Symbol mod) const;
  /// Empty when it disables nothing.
  DataArrayPtr GetDisabledFeatures(Symbol mod) const;

  int NumData() const override { return static_cast<int>(mModifiers.size()) + 1; }
  void InitData(RndDir* dir) override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int data, Symbol) const override { return data > 0 ? mCheckMat.Get() : nullptr; }
  Symbol DataSymbol(int data) const override;
  bool IsHidden(int data) const override;

 private:
  void OnFeatureDisabled(Symbol feature);
  void OnFeatureEnabled(Symbol feature);

  std::vector<Modifier> mModifiers;
  std::set<Symbol> mFeatures;
  std::set<Symbol> mActive;
  std::multiset<Symbol> mDisabledFeatures;  ///< Once for each active modifier that disables it.
  ObjPtr<RndMat> mCheckMat{this};
};

/// Null while there is no front end.
extern ModifierMgr* TheModifierMgr;
