#include "engine/rnd/movie/SIVideo.h"

#include "engine/os/BinStream.h"

void SIVideo::Load(BinStream& in, bool headerOnly) {
  Reset();
  LoadHeader(in);
  // A streamed video may end early, but not before its first frame.
  const int framesNeeded = headerOnly ? mNumFrames > 0 : mNumFrames;
  const int bytes = in.CheckCount(framesNeeded * FrameSize());
  if (!headerOnly) {
    mFrames.resize(bytes);
    in.Read(mFrames.data(), bytes);
  }
  if (in.Fail()) Reset();
}

void SIVideo::LoadHeader(BinStream& in) {
  constexpr int32_t kMagic = 0x5349565F;  // "SIV_"
  constexpr int kUnusedOldFields = 5;
  constexpr int kMaxSide = UINT16_MAX;

  // The old form has no magic and starts with the width.
  const bool isOld = in.Get<int32_t>() != kMagic;
  in.Skip(isOld ? -4 : 4);
  mWidth = in.ReadInRange(0, kMaxSide);
  mHeight = in.ReadInRange(0, kMaxSide);
  mNumFrames = in.ReadInRange(0, INT32_MAX);
  mPixelFormat = isOld ? kFourBitFormat : in.Get<int32_t>();
  if (isOld) in.Skip(kUnusedOldFields * sizeof(int32_t));
}

std::span<const uint8_t> SIVideo::Frame(int index) const {
  if (mFrames.empty() || index < 0 || index >= mNumFrames) return {};
  return std::span(mFrames).subspan(index * FrameSize(), FrameSize());
}
