#pragma once

#include <memory>

#include "engine/obj/Object.h"
#include "engine/system/VtGuid.h"

class CompositeCharacter;

/// What a band member looks like, as script data:
///
///   ((gender female) (attitude 0x100) (height 0.5) (weight 0.5) (tattoo_prefab wings)
///    (skin_color_index 0) (eye_color_index 0) (eyebrow_color_index 0)
///    (outfit (hair bob (colors 2 0)) ...))
///
/// Every answer is read from that array when asked for. It may come from a peer, so nothing in it
/// is ever evaluated, and a missing entry is reported and reads as zero. Profiles, users and the
/// list of prefabs share descriptions through shared_ptr.
class CharDesc : public virtual Vtn::Object, public std::enable_shared_from_this<CharDesc> {
 public:
  explicit CharDesc(DataArray* data) : mData(data) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  virtual String CharName() const { return {}; }
  virtual String DebugName() const { return CharName(); }
  const VtGuid& Guid() const { return mGuid; }
  DataArray* GetCharData() const { return mData; }

  /// False for a description that says so, or that holds anything but plain values.
  bool Valid() const;
  Symbol GetGender() const { return SymbolOf("gender"); }
  /// One of the bits 0x100 to 0x800.
  int GetAttitude() const { return IntOf("attitude"); }
  int SkinColor() const { return IntOf("skin_color_index"); }
  int EyeColor() const { return IntOf("eye_color_index"); }
  int EyebrowColor() const { return IntOf("eyebrow_color_index"); }
  /// Both from 0 to 1.
  float Height() const { return FloatOf("height"); }
  float Weight() const { return FloatOf("weight"); }
  Symbol TattooPrefab() const { return SymbolOf("tattoo_prefab"); }
  Symbol SelectedOutfit(Symbol category) const;
  /// The index of the outfit's first or second colour; 0 when it has none.
  virtual int OutfitColor(Symbol category, Symbol outfit, int which) const;

  // Making a character look like this. These select outfits, and leave the loading to the caller.

  virtual void ConfigureChar(CompositeCharacter* character);
  virtual void UpdatePref(CompositeCharacter* character, Symbol category, Symbol outfit);
  /// For an outfit that has just come in.
  void ConfigureOutfitColor(CompositeCharacter* character, Symbol category);

  /// What the configuration offers for this gender.
  DataArray* OutfitCategories() const;
  DataArrayPtr TattooPrefabNames() const;

  // Small numbers for the online record. What is not found gives 0.

  /// These two count from 1. The search for an outfit begins at the category of index `start`.
  int GetCategoryIndex(Symbol category) const;
  int GetOutfitIndex(Symbol category, Symbol outfit, int start) const;
  int GetTattooPrefabIndex(Symbol tattoo) const;
  static int GetAttitudeIndex(int attitude);
  static int GetHeightIndex(float height);
  static int GetWeightIndex(float weight) { return GetHeightIndex(weight); }

 protected:
  void SetGuid(const VtGuid& guid) { mGuid = guid; }
  void SetCharData(DataArray* data) { mData = data; }

 private:
  /// The entry `key` of `parent`, which must have a value; null, and reported, when it has not.
  const DataArray* Required(const DataArray* parent, Symbol key) const;
  Symbol SymbolOf(Symbol key) const;
  int IntOf(Symbol key) const;
  float FloatOf(Symbol key) const;
  void ApplyOutfitColors(CompositeCharacter& character, Symbol category, Symbol outfit) const;

  DataArrayPtr mData;
  VtGuid mGuid;
};

/// A share in a description that a shared_ptr already holds. Null gives null.
template <class T>
std::shared_ptr<T> ShareChar(T* description) {
  return description ? std::shared_ptr<T>(description->shared_from_this(), description) : nullptr;
}
