#include "engine/char/outfit/ColorPalette.h"

#include "engine/obj/MathProperties.h"
#include "engine/os/MathStream.h"

namespace {

constexpr int32_t kRevision = 1;

/// An entry of a palette of revision 0.
struct ColorSet {
  Vtn::Color primary;
  Vtn::Color secondary;
};

BinStream& operator>>(BinStream& in, ColorSet& set) { return in >> set.primary >> set.secondary; }

}  // namespace

bool ColorPalette::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ColorPalette> kProperties{
      {"colors", &ColorPalette::mColors, &ColorPalette::Sync},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void ColorPalette::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const ColorPalette*>(from)) mColors = source->mColors;
}

void ColorPalette::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mColors;
}

void ColorPalette::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  if (rev >= 1) {
    in >> mColors;
    return;
  }
  mColors.clear();
  for (const ColorSet& set : in.Get<std::vector<ColorSet>>()) mColors.push_back(set.primary);
}

void ColorPalette::Sync() {
  for (const ObjRef* ref : Refs()) {
    if (auto* listener = dynamic_cast<Listener*>(ref->RefOwner())) listener->PaletteChanged(*this);
  }
}
