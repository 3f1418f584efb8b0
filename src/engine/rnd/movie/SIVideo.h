#pragma once

#include <cstdint>
#include <span>
#include <vector>

class BinStream;

/// A short video whose frames are stored as a movie texture takes them. A plain value.
class SIVideo {
 public:
  void Reset() { *this = SIVideo(); }
  /// With `headerOnly`, leaves the stream at the first frame. Frames that the stream cannot hold
  /// fail it and leave the video reset.
  void Load(BinStream& in, bool headerOnly);

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  int NumFrames() const { return mNumFrames; }
  int Bpp() const { return mPixelFormat == kFourBitFormat ? 4 : 8; }
  /// In bytes.
  int64_t FrameSize() const { return int64_t{mWidth} * mHeight * Bpp() / 8; }
  /// Empty when only the header was loaded.
  std::span<const uint8_t> Frame(int index) const;

 private:
  static constexpr int kFourBitFormat = 8;

  void LoadHeader(BinStream& in);

  int mWidth = 0;
  int mHeight = 0;
  int mNumFrames = 0;
  int mPixelFormat = 0;
  std::vector<uint8_t> mFrames;
};
