#pragma once

#include <vector>

#include "engine/char/outfit/ColorPalette.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndPollable.h"

class RndMat;
class RndTex;

/// A material that follows a colour option, and where it takes its colours from.
struct MatOption {
  explicit MatOption(Vtn::Object* owner)
      : mat(owner), primaryPalette(owner), secondaryPalette(owner), textures(owner) {}

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// What a palette is too short for stays as it is.
  void Apply(int colorIndex) const;

  ObjPtr<RndMat> mat;
  ObjPtr<ColorPalette> primaryPalette;
  ObjPtr<ColorPalette> secondaryPalette;  ///< For the second colour of a two-colour material.
  ObjVector<ObjPtr<RndTex>> textures;     ///< Each stands in for the primary colour of its index.
};

/// One choice that an outfit offers.
struct ColorOption {
  explicit ColorOption(Vtn::Object* owner) : mats(owner) {}

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// What the player is shown to choose from, or null.
  ColorPalette* Palette() const;

  int colorIndex = 0;  ///< A negative one leaves the materials alone.
  ObjList<MatOption> mats;
};

/// The colour options of an outfit. Lives in the outfit's scene as "<category>.cfg", and changes
/// the materials only when asked.
class OutfitConfig : public RndPollable, public ColorPalette::Listener {
 public:
  OBJ_CLASS_NAME("OutfitConfig")

  /// Registers this class and ColorPalette.
  static void Init();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  /// The number of options. One outside them has the index -1 and no palette.
  int NumColors() const { return static_cast<int>(mColors.size()); }
  int ColorIndex(int option) const;
  ColorPalette* Palette(int option) const;
  /// (colors index ...)
  DataArrayPtr MakeColorConfig() const;

  /// Writes the chosen colours and textures into the materials.
  void Apply();
  /// These two also apply.
  void SetColorIndex(int option, int index);
  void Randomize();

  /// A two-colour material shows new colours only once it has been composited.
  void CompositeColors();
  /// Frees what compositing needs, after which the colours cannot change.
  void FinalizeColors();

 private:
  void PaletteChanged(ColorPalette&) override { Apply(); }
  bool HasOption(int option) const { return option >= 0 && option < NumColors(); }
  /// Those of the options in use, each once.
  std::vector<RndMat*> TwoColorMats() const;

  ObjVector<ColorOption> mColors{this};
};
