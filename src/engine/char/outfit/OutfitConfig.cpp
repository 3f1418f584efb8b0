#include "engine/char/outfit/OutfitConfig.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

constexpr int32_t kRevision = 3;

void ApplyOwner(Vtn::Object* owner) { dynamic_cast<OutfitConfig*>(owner)->Apply(); }

const Vtn::Color* FindColor(const ColorPalette* palette, int index) {
  return palette ? palette->FindColor(index) : nullptr;
}

void LoadOption(BinStream& in, int rev, ColorOption& option) {
  in >> option.colorIndex;
  option.mats.resize(in.ReadCount());
  for (MatOption& mat : option.mats) {
    in >> mat.mat >> mat.primaryPalette;
    if (rev >= 1) in >> mat.secondaryPalette;
    in >> mat.textures;
  }
}

void SaveOption(BinStream& out, const ColorOption& option) {
  out << option.colorIndex << static_cast<int32_t>(option.mats.size());
  for (const MatOption& mat : option.mats) {
    out << mat.mat << mat.primaryPalette << mat.secondaryPalette << mat.textures;
  }
}

}  // namespace

bool MatOption::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  constexpr auto kApply = [](MatOption& self) { ApplyOwner(self.mat.RefOwner()); };
  static const PropertyTable<MatOption> kProperties{
      {"mat", &MatOption::mat, kApply},
      {"primary_palette", &MatOption::primaryPalette, kApply},
      {"secondary_palette", &MatOption::secondaryPalette, kApply},
      {"textures", &MatOption::textures, kApply},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void MatOption::Apply(int colorIndex) const {
  if (!mat) return;
  if (const Vtn::Color* color = FindColor(primaryPalette, colorIndex)) {
    if (colorIndex < std::ssize(textures)) {
      mat->SetDiffuseTex(textures[colorIndex]);
    } else if (mat->TwoColor()) {
      mat->SetColor1(WithAlpha(*color, mat->Color1().a));
    } else {
      mat->SetColor(*color);
    }
  }
  if (const Vtn::Color* color = FindColor(secondaryPalette, colorIndex)) {
    mat->SetColor2(WithAlpha(*color, mat->Color2().a));
  }
}

bool ColorOption::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  constexpr auto kApply = [](ColorOption& self) { ApplyOwner(self.mats.Owner()); };
  static const PropertyTable<ColorOption> kProperties{
      {"color_index", &ColorOption::colorIndex, kApply},
      {"mats", &ColorOption::mats},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

ColorPalette* ColorOption::Palette() const {
  if (mats.empty()) return nullptr;
  const MatOption& first = mats.front();
  return first.primaryPalette ? first.primaryPalette : first.secondaryPalette;
}

void OutfitConfig::Init() { Register<ColorPalette, OutfitConfig>(); }

DataNode OutfitConfig::Handle(DataArray* msg, bool warn) {
  static const MessageTable<OutfitConfig> kMessages{
      {"apply", &OutfitConfig::Apply},
      {"randomize_colors", &OutfitConfig::Randomize},
      {"composite_colors", &OutfitConfig::CompositeColors},
      {"finalize_colors", &OutfitConfig::FinalizeColors},
  };
  return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool OutfitConfig::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<OutfitConfig> kProperties{
      {"colors", &OutfitConfig::mColors},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void OutfitConfig::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const OutfitConfig*>(from)) mColors = source->mColors;
}

void OutfitConfig::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << NumColors();
  for (const ColorOption& option : mColors) SaveOption(out, option);
}

void OutfitConfig::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  mColors.resize(in.ReadCount());
  for (ColorOption& option : mColors) LoadOption(in, rev, option);
  if (rev == 1) ObjPtrList<RndDir>(this).Load(in);
}

int OutfitConfig::ColorIndex(int option) const {
  return HasOption(option) ? mColors[option].colorIndex : -1;
}

ColorPalette* OutfitConfig::Palette(int option) const {
  return HasOption(option) ? mColors[option].Palette() : nullptr;
}

DataArrayPtr OutfitConfig::MakeColorConfig() const {
  DataArrayPtr config = DataArray::New(1 + NumColors());
  config->Node(0) = Symbol("colors");
  for (int option = 0; option < NumColors(); ++option)
    config->Node(1 + option) = ColorIndex(option);
  return config;
}

void OutfitConfig::Apply() {
  for (const ColorOption& option : mColors) {
    for (const MatOption& mat : option.mats) mat.Apply(option.colorIndex);
  }
}

void OutfitConfig::SetColorIndex(int option, int index) {
  if (HasOption(option)) mColors[option].colorIndex = index;
  Apply();
}

void OutfitConfig::Randomize() {
  for (ColorOption& option : mColors) {
    if (ColorPalette* palette = option.Palette()) {
      option.colorIndex = RandomInt(0, palette->NumColors());
    }
  }
  Apply();
}

void OutfitConfig::CompositeColors() {
  for (RndMat* mat : TwoColorMats()) mat->CompositeTwoColor();
}

void OutfitConfig::FinalizeColors() {
  for (RndMat* mat : TwoColorMats()) mat->FinalizeTwoColor();
}

std::vector<RndMat*> OutfitConfig::TwoColorMats() const {
  std::vector<RndMat*> mats;
  for (const ColorOption& option : mColors) {
    if (option.colorIndex < 0) continue;
    for (const MatOption& matOption : option.mats) {
      RndMat* mat = matOption.mat;
      if (mat && mat->TwoColor() && std::ranges::count(mats, mat) == 0) mats.push_back(mat);
    }
  }
  return mats;
}
