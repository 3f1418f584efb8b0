#include "engine/rnd/wii/WiiMovie.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/os/file/File.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/FileStream.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/rnd/wii/WiiTex.h"
#include "engine/system/Debug.h"

WiiMovie::WiiMovie() = default;

WiiMovie::~WiiMovie() = default;

void WiiMovie::SetFile(const FilePath& file, bool stream) {
  mStreamFile.reset();
  mStreamBuffer = {};
  mVideo.Reset();
  RndMovie::SetFile(file, stream);
  if (file.Empty() || !(stream ? OpenStream() : LoadWhole())) return;
  SetTex(Tex());
  SetFrame(0, 1);
}

bool WiiMovie::OpenStream() {
  mStreamFile = NewFile(CacheResource(GetFile(), this));
  if (!mStreamFile) {
    Warn("%s: %s not found", PathName(this), GetFile().Str());
    return false;
  }
  FileStream in(mStreamFile.get());
  if (!LoadVideo(in)) return false;
  mStreamBuffer.resize(mVideo.NumFrames() > 0 ? 2 * mVideo.FrameSize() : 0);
  mDataStart = mStreamFile->Tell();
  return true;
}

bool WiiMovie::LoadWhole() {
  const std::unique_ptr<FileLoader> loader = TakeLoader();
  if (!loader) return false;
  TheLoadMgr->PollUntilLoaded(loader.get());
  const std::vector<uint8_t> bytes = loader->GetBuffer();
  BufStream in(bytes);
  return !bytes.empty() && LoadVideo(in);
}

bool WiiMovie::LoadVideo(BinStream& in) {
  mVideo.Load(in, Streams());
  if (in.Fail()) Warn("%s: %s is damaged: %s", PathName(this), GetFile().Str(), in.FailReason());
  return !in.Fail();
}

void WiiMovie::SetTex(RndTex* tex) {
  constexpr int kPlaceholderSide = 16;
  RndMovie::SetTex(tex);
  mShownFrame = kNoFrame;
  if (!tex) return;
  if (mVideo.FrameSize() == 0 || mVideo.NumFrames() == 0) {
    return tex->SetBitmap(kPlaceholderSide, kPlaceholderSide, 32, RndTex::kRegular, false);
  }
  tex->SetBitmap(mVideo.Width(), mVideo.Height(), mVideo.Bpp(), RndTex::kMovie, false);
  if (LoadingFrame().empty()) {
    Warn("%s: the frames of %s do not fit a movie texture", PathName(this), GetFile().Str());
  }
}

std::span<uint8_t> WiiMovie::LoadingFrame() const {
  auto* tex = dynamic_cast<WiiTex*>(Tex());
  const std::span<uint8_t> frame = tex ? tex->GetMovieLoadingFramePtr() : std::span<uint8_t>();
  return std::ssize(frame) >= mVideo.FrameSize() ? frame : std::span<uint8_t>();
}

void WiiMovie::SetFrame(float frame, float blend) {
  RndMovie::SetFrame(frame, blend);
  const int count = mVideo.NumFrames();
  if (count == 0 || LoadingFrame().empty()) return;
  const int index = (int64_t{TruncateToInt(frame)} % count + count) % count;
  if (index == mShownFrame) return;
  Update(Streams() ? StreamFrame(index) : mVideo.Frame(index));
  mShownFrame = index;
}

void WiiMovie::Update(std::span<const uint8_t> frame) {
  std::ranges::copy(frame, LoadingFrame().begin());
  dynamic_cast<WiiTex&>(*Tex()).MovieSwapFrames();
}

std::span<const uint8_t> WiiMovie::StreamFrame(int frame) {
  if (mShownFrame == kNoFrame || frame != mShownFrame + 1) StreamRestart(frame);
  const auto bytes = std::span(mStreamBuffer).subspan(mLoadOffset, mVideo.FrameSize());
  StreamNextBuffer();
  return bytes;
}

int WiiMovie::StreamChunkSize() const {
  return std::clamp<int64_t>(mStreamFile->Size() - mStreamFile->Tell(), 0, mVideo.FrameSize());
}

void WiiMovie::StreamReadFinish() {
  for (int bytes = 0; !mStreamFile->ReadDone(bytes);) {
  }
}

void WiiMovie::StreamNextBuffer() {
  StreamReadFinish();
  mLoadOffset = mVideo.FrameSize() - mLoadOffset;
  mStreamFile->ReadAsync(mStreamBuffer.data() + mLoadOffset, StreamChunkSize());
}

void WiiMovie::StreamRestart(int frame) {
  StreamReadFinish();
  mStreamFile->Seek(
      std::min<int64_t>(mDataStart + frame * mVideo.FrameSize(), mStreamFile->Size()));
  mStreamFile->Read(mStreamBuffer.data(), StreamChunkSize());
  mLoadOffset = 0;
}
