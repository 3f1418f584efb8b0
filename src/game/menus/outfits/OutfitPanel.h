#pragma once

#include <array>

#include "engine/ui/UIPanel.h"

class CompositeCharacter;
class OutfitChar;
class OutfitConfig;
class OutfitLoader;
class OutfitProvider;
class TourCharLocal;
class UIList;
struct ButtonDownMsg;

/// Dresses the character of the panel "outfit_char", a category at a time. By its type it is the
/// creator ("in_shop" FALSE), the closet ("closet" TRUE) or the shop. Scripts make it.
///
/// Its scene has "<category>.btn" and "<category>.lst" for each category. At rest a button has the
/// focus. While a list has it, the character wears the outfit under the cursor, and what it wore
/// before is stored until the choice is confirmed or undone.
class OutfitPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("OutfitPanel")

  /// The character's category for a list's: bandanas are worn as facial hair.
  static Symbol ComponentToCharCategory(Symbol category);

  OutfitPanel();
  ~OutfitPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Enter() override;
  /// Puts the stored outfit back.
  void Exit() override;

  // What is not there is null, or the empty symbol.

  OutfitChar* GetOutfitChar() const;
  CompositeCharacter* GetChar() const;
  TourCharLocal* GetTourChar() const;
  bool InShop() const { return Setting("in_shop", true); }
  bool IsCloset() const { return Setting("closet", false); }
  bool IsChangingOutfit() const;

  Symbol FocusCategory() const { return ComponentCategory(FocusComponent()); }
  /// May move the cursor off an outfit that the character cannot wear.
  Symbol FocusOutfit();
  OutfitProvider* FocusProvider() const { return ProviderOf(FocusCategory()); }
  OutfitConfig* FindOutfitConfig() const;
  /// The stored outfit.
  Symbol SelectedOutfit() const { return mStored.outfit; }
  /// What the character is wearing; in a category with groups, its group.
  Symbol SelectedOutfit(Symbol category) const;
  String CamBaseName(Symbol category) const;

  void SelectOutfit(Symbol category, Symbol outfit);
  void RefreshLists();
  /// Opens the list of the category that has the focus.
  void StoreOutfit();
  /// With `store` opens the category's list, and otherwise gives its button the focus.
  void ManualSetCategory(Symbol category, bool store);
  void ConfirmOutfit();
  DataNode UndoOutfit();
  /// Brings the buttons, the labels and the help bar up to date.
  void Update();

 private:
  enum class Move { kOpen, kClose, kUndo };

  /// All that looking through a category's list can change.
  struct Attire {
    Symbol outfit;  ///< In a category with groups, the group.
    std::array<int, 2> colors{};
    Symbol facialHair;  ///< Only with a head.
    DataNode eyebrowColor;
  };

  bool Setting(Symbol key, bool fallback) const;
  /// Whether a list's cursor starts on what is being worn.
  bool MarksWornOutfit() const { return IsCloset() || !InShop(); }
  Symbol ComponentCategory(const UIComponent* component) const;
  OutfitProvider* ProviderOf(Symbol category) const;
  void SetCategory(Symbol category, Move move);
  Attire AttireIn(Symbol category) const;
  void PutStoredBack();
  void PassOver(UIList& list) const;

  void ShowButtons(bool show) const;
  void ShowOutfitHelp(Symbol category, Symbol outfit) const;
  void ShowOutfitLabels(Symbol category, Symbol outfit) const;

  DataNode OnButtonDown(const ButtonDownMsg& msg) const;
  DataNode OnScroll();

  Attire mStored;  ///< Without an outfit while no list is open.
  ObjPtr<OutfitLoader> mLoader;
};
