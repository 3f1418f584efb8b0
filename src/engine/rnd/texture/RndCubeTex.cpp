#include "engine/rnd/texture/RndCubeTex.h"

#include <algorithm>

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/texture/RndTex.h"

RndCubeTex::RndCubeTex() = default;
RndCubeTex::~RndCubeTex() = default;

void RndCubeTex::SetBitmap(CubeFace face, const FilePath& path) {
  mFaces[face].file = path;
  mFaces[face].loader = TheLoadMgr->AddLoader<FileLoader>(path, kLoadFront);
  FinishLoading(mFaces[face]);
}

void RndCubeTex::FinishLoading(Face& face) {
  const std::unique_ptr<FileLoader> loader = std::move(face.loader);
  face.bitmap = loader ? RndTex::TakeImage(*loader) : RndBitmap();
  if (face.bitmap.Width() != face.bitmap.Height()) face = {};
  Update();
}

bool RndCubeTex::FacesMakeCube() const {
  const RndBitmap& first = mFaces[0].bitmap;
  if (first.Empty() || RndTex::CheckSize(first.Width(), first.Width(), first.Bpp(), first.NumMips(),
                                         RndTex::kRegular, false)) {
    return false;
  }
  return std::ranges::all_of(mFaces, [&](const Face& face) {
    return face.bitmap.Width() == first.Width() && face.bitmap.Bpp() == first.Bpp() &&
           face.bitmap.Order() == first.Order() && face.bitmap.NumMips() == first.NumMips();
  });
}

void RndCubeTex::Update() {
  if (!FacesMakeCube()) return Reset();
  const RndBitmap& first = mFaces[0].bitmap;
  mWidth = first.Width();
  mBpp = first.Bpp();
  mNumMips = first.NumMips();
  Sync();
}

void RndCubeTex::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void RndCubeTex::PreLoad(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mWidth >> mBpp;
  for (Face& face : mFaces) {
    in >> face.file;
    if (TheLoadMgr->CacheMode()) continue;
    face.loader = TheLoadMgr->AddLoader<FileLoader>(face.file, kLoadFront);
  }
}

void RndCubeTex::PostLoad(BinStream& in) {
  in.Skip(1);
  for (Face& face : mFaces) {
    if (TheLoadMgr->CacheMode()) {
      face.bitmap.Load(in);
      Update();
    } else if (!face.file.Empty()) {
      FinishLoading(face);
    }
  }
}

void RndCubeTex::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndCubeTex*>(from)) {
    mWidth = source->mWidth;
    mBpp = source->mBpp;
    mNumMips = source->mNumMips;
    for (int i = 0; i < kNumFaces; ++i) {
      const RndBitmap& bitmap = source->mFaces[i].bitmap;
      mFaces[i].file = source->mFaces[i].file;
      mFaces[i].bitmap.Create(bitmap, bitmap.Bpp(), bitmap.Order());
    }
  }
  Update();
}

template <RndCubeTex::CubeFace kFace>
bool RndCubeTex::SyncFace(DataNode& value, DataArray* path, int, PropOp op) {
  if (op == kPropSet) {
    SetBitmap(kFace, FilePath(value.Str(path)));
  } else {
    value = mFaces[kFace].file.RelativeToRoot();
  }
  return true;
}

bool RndCubeTex::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndCubeTex> kProperties{
      {"right", &RndCubeTex::SyncFace<kRight>}, {"left", &RndCubeTex::SyncFace<kLeft>},
      {"top", &RndCubeTex::SyncFace<kTop>},     {"bottom", &RndCubeTex::SyncFace<kBottom>},
      {"front", &RndCubeTex::SyncFace<kFront>}, {"back", &RndCubeTex::SyncFace<kBack>},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
