#include "game/hud/widgets/DuviTextComp.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr int kRevision = 2;
/// Older records have no colour for the selected state.
constexpr int kOldColorCount = 4;

const DataArray* FindPreset(Symbol name) { return FindSystemConfig("ui", "color_presets", name); }

}  // namespace

DuviTextComp::DuviTextComp() { SetColorPreset(kDefaultColors); }

bool DuviTextComp::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = DuviTextComp;
  using enum UIComponent::State;
  static const PropertyTable<Self> kProperties{
      {"color", &Self::Color<kNormal>, &Self::SetColor<kNormal>},
      {"color_normal", &Self::Color<kNormal>, &Self::SetColor<kNormal>},
      {"color_focus", &Self::Color<kFocused>, &Self::SetColor<kFocused>},
      {"color_disabled", &Self::Color<kDisabled>, &Self::SetColor<kDisabled>},
      {"color_selecting", &Self::Color<kSelecting>, &Self::SetColor<kSelecting>},
      {"color_preset", &Self::mColorPreset, &Self::SetColorPreset},
  };
  return kProperties.Sync(*this, value, path, index, op);
}

void DuviTextComp::Copy(const DuviTextComp* from) {
  mColors = from->mColors;
  SetColorPreset(from->mColorPreset);
}

void DuviTextComp::Load(BinStream& in) {
  const int rev = in.ReadInRange(0, kRevision);
  if (in.Fail()) return;
  if (rev == 0) in.Skip(4 * sizeof(float));
  SetColorPreset(in.Get<Symbol>());
  if (mColorPreset != kCustomColors) return;
  const int count = rev >= 2 ? in.ReadCount(sizeof(int32_t)) : kOldColorCount;
  for (int state = 0; state < count; ++state) {
    const int color = in.Get<int32_t>();
    if (state < UIComponent::kNumStates) mColors[state] = color;
  }
}

void DuviTextComp::SetColorPreset(Symbol preset) {
  mColorPreset = preset;
  if (preset == kCustomColors) return;
  const DataArray* colors = FindPreset(preset);
  for (int state = 0; state < UIComponent::kNumStates; ++state) {
    mColors[state] = LookupStatePresetColor(state, colors);
  }
}

/// A preset is (name (state color) ...), with the states in their order.
int DuviTextComp::LookupStatePresetColor(int state, const DataArray* preset) {
  if (!preset) preset = FindPreset(mColorPreset);
  if (!preset) {
    mColorPreset = kDefaultColors;
    preset = FindPreset(mColorPreset);
  }
  const int entry = state + 1;
  if (!preset || entry >= preset->Size() || preset->Node(entry).Type() != kDataArray) return 0;
  return preset->Array(entry)->Int(1);
}

void DuviTextComp::SetColorProp(UIComponent::State state, int color) {
  mColorPreset = kCustomColors;
  mColors[state] = color;
}

void DuviTextComp::GetStateColor(UIComponent::State state, Vtn::Color& out) const {
  // A script can set any number as the state.
  const bool known = state >= 0 && state < UIComponent::kNumStates;
  out.Unpack(mColors[known ? state : UIComponent::kNormal]);
}

void DuviTextComp::Tint(RndMat* mat, UIComponent::State state) const {
  if (!mat) return;
  Vtn::Color color = mat->GetColor();
  GetStateColor(state, color);
  mat->SetColor(color);
}
