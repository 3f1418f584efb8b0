#pragma once

#include <vector>

#include "engine/math/Color.h"
#include "engine/obj/Object.h"

/// The colours from which a player chooses, by index. Lives in a scene.
class ColorPalette : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("ColorPalette")

  /// What an object that refers to a palette implements in order to hear of its changes.
  class Listener {
   public:
    virtual ~Listener() = default;
    virtual void PaletteChanged(ColorPalette& palette) = 0;
  };

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  const std::vector<Vtn::Color>& Colors() const { return mColors; }
  int NumColors() const { return static_cast<int>(mColors.size()); }
  /// Null for an index outside the palette.
  const Vtn::Color* FindColor(int index) const {
    return index >= 0 && index < NumColors() ? &mColors[index] : nullptr;
  }

  /// Tells the listeners.
  void Sync();

 private:
  std::vector<Vtn::Color> mColors;
};
