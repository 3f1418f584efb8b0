#pragma once

#include "engine/ui/UIPanel.h"
#include "game/menus/outfits/ShotCycle.h"

class CompositeCharacter;
class TourCharLocal;

/// The base of the panels that hold the character which an OutfitPanel dresses. Its scene, if it
/// has one, is a WorldDir with the shots that frame the character.
class OutfitChar : public UIPanel {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;

  virtual bool IsCharLoaded() = 0;
  /// Either may be null.
  virtual TourCharLocal* GetTourChar() const = 0;
  virtual CompositeCharacter* GetChar() const = 0;
  using UIPanel::Save;
  /// Keeps the changes made so far.
  virtual void Save() = 0;

  // The camera follows only while the panel is up.

  void SelectCam(std::string_view base);
  void SelectNextCam();
  bool HasMultipleCameras() const { return IsUp() && mShots.HasMultipleShots(); }

 private:
  ShotCycle mShots{*this};
};
