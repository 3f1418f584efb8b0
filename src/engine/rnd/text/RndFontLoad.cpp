// The font's scene record.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/os/MathStream.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

String PrintableAscii() {
  String chars('~' - ' ' + 1, 0);
  std::iota(chars.begin(), chars.end(), ' ');
  return chars;
}

bool IsLength(float value) { return std::isfinite(value) && value > 0; }

RndFont::KernInfo LoadPair(BinStream& in, int rev) {
  RndFont::KernInfo pair;
  if (rev >= 7) {
    const auto key = in.Get<int32_t>();
    pair = {static_cast<char>(key), static_cast<char>(key >> 8)};
  } else {
    in >> pair.first >> pair.second;
    if (rev < 6) in.Skip(2);
  }
  in >> pair.kerning;
  return pair;
}

}  // namespace

void RndFont::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 8) Vtn::Object::Load(in);
  LoadMat(in, rev);
  LoadCellSize(in, rev);
  const auto legacySize = in.Get<float>();
  in >> mBaseKerning;
  if (rev < 4 && legacySize != 0) mBaseKerning /= legacySize;
  mChars = rev >= 2 ? in.ReadString() : PrintableAscii();
  if (rev >= 5 && in.Get<bool>()) LoadKerning(in, rev);
  if (rev >= 9) {
    ObjPtr<RndFont> owner(this);
    owner.Load(in, false);
    SetTextureOwner(owner);
  }
  if (rev >= 11) in >> mMonospace;
  if (rev >= 15) in >> mPacked;
  if (rev >= 13) LoadAuthoredSize(in);
  if (rev >= 14) LoadCharInfos(in, rev);

  if (!IsLength(mCellSize.x) || !IsLength(mCellSize.y)) in.SetFailed("a font's cells have no size");
  if (in.Fail()) return;
  if (rev < 14) UpdateChars();
  if (rev < 16) SetKerning(GetKerning());
}

void RndFont::LoadMat(BinStream& in, int rev) {
  mMat.Load(in, false);
  if (rev != 10 && rev != 11) return;
  const String imageName = in.ReadName();
  if (!mMat && !imageName.empty()) mMat = RndMat::LookupOrCreateMat(imageName, Dir());
}

void RndFont::LoadCellSize(BinStream& in, int rev) {
  if (rev >= 4) {
    in >> mCellSize;
    return;
  }
  const float rows = rev >= 2 ? in.Get<float>() : in.Get<int32_t>();
  const float columns = rev >= 2 ? in.Get<float>() : in.Get<int32_t>();
  const RndTex* tex = ValidTexture();
  if (tex && rows != 0 && columns != 0) {
    mCellSize = {std::floor(tex->Width() / columns + 0.5f),
                 std::floor(tex->Height() / rows + 0.5f)};
  }
}

void RndFont::LoadKerning(BinStream& in, int rev) {
  constexpr int kLeastPairBytes = 6;
  std::vector<KernInfo> pairs(in.ReadCount(kLeastPairBytes));
  for (KernInfo& pair : pairs) pair = LoadPair(in, rev);
  if (rev >= 7) {
    StoreKerning(std::move(pairs));
  } else {
    SetKerning(std::move(pairs));
  }
}

/// The texture may have been resized since the cells were laid out in it.
void RndFont::LoadAuthoredSize(BinStream& in) {
  const auto width = in.Get<int32_t>();
  const auto height = in.Get<int32_t>();
  const RndTex* tex = ValidTexture();
  if (!tex) return;
  if (width != 0 && tex->Width() != 0) mCellSize.x *= static_cast<float>(tex->Width()) / width;
  if (height != 0 && tex->Height() != 0) mCellSize.y *= static_cast<float>(tex->Height()) / height;
}

void RndFont::LoadCharInfos(BinStream& in, int rev) {
  in >> mTexCellSize;
  for (CharInfo& info : mCharInfos) {
    in >> info.u >> info.v;
    info.width = std::max(0.0f, in.Get<float>());
    info.advance = rev >= 15 ? std::max(0.0f, in.Get<float>()) : info.width;
  }
}
