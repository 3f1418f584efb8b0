#include "engine/rnd/texture/RndTex.h"

#include <array>
#include <bit>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/system/Debug.h"

namespace {

constexpr int kMaxBytes = 524272;
constexpr int kMaxMips = 6;
/// A record with a longer side is damaged.
constexpr int kMaxStoredSide = 8192;

bool IsPowerOf2(int side) { return side >= 0 && std::popcount(static_cast<unsigned>(side)) <= 1; }

const char* CheckDim(int side, RndTex::Type type, bool strict) {
  if (strict && !IsPowerOf2(side)) return "%s: dimensions are not power-of-2";
  if (strict && side > 1024) return "%s: dimensions greater than 1024";
  if (side > 2048) return "%s: dimensions greater than 2048";
  if (type == RndTex::kMovie && side % 16 != 0) return "%s: dimensions not multiple of 16";
  if (side < 0 || side % 8 != 0) return "%s: dimensions not multiple of 8";
  return nullptr;
}

}  // namespace

RndTex::RndTex() = default;
RndTex::~RndTex() = default;

void RndTex::PlatformBppOrder(std::string_view path, int& bpp, uint32_t& order) {
  const bool trueColor = Contains(path, "_norm");
  bpp = trueColor ? 32 : 4;
  order = trueColor ? RndBitmap::kTiled : RndBitmap::kTiledDxt1;
}

const char* RndTex::CheckSize(int width, int height, int bpp, int numMips, Type type, bool strict) {
  if (type == kDepthTarget || type == kEffectTarget || (type & kAnySize)) return nullptr;
  if (const char* problem = CheckDim(width, type, strict)) return problem;
  if (const char* problem = CheckDim(height, type, strict)) return problem;
  if (!RndBitmap::IsKnownBpp(bpp)) return "%s: invalid bpp";
  const int bytes = width * height * bpp / 8;
  if (bytes > kMaxBytes) return "%s: size over 524,272 bytes";
  if (bytes % 16 != 0) return "%s: size not multiple of 16 bytes";
  if (numMips > kMaxMips) return "%s: more than 6 mip levels";
  return nullptr;
}

bool RndTex::PowerOf2() const { return IsPowerOf2(mWidth) && IsPowerOf2(mHeight); }

void RndTex::SetBitmap(int width, int height, int bpp, Type type, bool useMips,
                       std::string_view path) {
  PresyncBitmap();
  mWidth = width;
  mHeight = height;
  mBpp = bpp;
  mType = type;
  mFile = {};
  mNumMips = 0;
  mBitmap.Reset();
  if (type & kBackBuffer) {
    mWidth = TheRnd->Width();
    mHeight = TheRnd->Height();
    mBpp = TheRnd->Bpp();
  } else if (type & kRendered) {
    if (useMips) CountTargetMips();
  } else if (!(type & kMovie) && !CheckSize(width, height, bpp, 0, type, false)) {
    CreateBlankBitmap(useMips, path);
  }
  SyncBitmap();
}

void RndTex::CountTargetMips() {
  for (int side = std::min(mWidth, mHeight); side > RndBitmap::kSmallestMipSide; side /= 2)
    ++mNumMips;
}

void RndTex::CreateBlankBitmap(bool useMips, std::string_view path) {
  uint32_t order = 0;
  PlatformBppOrder(path, mBpp, order);
  mBitmap.Create(mWidth, mHeight, 0, mBpp, order);
  if (useMips) mBitmap.GenerateMips();
  mNumMips = mBitmap.NumMips();
}

void RndTex::SetBitmap(const RndBitmap& bitmap, std::string_view path) {
  PresyncBitmap();
  AdoptShape(bitmap);
  mType = kRegular;
  mFile = {};
  if (CheckSize(mWidth, mHeight, mBpp, mNumMips, mType, false)) {
    mBitmap.Reset();
  } else {
    uint32_t order = 0;
    PlatformBppOrder(path, mBpp, order);
    mBitmap.Create(bitmap, mBpp, order);
  }
  SyncBitmap();
}

void RndTex::SetBitmap(std::unique_ptr<FileLoader> loader) {
  if (loader && !Contains(loader->Path(), "_keep")) {
    Warn("%s will not be included on a disc build", loader->Path().Str());
  }
  AdoptFile(std::move(loader));
}

void RndTex::SetBitmap(const FilePath& path) {
  SetBitmap(TheLoadMgr->AddLoader<FileLoader>(path, kLoadFront));
}

void RndTex::AdoptFile(std::unique_ptr<FileLoader> loader) {
  RndBitmap image = loader ? TakeImage(*loader) : RndBitmap();
  PresyncBitmap();
  mType = kRegular;
  mFile = loader ? loader->Path() : FilePath();
  mBitmap = std::move(image);
  AdoptShape(mBitmap);
  SyncBitmap();
}

RndBitmap RndTex::TakeImage(FileLoader& loader) {
  TheLoadMgr->PollUntilLoaded(&loader);
  RndBitmap image;
  if (!loader.Failed() && !image.Create(loader.GetBuffer())) {
    Warn("%s is a damaged image", loader.Path().Str());
  }
  return image;
}

