#include "engine/rnd/movie/RndMovie.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/texture/RndTex.h"

RndMovie::RndMovie() = default;

RndMovie::~RndMovie() = default;

DataNode RndMovie::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndMovie>::DispatchToBases<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

bool RndMovie::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndMovie> kProperties{
      {"movie_file", [](RndMovie& self) { return self.mFile.RelativeToRoot(); },
       [](RndMovie& self, const String& file) { self.SetFile(FilePath(file), self.mStream); }},
      {"stream", &RndMovie::mStream,
       [](RndMovie& self, bool stream) { self.SetFile(self.mFile, stream); }},
      {"loop", &RndMovie::mLoop},
      {"tex", &RndMovie::mTex, &RndMovie::SetTex},
  };
  return kProperties.Sync<RndAnimatable>(*this, value, path, index, op);
}

void RndMovie::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndMovie*>(from);
  if (!source) return;
  mLoop = source->mLoop;
  mTex = source->mTex;
  SetFile(source->mFile, source->mStream);
}

void RndMovie::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void RndMovie::PreLoad(BinStream& in) {
  in >> mRevision;
  if (mRevision >= 7) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  in >> mFile;
  if (mRevision >= 4) mTex.Load(in, false);
  if (mRevision >= 5) in >> mStream;
  if (mRevision >= 8 && !mStream) mLoader = TakeLoader();
}

void RndMovie::PostLoad(BinStream& in) {
  if (mRevision >= 6) in >> mLoop;
  if (mRevision == 5) mLoop = !mStream;
  SetFile(mFile, mStream);
  mLoader.reset();
}

void RndMovie::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mTex.Is(from)) SetTex(dynamic_cast<RndTex*>(to));
}

void RndMovie::SetFile(const FilePath& file, bool stream) {
  mFile = file;
  mStream = stream;
}

void RndMovie::SetTex(RndTex* tex) { mTex = tex; }

std::unique_ptr<FileLoader> RndMovie::TakeLoader() {
  return mLoader ? std::move(mLoader) : TheLoadMgr->AddLoader<FileLoader>(mFile, kLoadFront);
}
