#include "engine/rnd/movie/RndTexMovie.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/wii/WiiTex.h"

DataNode RndTexMovie::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndTexMovie>::DispatchToBases<RndDrawable, RndPollable, Vtn::Object>(
      *this, msg, warn);
}

bool RndTexMovie::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndTexMovie> kProperties{
      {"output_texture", &RndTexMovie::mOutputTex, &RndTexMovie::BeginMovie},
      {"movie_file", [](RndTexMovie& self) { return self.mFile.RelativeToRoot(); },
       [](RndTexMovie& self, const String& file) { self.SetFile(FilePath(file)); }},
      {"loop", &RndTexMovie::mLoop},
      {"preload", &RndTexMovie::mPreload},
      {"draw_pre_clear", &RndTexMovie::mDrawPreClear, &RndTexMovie::UpdatePreClearState},
  };
  return kProperties.Sync<RndDrawable, Vtn::Object>(*this, value, path, index, op);
}

void RndTexMovie::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const RndTexMovie*>(from);
  if (!source) return;
  mOutputTex = source->mOutputTex;
  mLoop = source->mLoop;
  mPreload = source->mPreload;
  mFile = source->mFile;
  mDrawPreClear = source->mDrawPreClear;
  UpdatePreClearState();
}

void RndTexMovie::Save(BinStream& out) {
  constexpr int32_t kRevision = 2;
  constexpr int32_t kDrawableRevision = 3;
  out << kRevision;
  Vtn::Object::Save(out);
  out << kDrawableRevision << Showing() << GetSphere() << DrawOrder();
  Vtn::Object::Save(out);
  out << mOutputTex << mLoop << mPreload << mFile << mDrawPreClear;
}

void RndTexMovie::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  Vtn::Object::Load(in);  // The record holds it twice.
  mOutputTex.Load(in, false);
  in >> mLoop >> mPreload >> mFile;
  const DataNode otherFile = HandleType(Message("change_file"));
  if (otherFile.Type() == kDataString) mFile = FilePath(otherFile.Str());
  if (rev >= 2) in >> mDrawPreClear;

  UpdatePreClearState();
  if (mPreload) BeginMovie();
}

void RndTexMovie::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (!mOutputTex.Is(from)) return;
  mMovie.End();
  mOutputTex = dynamic_cast<WiiTex*>(to);
}

void RndTexMovie::DrawShowing() {
  if (!mDrawPreClear) DrawToTexture();
}

void RndTexMovie::Poll() {
  if (Showing() && mOutputTex && !mMovie.Poll()) mMovie.End();
}

void RndTexMovie::Enter() {
  RndPollable::Enter();
  if (!mPreload) BeginMovie();
}

void RndTexMovie::Exit() {
  RndPollable::Exit();
  if (!mPreload) mMovie.End();
}

void RndTexMovie::SetFile(const FilePath& file) {
  mFile = file;
  BeginMovie();
}

void RndTexMovie::BeginMovie() {
  mMovie.End();
  if (!Showing() || mFile.Empty() || !mOutputTex) return;
  mMovie.Begin(mFile, /*soundOff=*/false, mLoop, mPreload, /*fillWidth=*/false);
}

void RndTexMovie::DrawToTexture() {
  if (!mOutputTex || !mMovie.IsOpen()) return;
  mMovie.DrawNativeRes();
  mOutputTex->CopyContent(true);
}

void RndTexMovie::UpdatePreClearState() {
  if (mDrawPreClear) {
    TheRnd->AddPreClearDraw(this);
  } else {
    TheRnd->RemovePreClearDraw(this);
  }
}
