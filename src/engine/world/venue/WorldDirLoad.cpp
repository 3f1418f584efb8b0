#include "engine/obj/DirLoader.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/venue/WorldDir.h"

namespace {

constexpr int kRevision = 17;
/// Before this a venue was a plain scene.
constexpr int kFirstPanelRevision = 4;

}  // namespace

void WorldDir::PreLoad(BinStream& in) {
  const int rev = mLoadRev = in.Get<int32_t>();
  mOldCharacterFiles.clear();
  if (rev > kRevision) return;
  if (rev >= 1 && rev <= 4) in.ReadName();
  if (rev >= 2) in >> mBlurGrow >> mBlurAlpha;
  if (rev >= 10) in >> mHudFile;
  if (rev >= 3 && rev <= 7) in >> mOldCharacterFiles;
  rev < kFirstPanelRevision ? RndDir::PreLoad(in) : PanelDir::PreLoad(in);
}

void WorldDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  if (rev > kRevision) return;
  rev < kFirstPanelRevision ? RndDir::PostLoad(in) : PanelDir::PostLoad(in);
  if (rev == 5) {
    ObjPtr<RndCam> cam(this);
    in >> cam;
    SetCam(cam);
  }
  for (const FilePath& file : std::exchange(mOldCharacterFiles, {})) LoadOldCharacter(in, file);
  LoadCameraPlacement(in, rev);
  if (rev >= 12) LoadOverrides(in, rev);
  if (rev >= 17) in >> mPerPixelHides >> mPerPixelShows;
}

/// Venues once listed their characters in their own record, rather than among their objects.
void WorldDir::LoadOldCharacter(BinStream& in, const FilePath& file) {
  const String name = in.ReadName();
  std::unique_ptr<Vtn::Object> object = NewObject(DirLoader::GetDirClass(file));
  auto* character = dynamic_cast<RndDir*>(object.get());
  if (!character || name.empty()) {
    return in.SetFailed(MakeString("no character can be made of \"%s\"", file.Str()));
  }
  object.release()->SetName(name, this);
  character->SetProxyFile(file, false);
  character->RndTransformable::Load(in);
  character->SetShowing(in.Get<bool>());
  character->SetDrawOrder(in.Get<float>());
  character->SetEnv(Find<RndEnviron>(in.ReadName(), false));
}

void WorldDir::LoadCameraPlacement(BinStream& in, int rev) {
  if (rev >= 11) {
    const auto xfm = in.Get<Transform>();
    if (Cam()) Cam()->SetLocalXfm(xfm);
  } else if (rev >= 7 && Cam()) {
    Cam()->RndTransformable::Load(in);
  }
}

void WorldDir::LoadOverrides(BinStream& in, int rev) {
  SyncOverrides(false);
  in >> mHideOverrides;
  if (rev == 12) {
    mBitmapOverrides.resize(in.ReadCount());
    for (BitmapOverride& bitmap : mBitmapOverrides) bitmap.LoadByFile(in, Dir());
  } else {
    in >> mBitmapOverrides;
  }
  if (rev >= 14) in >> mMatOverrides;
  if (rev >= 15) in >> mPresetOverrides;
  if (rev >= 16) in >> mCamShotOverrides;
  SyncOverrides(true);
}
