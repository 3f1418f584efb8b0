#include "engine/rnd/texture/RndMat.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/texture/Dxt1.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

/// The path by which a texture is made in true colour.
constexpr char kTrueColor[] = "_norm";

constexpr int kWordBytes = 4;
constexpr int kColorBytes = 16;

void SkipNames(BinStream& in, int count) {
  for (int i = 0; i < count; ++i) in.ReadName();
}

/// The image of a texture, which may be null, for as long as the lock lives.
class TexLock {
 public:
  TexLock(RndTex* tex, int flags) : mTex(tex) {
    if (mTex) mTex->LockBitmap(bitmap, flags);
  }
  TexLock(const TexLock&) = delete;
  ~TexLock() {
    if (mTex) mTex->UnlockBitmap();
  }

  RndBitmap bitmap;

 private:
  RndTex* mTex = nullptr;
};

bool HoldsTrueColor(RndTex* tex, int width, int height) {
  const TexLock lock(tex, RndTex::kLockRead);
  return lock.bitmap.Width() == width && lock.bitmap.Height() == height &&
         lock.bitmap.Order() == RndBitmap::kTiled && lock.bitmap.Bpp() == 32;
}

RndBitmap CompressedImage(RndTex* tex) {
  const TexLock lock(tex, RndTex::kLockRead);
  RndBitmap compressed;
  compressed.Create(lock.bitmap.Width(), lock.bitmap.Height(), 0, 4, RndBitmap::kTiledDxt1);
  FastDXT1Compress(lock.bitmap, compressed);
  return compressed;
}

}  // namespace

RndMat* RndMat::LookupOrCreateMat(std::string_view imageName, ObjectDir* dir) {
  const String base = FileGetBase(imageName);
  const String name = MakeString("%s.mat", base);
  if (RndMat* mat = dir->Find<RndMat>(name, false)) return mat;
  if (RndMat* mat = dir->Find<RndMat>(base, false)) return mat;
  return dir->New<RndMat>(name);
}

void RndMat::SetColor(float r, float g, float b) {
  mLook.color = {r, g, b, mLook.color.a};
  ColorChanged();
}

void RndMat::SetAlpha(float alpha) {
  mLook.color.a = alpha;
  ColorChanged();
}

void RndMat::SetDiffuseTex(RndTex* tex) {
  mDiffuseTex = tex;
  StateChanged();
}

void RndMat::MakeWhite() {
  mLook.useEnviron = mLook.prelit = false;
  mLook.color = {};
}

void RndMat::CompositeTwoColor() {
  if (!mLook.twoColor || !mCustomDiffuseMap || !mDiffuseTex) return;
  const TexLock pattern(mCustomDiffuseMap, RndTex::kLockRead);
  if (pattern.bitmap.Empty() || mCustomDiffuseMap.Get() == mDiffuseTex.Get()) return;
  const TexLock mask(mTwoColorMask, RndTex::kLockRead);

  const int width = pattern.bitmap.Width();
  const int height = pattern.bitmap.Height();
  if (!HoldsTrueColor(mDiffuseTex, width, height)) {
    mDiffuseTex->SetBitmap(width, height, 32, RndTex::kRegular, false, kTrueColor);
  }
  TexLock result(mDiffuseTex, RndTex::kLockWrite);
  if (result.bitmap.Empty()) return;
  ::CompositeTwoColor(pattern.bitmap, mask.bitmap, mLook.color1, mLook.color2, result.bitmap);
  SetColor(1, 1, 1);
}

void RndMat::FinalizeTwoColor() {
  SetColor(1, 1, 1);
  if (!mCustomDiffuseMap) return;
  delete mCustomDiffuseMap.Get();
  delete mTwoColorMask.Get();
  const RndBitmap compressed = CompressedImage(mDiffuseTex);
  if (!compressed.Empty()) mDiffuseTex->SetBitmap(compressed);
}

// The record has room for much that no back end draws; those fields are skipped.
void RndMat::Load(BinStream& in) {
  mDirty = kDirtyAll;
  const int rev = in.Get<int32_t>();
  if (rev >= 22) Vtn::Object::Load(in);
  if (rev >= 20) in >> mLook.blend;
  in >> mLook.color;
  if (rev >= 21) in >> mLook.useEnviron >> mLook.prelit;
  if (rev >= 15) in >> mLook.zMode;
  if (rev >= 17) in >> mLook.alphaCut;
  if (rev >= 38) in >> mLook.alphaThreshold;
  if (rev >= 17) in >> mLook.alphaWrite;
  if (rev >= 25) LoadTexturing(in, rev);
  if (rev >= 34) LoadTwoColor(in, rev);
  if (rev >= 36) LoadLighting(in, rev);
}

void RndMat::LoadTexturing(BinStream& in, int rev) {
  in >> mLook.texGen >> mLook.texWrap >> mLook.texXfm >> mDiffuseTex >> mNextPass;
  in >> mLook.intensify >> mLook.cull;
  in.Skip(kWordBytes + kColorBytes);
  SkipNames(in, 3);
  in >> mCustomDiffuseMap;
  SkipNames(in, 1);
  if (rev >= 26) in.Skip(1);
  if (rev >= 27) in.Skip(1);
  if (rev >= 28) in >> mLook.stencilMode;
  if (rev >= 29 && rev <= 40) in.Get<Symbol>();
  if (rev >= 33) SkipNames(in, 1);
}

