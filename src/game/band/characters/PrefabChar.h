#pragma once

#include <span>
#include <vector>

#include "game/band/characters/CharData.h"

class DuviUser;

/// A ready-made character from "characters" "prefab" of the configuration, for players who have
/// none of their own. The list lasts from Init to Terminate.
class PrefabChar : public CharData {
 public:
  /// What a prefab must be to be chosen.
  struct Wanted {
    Symbol gender;  ///< Anything but "male" and "female" stands for either.
    /// Names from element 1 on, or null for any. They give way when none of them is free.
    const DataArray* names = nullptr;
    /// Not the character of one of these users, nor one of those excluded.
    std::span<DuviUser* const> users;
    std::span<CharData* const> excluded;
    bool selectableOnly = false;
  };

  /// Also registers {available_prefab slot [gender] [selectable_only]} and {find_prefab name}.
  static void Init();
  static void Terminate();
  static std::shared_ptr<PrefabChar> Create(DataArray* data);

  static int Num();
  static PrefabChar* Get(int index);
  /// Null when there is none.
  static PrefabChar* Find(Symbol name);
  static bool IsValid(const PrefabChar* prefab, const Wanted& wanted);

  /// Machines that set the same seed draw the same prefabs.
  static void SetRandomSeed(int seed);
  /// The draw for a player slot; with `keep`, the next draw will be the same. Null, and reported,
  /// when no prefab will do.
  static PrefabChar* Available(int slot, Wanted wanted, bool keep);
  /// One that no player has, nor if possible is trying on. Null when there is none.
  static PrefabChar* GetRandomSelectablePrefab();

  explicit PrefabChar(DataArray* data = nullptr) : CharData(data) {}

  String CharName() const override;
  Symbol PrefabName() const { return GetCharData()->Sym(0); }
  bool IsSelectable() const { return GetCharData()->FindOr("selectable", false); }
};
