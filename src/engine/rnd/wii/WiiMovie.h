#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/rnd/movie/RndMovie.h"
#include "engine/rnd/movie/SIVideo.h"

class File;

/// The movie of the back end. It copies each frame into its texture, from memory or from the file.
/// A streamed movie shows one half of its buffer while the next frame is read into the other.
class WiiMovie : public RndMovie {
 public:
  WiiMovie();
  ~WiiMovie() override;

  void SetFile(const FilePath& file, bool stream) override;
  void SetTex(RndTex* tex) override;
  void SetFrame(float frame, float blend) override;
  float EndFrame() override { return static_cast<float>(mVideo.NumFrames()); }

 private:
  static constexpr int kNoFrame = -1;

  bool OpenStream();
  bool LoadWhole();
  bool LoadVideo(BinStream& in);
  /// Where the next frame goes. Empty when the texture takes none.
  std::span<uint8_t> LoadingFrame() const;
  void Update(std::span<const uint8_t> frame);

  std::span<const uint8_t> StreamFrame(int frame);
  int StreamChunkSize() const;
  void StreamReadFinish();
  void StreamNextBuffer();
  void StreamRestart(int frame);

  SIVideo mVideo;
  int mShownFrame = kNoFrame;

  std::vector<uint8_t> mStreamBuffer;
  std::unique_ptr<File> mStreamFile;
  int mDataStart = 0;   ///< Where in the file the frames start.
  int mLoadOffset = 0;  ///< Where in the buffer the frame after the shown one goes.
};
