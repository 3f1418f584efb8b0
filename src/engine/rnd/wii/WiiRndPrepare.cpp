// Drawing a scene ahead of time.

#include <set>

#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiMesh.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/rnd/wii/WiiSplitPostProc.h"
#include "engine/rnd/wii/WiiTex.h"

namespace {

/// All vertices fall on one point, which is in view and covers no pixel.
constexpr gpu::Matrix44 kToOnePoint{{{}, {}, {}, {0, 0, 0, 1}}};

/// Draws each mesh and material of a scene and of those inside it once, on a surface of its own.
class Rehearsal {
 public:
  void Draw(ObjectDir* scene) {
    if (!scene || !mScenes.insert(scene).second) return;
    const RndEnvironScope lighting(FindEnv(*scene), nullptr);
    for (RndDrawable* drawable : ObjDirItr<RndDrawable>(scene, true)) DrawObject(*drawable);
    // Some are given to what the game makes later.
    for (RndMat* mat : ObjDirItr<RndMat>(scene, true)) DrawMatOnce(*mat, false);
    for (RndPostProc* settings : ObjDirItr<RndPostProc>(scene, true)) {
      TurnToSurface();
      TheWiiRnd->SplitPostProc().Prepare(*settings);
    }
    for (ObjectDir* inner : ObjDirItr<ObjectDir>(scene, true)) Draw(inner);
  }

 private:
  /// A scene without an environment of its own has its groups select one of those that it holds.
  static RndEnviron* FindEnv(ObjectDir& scene) {
    const auto* dir = dynamic_cast<const RndDir*>(&scene);
    if (dir && dir->Env()) return dir->Env();
    const ObjDirItr<RndEnviron> held(&scene, false);
    return held ? *held : nullptr;
  }

  void DrawObject(RndDrawable& drawable) {
    if (auto* mesh = dynamic_cast<RndMesh*>(&drawable)) {
      if (!mMeshes.emplace(mesh->GeomOwner(), mesh->Mat()).second) return;
      for (RndMat* mat = mesh->Mat(); mat && mMats.emplace(mat, false).second;)
        mat = mat->NextPass();
      TurnToSurface();
      TheWiiRnd->GPUMem().Begin(nullptr);
      return mesh->DrawShowing();
    }
    std::vector<RndMat*> mats;
    drawable.Mats(mats);
    const bool particles = dynamic_cast<RndParticleSys*>(&drawable);
    for (RndMat* mat : mats) {
      if (mat) DrawMatOnce(*mat, particles);
    }
  }

  void DrawMatOnce(RndMat& mat, bool particles) {
    if (!mMats.emplace(&mat, particles).second) return;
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
  WiiMat::SetDrawAll(true);
  Rehearsal rehearsal;
  rehearsal.Draw(scene);
  WiiMat::SetDrawAll(false);
  MakeCurrent();
}
