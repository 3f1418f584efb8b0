#pragma once

#include <memory>
#include <vector>

#include "engine/obj/ObjDirPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndMesh;

/// One line of text as solid geometry, centred along x. Its font is a scene with two meshes for
/// each character, named by its code in hexadecimal: "41.mesh" is drawn for A, and "41_box.mesh",
/// which must keep its vertices, is as wide as A advances. It lives in a scene.
class Label3d : public RndTransformable, public RndDrawable {
 public:
  OBJ_CLASS_NAME("Label3d")

  Label3d();
  ~Label3d() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  /// The copy keeps its font and glyphs until they are next updated.
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void DrawShowing() override;
  void Highlight() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  /// The sphere is fitted as the text is built.
  void UpdateSphere() override {}

  /// Builds the glyphs anew. Without a font or a text, the old ones stay.
  void UpdateText();
  void UpdateResource();

 private:
  /// Along x. Without vertices, `min` is the greater.
  static void FindBounds(float& min, float& max, const RndMesh& box);
  /// 0 for a box without vertices.
  static float BoxWidth(const RndMesh& box);

  String ShownText() const;
  /// Sets a character down at `x`, and returns how far it advances.
  float AddCharacter(unsigned char code, float x);
  RndMesh& AddGlyph(const RndMesh& pattern);
  void FitRow(float width);

  String mText;  ///< A localization token, or else the text itself.
  FilePath mResource;
  float mMaxWidth = 0;  ///< A wider row is squeezed; 0 for no limit.
  bool mAllCaps = false;
  // The most by which each glyph is moved at random, along y and z.
  float mJitterDepth = 0;
  float mJitterHeight = 0;

  ObjDirPtr<ObjectDir> mFont;
  /// The glyphs' parent, which carries the squeeze.
  std::unique_ptr<RndTransformable> mGlyphRoot;
  std::vector<std::unique_ptr<RndMesh>> mMeshes;
};
