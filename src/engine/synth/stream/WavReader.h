#pragma once

#include <array>

#include "engine/os/stream/FileStream.h"
#include "engine/synth/stream/StreamReader.h"
#include "engine/synth/stream/WaveFile.h"

class StandardStream;

/// Reads a WAVE file of 16-bit samples in one or two channels. There is nothing to decode, so it
/// ignores the time budget.
class WavReader : public StreamReader {
 public:
  WavReader(File& file, StandardStream& stream);

  void Poll(float budgetMs) override;
  void Seek(int sample) override;
  bool Done() const override { return mPosition == mWave.NumSamples(); }

 private:
  static constexpr int kMaxChannels = 2;
  static constexpr int kBufferFrames = 4096;

  /// Answers whether the buffer is now empty.
  bool OfferBuffer();
  bool FillBuffer();

  StandardStream& mStream;
  FileStream mFileStream;
  WaveFile mWave;
  WaveFileData mData;
  bool mFormatReported = false;

  int mPosition = 0;  ///< In the file: the next frame for the stream.
  std::array<std::array<int16_t, kBufferFrames>, kMaxChannels> mBuffer{};
  int mBufferBegin = 0;
  int mBufferEnd = 0;
};
