#pragma once

#include <memory>

#include "engine/char/outfit/ColorPalette.h"
#include "engine/ui/list/UIList.h"

/// A list of a palette's colours, each a patch of its resource's "color.mat". It is its own
/// provider, and lives in a panel's scene.
class DuviSwatch : public UIList, public ColorPalette::Listener {
 public:
  OBJ_CLASS_NAME("DuviSwatch")

  /// ColorPalette must have been registered.
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void PreLoad(BinStream& in) override;
  void DrawShowing() override;

  int NumData() const override { return static_cast<int>(Colors().size()); }
  String Text(int, int, Symbol) const override { return {}; }
  RndMat* Mat(int showing, int data, Symbol slot) const override;
  void GetColor(Vtn::Color& color, int showing, int data, Symbol slot, Symbol componentState,
                Symbol rowState, DataArray* def) const override;

  /// Null empties the list.
  void SetColors(ColorPalette* palette) { mPalette = palette; }
  const std::vector<Vtn::Color>& Colors() const;

 private:
  /// Has no colours, and stands in for a missing palette.
  static inline std::unique_ptr<ColorPalette> sDummyPalette;

  void PaletteChanged(ColorPalette& palette) override { SetColors(&palette); }
  /// The "colors" of the type's first slot, by draw state; or null.
  const DataArray* HighlightColors() const;

  ObjPtr<ColorPalette> mPalette{this};
};