void RndMat::LoadTwoColor(BinStream& in, int rev) {
  in >> mLook.twoColor >> mLook.color2;
  if (rev >= 35) in >> mTwoColorMask;
}

void RndMat::LoadLighting(BinStream& in, int rev) {
  in.Skip(2 * kWordBytes);
  if (rev >= 39) in.Skip(3 * kWordBytes);
  if (rev >= 39 && rev <= 41) {
    in.Skip(1 + kWordBytes + kColorBytes);
    SkipNames(in, 1);
  }
  if (rev < 43) return;
  mLook.pointLights = rev >= 45 ? in.Get<bool>() : in.Get<int32_t>() > 1;
  in >> mLook.projLights >> mLook.fog >> mLook.fadeOut;
  if (rev == 44 || rev == 45) in.Skip(1);
  if (rev >= 47) in >> mLook.colorAdjust;
}

void RndMat::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  mDirty = kDirtyAll;
  const auto* source = dynamic_cast<const RndMat*>(from);
  if (!source) return;
  if (type == kCopyMerge) {
    if (!mDiffuseTex != !source->mDiffuseTex) mDiffuseTex = source->mDiffuseTex;
    return;
  }
  mLook = source->mLook;
  mDiffuseTex = source->mDiffuseTex;
  mNextPass = source->mNextPass;
  mCustomDiffuseMap = source->mCustomDiffuseMap;
  mTwoColorMask = source->mTwoColorMask;
}

DataNode RndMat::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndMat> kMessages{
      {"allowed_next_pass", &RndMat::AllowedNextPasses},
      {"allowed_normal_map", &RndMat::AllowedNormalMaps},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

DataArrayPtr RndMat::AllowedNextPasses() {
  std::vector<RndMat*> passes;
  const auto isPass = [&](RndMat* mat) { return std::ranges::count(passes, mat) > 0; };
  for (RndMat* pass = this; pass && !isPass(pass); pass = pass->mNextPass) passes.push_back(pass);

  DataArrayPtr allowed = DataArray::Of({nullptr});
  if (mNextPass) allowed->Append(mNextPass.Target());
  for (RndMat* mat : ObjDirItr<RndMat>(Dir(), true)) {
    if (!isPass(mat)) allowed->Append(mat);
  }
  return allowed;
}

DataArrayPtr RndMat::AllowedNormalMaps() {
  DataArrayPtr allowed = DataArray::Of({nullptr});
  for (RndTex* tex : ObjDirItr<RndTex>(Dir(), true)) {
    if (Contains(FileGetBase(tex->File()), kTrueColor)) allowed->Append(tex);
  }
  return allowed;
}

bool RndMat::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  constexpr auto kState = &RndMat::StateChanged;
  static const PropertyTable<RndMat> kProperties{
      {"color", &RndMat::Setting<&Look::color>, &RndMat::ColorChanged},
      {"alpha", &RndMat::Alpha, &RndMat::SetAlpha},
      {"intensify", &RndMat::Setting<&Look::intensify>, kState},
      {"blend", &RndMat::Setting<&Look::blend>, kState},
      {"use_environ", &RndMat::Setting<&Look::useEnviron>, kState},
      {"z_mode", &RndMat::Setting<&Look::zMode>, kState},
      {"stencil_mode", &RndMat::Setting<&Look::stencilMode>, kState},
      {"tex_gen", &RndMat::Setting<&Look::texGen>, kState},
      {"tex_wrap", &RndMat::Setting<&Look::texWrap>, kState},
      {"tex_xfm", &RndMat::Setting<&Look::texXfm>, kState},
      {"diffuse_tex", &RndMat::mDiffuseTex, kState},
      {"prelit", &RndMat::Setting<&Look::prelit>, kState},
      {"alpha_cut", &RndMat::Setting<&Look::alphaCut>, kState},
      {"alpha_threshold", &RndMat::Setting<&Look::alphaThreshold>, kState},
      {"alpha_write", &RndMat::Setting<&Look::alphaWrite>, kState},
      {"cull", &RndMat::Setting<&Look::cull>, kState},
      {"custom_diffuse_map", &RndMat::mCustomDiffuseMap, kState},
      {"two_color", &RndMat::Setting<&Look::twoColor>, kState},
      {"two_color_mask", &RndMat::mTwoColorMask, kState},
      {"color2", &RndMat::Setting<&Look::color2>, kState},
      {"next_pass", &RndMat::mNextPass},
      {"point_lights", &RndMat::Setting<&Look::pointLights>},
      {"proj_lights", &RndMat::Setting<&Look::projLights>},
      {"fog", &RndMat::Setting<&Look::fog>},
      {"fade_out", &RndMat::Setting<&Look::fadeOut>},
      {"color_adjust", &RndMat::Setting<&Look::colorAdjust>},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
