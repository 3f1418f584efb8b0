#pragma once

#include <deque>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"

class RndMesh;
class RndText;
class RndTransformable;

/// Draws a text or a mesh, and behind it fading copies where it has lately been. Lives in a scene.
class RndBlur : public RndDrawable {
 public:
  OBJ_CLASS_NAME("Blur")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void DrawShowing() override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;

  RndMesh* Mesh() const { return mMesh; }
  void SetMesh(RndMesh* mesh);
  /// The number of copies. Setting this or the rate starts the trail afresh.
  void SetLength(int length);
  /// The draws from one copy to the next.
  void SetRate(int rate);
  /// The newest copy's share of the material's alpha.
  void SetFalloff(float falloff) { mFalloff = falloff; }

 private:
  void DrawWithTrail(RndDrawable& drawable, RndTransformable& place, RndMat* mat);
  void Remember(const Transform& xfm);

  ObjPtr<RndMesh> mMesh{this};
  ObjPtr<RndText> mText{this};  ///< Takes precedence over the mesh.
  int mLength = 0;
  int mRate = 1;
  float mFalloff = 1;
  std::deque<Transform> mHistory;  ///< Newest first.
  int mCountdown = 1;              ///< Draws until the next transform is remembered.
};
