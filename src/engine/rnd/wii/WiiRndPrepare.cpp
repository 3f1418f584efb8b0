// Drawing a scene ahead of time.

#include <set>

#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiMesh.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiTex.h"

namespace {

/// All vertices fall on one point, which is in view and covers no pixel.
constexpr gpu::Matrix44 kToOnePoint{{{}, {}, {}, {0, 0, 0, 1}}};

/// Draws each mesh and material of a scene and of those inside it once, on a surface of its own.
class Rehearsal {
 public:
  void Draw(ObjectDir* scene) {
    if (!scene || !mScenes.insert(scene).second) return;
    const auto* dir = dynamic_cast<const RndDir*>(scene);
    const RndEnvironScope lighting(dir ? dir->Env() : nullptr, nullptr);
    for (RndDrawable* drawable : ObjDirItr<RndDrawable>(scene, true)) DrawObject(*drawable);
    for (ObjectDir* inner : ObjDirItr<ObjectDir>(scene, true)) Draw(inner);
  }

 private:
  void DrawObject(RndDrawable& drawable) {
    if (auto* mesh = dynamic_cast<RndMesh*>(&drawable)) {
      if (!mMeshes.emplace(mesh->GeomOwner(), mesh->Mat()).second) return;
      TurnToSurface();
      TheWiiRnd->GPUMem().Begin(nullptr);
      return mesh->DrawShowing();
    }
    std::vector<RndMat*> mats;
    drawable.Mats(mats);
    const bool particles = dynamic_cast<RndParticleSys*>(&drawable);
    for (RndMat* mat : mats) {
      if (mat && mMats.emplace(mat, particles).second) DrawMat(*mat, particles);
    }
  }

  void DrawMat(RndMat& mat, bool particles) {
    if (auto* tex = dynamic_cast<WiiTex*>(mat.DiffuseTex())) tex->PrepareTarget();
    TurnToSurface();
    TheWiiRnd->Device().SetReflectNormals(false);
    if (particles) {
      WiiMat::SelectParticles(mat);
      TheWiiRnd->DrawQuad();
    } else {
      WiiMat::ForEachPass(mat, [] { TheWiiRnd->DrawQuad(); });
    }
  }

  void TurnToSurface() {
    if (TheWiiRnd->Device().Target() == &mSurface) return;
    TheWiiRnd->SetSurface(mSurface);
    TheWiiRnd->Device().SetProjection(kToOnePoint);
  }

  gpu::Surface mSurface{{1, 1}, gpu::Surface::Resolution::kScaled};
  std::set<const ObjectDir*> mScenes;
  std::set<std::pair<const RndMesh*, const RndMat*>> mMeshes;
  std::set<std::pair<const RndMat*, bool>> mMats;
};

}  // namespace

void WiiRnd::Prepare(ObjectDir* scene) {
  if (!mPreparing) return;
  Rehearsal rehearsal;
  rehearsal.Draw(scene);
  MakeCurrent();
}
