#include "engine/rnd/text/RndFont.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

constexpr char kNoBreakSpace = '\xA0';
constexpr float kEmptyCellWidth = 0.25f;
constexpr float kSpacesPerTab = 3;

/// The first column that has ink between two rows, going from `from` towards `to`; or else `to`.
int NonTransparentColumn(const RndBitmap& bitmap, int from, int to, int firstRow, int endRow) {
  for (int x = from; x != to; x += to > from ? 1 : -1) {
    for (int y = firstRow; y < endRow; ++y) {
      if (bitmap.PixelColor(x, y).a != 0) return x;
    }
  }
  return to;
}

}  // namespace

RndFont::RndFont() { mTextureOwner = this; }

DataNode RndFont::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndFont> kMessages{
      {"mat", &RndFont::Mat},
      {"texture_owner", &RndFont::TextureOwner},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool RndFont::SyncProperty(DataNode&, DataArray* path, int index, PropOp) {
  return index == path->Size();
}

void RndFont::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndFont*>(from);
  if (!source) return;
  mMat = source->mMat;
  mCellSize = source->mCellSize;
  mTexCellSize = source->mTexCellSize;
  mChars = source->mChars;
  mMonospace = source->mMonospace;
  mPacked = source->mPacked;
  mCharInfos = source->mCharInfos;

  RndFont* owner = source->mTextureOwner;
  if (type == kCopyShallow || (type == kCopyMerge && !source->OwnsTexture())) {
    SetTextureOwner(owner);
  } else {
    SetTextureOwner(this);
    mBaseKerning = owner->mBaseKerning;
    SetKerning(owner->GetKerning());
  }
}

void RndFont::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (!mTextureOwner.Is(from)) return;
  const auto* font = dynamic_cast<RndFont*>(to);
  SetTextureOwner(font ? font->TextureOwner() : nullptr);
}

void RndFont::SetTextureOwner(RndFont* owner) {
  const RndFont* last = owner;
  while (last && last != this && !last->OwnsTexture()) last = last->mTextureOwner;
  mTextureOwner = last && last != this ? owner : this;
}

RndTex* RndFont::ValidTexture() const { return mMat ? mMat->DiffuseTex() : nullptr; }

bool RndFont::CharDefined(char c) const {
  const CharInfo& info = mTextureOwner->Info(c);
  return info.u != 0 || info.v != 0 || info.advance != 0;
}

void RndFont::GetTexCoords(char c, Vector2& topLeft, Vector2& bottomRight) const {
  if (!OwnsTexture()) return mTextureOwner->GetTexCoords(c, topLeft, bottomRight);
  const CharInfo& info = Info(c);
  topLeft = {info.u, info.v};
  bottomRight = {info.u + info.width * mTexCellSize.x, info.v + mTexCellSize.y};
}

float RndFont::Kerning(char first, char second) const {
  if (!OwnsTexture()) return mTextureOwner->Kerning(first, second);
  if (first == 0 || second == 0 || mMonospace) return 0;
  const auto pair = mKerningByKey.find(KerningKey(first, second));
  return pair == mKerningByKey.end() ? mBaseKerning : pair->second + mBaseKerning;
}

void RndFont::SetKerning(std::vector<KernInfo> pairs) {
  std::erase_if(pairs, [this](const KernInfo& pair) {
    return !CharDefined(pair.first) || !CharDefined(pair.second);
  });
  StoreKerning(std::move(pairs));
}

void RndFont::StoreKerning(std::vector<KernInfo> pairs) {
  mPairs = std::move(pairs);
  mKerningByKey.clear();
  for (const auto& [first, second, kerning] : mPairs) {
    mKerningByKey[KerningKey(first, second)] = kerning;
  }
}

void RndFont::UpdateChars() {
  RndTex* tex = ValidTexture();
  if (mPacked) {
    if (tex) SetBitmapSize(mCellSize, tex->Width(), tex->Height());
    return;
  }
  if (mChars.starts_with(kNoBreakSpace)) mChars.front() = ' ';
  mCharInfos.fill({});
  if (!tex) return;

  RndBitmap bitmap;
  tex->LockBitmap(bitmap, RndTex::kLockRead | RndTex::kLockDecoded);
  if (bitmap.Pixels() && !bitmap.Empty()) {
    MeasureCells(bitmap);
    SetBitmapSize(mCellSize, bitmap.Width(), bitmap.Height());
  }
  tex->UnlockBitmap();
}

void RndFont::SetBitmapSize(const Vector2& cellSize, int width, int height) {
  mCellSize = cellSize;
  mTexCellSize = {cellSize.x / width, cellSize.y / height};
  UpdateBlanks();
}

void RndFont::MeasureCells(const RndBitmap& bitmap) {
  Vector2 cell;
  for (size_t i = 0; i < mChars.size(); ++i) {
    if (cell.x + mCellSize.x > bitmap.Width()) cell = {0, cell.y + mCellSize.y};
    if (cell.y + mCellSize.y > bitmap.Height()) return mChars.resize(i);
    SetCharInfo(Info(mChars[i]), bitmap, cell);
    cell.x += mCellSize.x;
  }
}

void RndFont::SetCharInfo(CharInfo& info, const RndBitmap& bitmap, const Vector2& cell) const {
  float left = cell.x;
  float width = 1;
  if (!mMonospace) {
    const int start = TruncateToInt(cell.x);
    const int end = std::min(TruncateToInt(cell.x + mCellSize.x), bitmap.Width());
    const int top = TruncateToInt(cell.y);
    const int bottom = TruncateToInt(cell.y + mCellSize.y);
    const int inkLeft = NonTransparentColumn(bitmap, start, end, top, bottom);
    const int inkWidth =
        NonTransparentColumn(bitmap, end - 1, start - 1, top, bottom) - inkLeft + 1;
    if (inkWidth > 0) left = inkLeft;
    width = inkWidth > 0 ? inkWidth / mCellSize.x : kEmptyCellWidth;
  }
  info = {left / bitmap.Width(), cell.y / bitmap.Height(), width, width};
}

void RndFont::UpdateBlanks() {
  Info(' ').width = 0;
  Info('\t') = Info(' ');
  Info('\t').advance *= kSpacesPerTab;
}
