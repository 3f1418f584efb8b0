// A composite character's scene record, and its copy.

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/ColorPalette.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

constexpr int kRevision = 18;
/// About as many objects as a full set of outfits brings.
constexpr int kOutfitObjects = 260;

std::optional<float> TakeNumber(TypeProps& props, Symbol key) {
  const DataNode* value = props.KeyValue(key);
  if (!value) return std::nullopt;
  const float number = value->Float();
  props.ClearKeyValue(key);
  return number;
}

}  // namespace

void CompositeCharacter::Copy(const Vtn::Object* from, CopyType type) {
  Character::Copy(from, type);
  const auto* source = dynamic_cast<const CompositeCharacter*>(from);
  if (!source) return;
  mSkinColorIndex = source->mSkinColorIndex;
  mSkinColorPalette = source->mSkinColorPalette;
  mSkinTattooPalette = source->mSkinTattooPalette;
  mEyeColorIndex = source->mEyeColorIndex;
  mEyeColorPalette = source->mEyeColorPalette;
  mEyebrowColorIndex = source->mEyebrowColorIndex;
  mState = source->mState;
  mGender = source->mGender;
  mFrozen = source->mFrozen;
  mPrefabName = source->mPrefabName;
  mSkinShader = source->mSkinShader;
  SetWeight(source->mWeight);
  SetHeight(source->mHeight);
}

void CompositeCharacter::Save(BinStream& out) {
  out << kRevision;
  Character::Save(out);
  out << mFrozen << mClipMode << mSkinColorIndex << mSkinColorPalette << mEyeColorIndex
      << mEyeColorPalette << mEyebrowColorIndex << StateWith(kCharSideMask, 0) << mGender
      << mSkinTattooPalette << mSkinShader << mPrefabName << mHeight << mWeight;
}

void CompositeCharacter::PreLoad(BinStream& in) {
  in >> mRevision;
  Character::PreLoad(in);
  if (!IsProxy()) Reserve(2 * (NumObjects() + kOutfitObjects));
}

void CompositeCharacter::PostLoad(BinStream& in) {
  if (mOutfitLoader) mOutfitLoader->WaitUntilLoaded();
  Character::PostLoad(in);
  if (mRevision >= 3) {
    mFrozen = mRevision >= 10 && in.Get<bool>();
    LoadClipMode(in);
    if (!IsProxy() || mRevision >= 17) LoadAppearance(in);
  }
  if (mRevision >= 15) {
    const auto prefab = in.Get<Symbol>();
    if (!gLoadingProxyFromDisk) mPrefabName = prefab;
  }
  LoadShape(in);
}

void CompositeCharacter::LoadClipMode(BinStream& in) {
  if (mRevision < 10) return;
  int mode = mRevision >= 12 ? in.Get<int32_t>() : kClipsNone;
  // Revision 13 put a new mode in after the shell's.
  if (mRevision == 12 && mode > kClipsShell && mode < INT32_MAX) ++mode;
  if (!gLoadingProxyFromDisk) mClipMode = ClipMode{mode};
}

void CompositeCharacter::LoadAppearance(BinStream& in) {
  // What a holding scene names lies in the character's own file, which has not loaded yet.
  const bool warn = !IsProxy();
  in >> mSkinColorIndex;
  mSkinColorPalette.Load(in, warn);
  if (mRevision >= 6) {
    in >> mEyeColorIndex;
    mEyeColorPalette.Load(in, warn);
  }
  if (mRevision >= 9) in >> mEyebrowColorIndex;
  LoadState(in);
  mGender = mRevision >= 5 ? in.Get<Symbol>() : "male";
  if (mRevision >= 8) mSkinTattooPalette.Load(in, warn);
  if (mRevision == 14) in >> mPrefabName;
  if (mRevision >= 16) mSkinShader.Load(in, warn);
}

void CompositeCharacter::LoadState(BinStream& in) {
  if (mRevision <= 3) {
    mState = kCharRocker;
  } else if (mRevision <= 6) {
    mState |= in.Get<uint32_t>();
  } else {
    in >> mState;
    if (mRevision <= 10) mState |= GetAttitude() ? kCharSlow : kCharSlow | kCharBanger;
  }
}

void CompositeCharacter::LoadShape(BinStream& in) {
  if (mRevision < 18) {
    SetHeight(TakeNumber(GetTypeProps(), "height").value_or(mHeight));
    SetWeight(TakeNumber(GetTypeProps(), "weight").value_or(mWeight));
    return;
  }
  const auto height = in.Get<float>();
  const auto weight = in.Get<float>();
  if (gLoadingProxyFromDisk) return;
  SetHeight(height);
  SetWeight(weight);
}
