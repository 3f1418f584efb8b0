#pragma once

#include <vector>

#include "engine/math/Color.h"
#include "engine/rnd/scene/RndDir.h"

class RndCam;
class RndMat;

/// A scene that composes a picture, such as a logo, from layers. A layer is one material of the
/// scene, whose colour, opacity and image scripts choose through the property "layers". Each change
/// makes the texture renderers that draw this scene draw it again.
class LayerDir : public RndDir {
 public:
  OBJ_CLASS_NAME("LayerDir")

  struct Layer {
    explicit Layer(Vtn::Object* owner) : mat(owner), colorPalette(owner), proxy(owner) {}

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Load(BinStream& in, int rev);

    String name;
    ObjPtr<RndMat> mat;
    bool active = true;
    bool layerOptional = false;  ///< For scripts.

    bool allowColor = true;
    Vtn::Color color;
    /// Its property "colors" is an array of 0xBBGGRR.
    ObjPtr<Vtn::Object> colorPalette;
    int colorIdx = 0;

    bool allowAlpha = false;
    float alpha = 1;  ///< From alphaMin at 0 to alphaMax at 1.
    float alphaMin = 0;
    float alphaMax = 1;

    String bitmap;  ///< The base name of a file in bitmapList.
    std::vector<FilePath> bitmapList;
    /// A scene that the layer plays instead of showing a bitmap.
    ObjPtr<RndDir> proxy;
  };

  /// The orthographic camera that all of them draw with.
  static inline RndCam* sCam = nullptr;

  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  /// Leaves the layers alone.
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void DrawShowing() override;
  RndCam* CamOverride() override { return mUseFreeCam ? nullptr : sCam; }

  /// Applies a layer to its material. With `fromIndex` it first takes its palette's colour.
  void RefreshLayer(Layer& layer, bool fromIndex);
  void RandomizeColors();

 private:
  void LoadLayers(BinStream& in, int rev);
  void RefreshPicture(const Layer& layer);
  void RenderAgain();
  /// The base names that the layer which an editor has selected can choose from.
  DataArrayPtr GetBitmapList();

  ObjList<Layer> mLayers{this};
  bool mUseFreeCam = false;
  int mLoadRev = 0;
};
