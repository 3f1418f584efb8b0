#pragma once

#include "engine/rnd/anim/KeyAnimator.h"

class RndMesh;

/// A key has a value for each vertex, from the first; vertices beyond its end are left alone.
struct MeshAnimKeys {
  Keys<std::vector<Vector3>> points;
  Keys<std::vector<Vector2>> texCoords;
  Keys<std::vector<Vtn::Color>> colors;
};

/// Animates the vertices of a mutable mesh. Lives in a scene.
class RndMeshAnim : public KeyAnimator<RndMeshAnim, MeshAnimKeys> {
 public:
  OBJ_CLASS_NAME("MeshAnim")

  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mMesh.Target(); }

 private:
  ObjPtr<RndMesh> mMesh{this};
};