void RndTex::AdoptShape(const RndBitmap& bitmap) {
  mWidth = bitmap.Width();
  mHeight = bitmap.Height();
  mBpp = bitmap.Bpp();
  mNumMips = bitmap.NumMips();
}

void RndTex::LockBitmap(RndBitmap& bitmap, int) {
  if (mBitmap.IsCompressed()) {
    bitmap.Create(mBitmap, 32, RndBitmap::kBlueFirst);
  } else {
    bitmap.CreateView(mBitmap);
  }
}

void RndTex::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void RndTex::PreLoad(BinStream& in) {
  in >> mRevision;
  if (mRevision >= 9) Vtn::Object::Load(in);
  mWidth = in.ReadInRange(0, kMaxStoredSide);
  mHeight = in.ReadInRange(0, kMaxStoredSide);
  in >> mBpp >> mFile;
  if (mRevision >= 10 && !TheLoadMgr->CacheMode() && !mFile.Empty()) {
    mLoader = std::make_unique<FileLoader>(mFile, CacheResource(mFile, this), kLoadFront);
  }
}

void RndTex::PostLoad(BinStream& in) {
  std::unique_ptr<FileLoader> loader = std::move(mLoader);
  if (mRevision >= 8) {
    in >> mMipMapK;
  } else if (mRevision >= 4) {
    mMipMapK = in.Get<int32_t>() / 16.0f;
  }
  LoadType(in);
  const bool useMips = mRevision >= 8 && in.Get<bool>();

  if (TheLoadMgr->CacheMode()) {
    PresyncBitmap();
    mBitmap.Load(in);
    mNumMips = mBitmap.NumMips();
    if (mType == kRegular && !mBitmap.Empty()) AdoptShape(mBitmap);
    SyncBitmap();
  } else if (!mFile.Empty() && mType == kRegular) {
    if (loader) TheLoadMgr->PollUntilLoaded(loader.get());
    if (loader && loader->Failed()) Warn("%s: %s not found", PathName(this), mFile.Str());
    AdoptFile(std::move(loader));
  } else {
    SetBitmap(mWidth, mHeight, mBpp, mType, useMips);
  }
}

void RndTex::LoadType(BinStream& in) {
  if (mRevision >= 7) {
    in >> mType;
  } else if (mRevision == 6) {
    constexpr std::array kTypes{kRegular, kRendered, kMovie, kBackBuffer, kFrontBuffer};
    const uint32_t index = in.Get<uint32_t>();
    if (index >= kTypes.size()) Warn("%s has the unknown type %d", PathName(this), index);
    mType = index < kTypes.size() ? kTypes[index] : kRegular;
  } else if (mRevision == 5) {
    mType = in.Get<bool>() ? kRendered : kRegular;
  }
}

void RndTex::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndTex*>(from);
  if (!source || (type == kCopyMerge && source->mType != mType)) return;
  if (type != kCopyMerge) mMipMapK = source->mMipMapK;

  PresyncBitmap();
  mType = source->mType;
  mWidth = source->mWidth;
  mHeight = source->mHeight;
  mBpp = source->mBpp;
  mFile = source->mFile;
  mNumMips = source->mNumMips;
  mBitmap.Create(source->mBitmap, source->mBitmap.Bpp(), source->mBitmap.Order());
  SyncBitmap();
}

DataNode RndTex::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndTex> kMessages{
      {"set_bitmap", &RndTex::OnSetBitmap},
      {"set_rendered",
       [](RndTex& tex) {
         tex.SetBitmap(tex.mWidth, tex.mHeight, tex.mBpp, tex.mType, tex.mNumMips > 0);
       }},
      {"file_path", [](RndTex& tex) { return tex.mFile.Str(); }},
      {"set_file_path", [](RndTex& tex, std::string_view path) { tex.mFile = FilePath(path); }},
      {"size_kb", [](RndTex& tex) { return int64_t{tex.mWidth} * tex.mHeight * tex.mBpp / 8192; }},
      {"tex_type", &RndTex::mType},
      {"save_bmp", &RndTex::OnSaveBmp},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void RndTex::OnSetBitmap(DataArray* msg) {
  if (msg->Size() == Message::kFirstArg + 1) return SetBitmap(FilePath(msg->Str(2)));
  SetBitmap(msg->Int(2), msg->Int(3), msg->Int(4), Type{msg->Int(5)}, msg->Bool(6));
}

void RndTex::OnSaveBmp(std::string_view path) {
  RndBitmap bitmap;
  LockBitmap(bitmap, kLockRead | kLockDecoded);
  bitmap.Create(bitmap, 32, RndBitmap::kBlueFirst);
  bitmap.SaveBmp(path);
  UnlockBitmap();
}

bool RndTex::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndTex> kProperties{
      {"width", &RndTex::Width},
      {"height", &RndTex::Height},
      {"bpp", &RndTex::Bpp},
      {"mip_map_k", &RndTex::mMipMapK},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
