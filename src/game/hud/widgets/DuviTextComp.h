#pragma once

#include <array>

#include "engine/math/Color.h"
#include "engine/ui/UIComponent.h"

class RndMat;

/// The mix-in that gives the game's text widgets a colour for each state: those of a preset from
/// the configuration's "ui" "color_presets", or the widget's own. Colours are packed as 0xBBGGRR.
class DuviTextComp {
 public:
  DuviTextComp();
  virtual ~DuviTextComp() = default;

  virtual bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  void Copy(const DuviTextComp* from);
  void Load(BinStream& in);

  /// "custom_colors" keeps the colours, and a name that is no preset stands for "default_colors".
  void SetColorPreset(Symbol preset);
  /// Makes the colours the widget's own.
  void SetColorProp(UIComponent::State state, int color);
  /// Keeps the alpha of `out`.
  void GetStateColor(UIComponent::State state, Vtn::Color& out) const;

 protected:
  static constexpr char kDefaultColors[] = "default_colors";
  static constexpr char kCustomColors[] = "custom_colors";

  /// Gives a material, which may be null, the colour of the state.
  void Tint(RndMat* mat, UIComponent::State state) const;

 private:
  template <UIComponent::State kState>
  int Color() const {
    return mColors[kState];
  }
  template <UIComponent::State kState>
  void SetColor(int color) {
    SetColorProp(kState, color);
  }
  /// Without `preset`, from the one that is selected.
  int LookupStatePresetColor(int state, const DataArray* preset);

  std::array<int, UIComponent::kNumStates> mColors{};
  Symbol mColorPreset;
};
