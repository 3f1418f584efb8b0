#include "engine/synth/stream/WavReader.h"

#include <algorithm>

#include "engine/synth/stream/StandardStream.h"

WavReader::WavReader(File& file, StandardStream& stream)
    : mStream(stream), mFileStream(&file, /*littleEndian=*/true), mWave(mFileStream), mData(mWave) {
  if (!mWave.IsPcm16() || mWave.GetFormat().channels > kMaxChannels) {
    SetFailed("it is no WAVE file of 16-bit samples in one or two channels");
  }
}

void WavReader::Poll(float) {
  if (Fail()) return;
  if (!std::exchange(mFormatReported, true)) {
    mStream.InitInfo(mWave.GetFormat().channels, static_cast<int>(mWave.GetFormat().sampleRate));
  }
  while (OfferBuffer() && FillBuffer()) {
  }
}

void WavReader::Seek(int sample) {
  mPosition = std::clamp(sample, 0, mWave.NumSamples());
  mBufferBegin = mBufferEnd = 0;
}

bool WavReader::OfferBuffer() {
  while (mBufferBegin < mBufferEnd) {
    const int16_t* channels[] = {&mBuffer[0][mBufferBegin], &mBuffer[1][mBufferBegin]};
    const int taken = mStream.ConsumeData(channels, mBufferEnd - mBufferBegin, mPosition);
    if (taken == 0) return false;
    mBufferBegin += taken;
    mPosition += taken;
  }
  return true;
}

bool WavReader::FillBuffer() {
  if (Done() || !ReadsEnabled()) return false;
  const int channels = mWave.GetFormat().channels;
  const int frames = std::min(mWave.NumSamples() - mPosition, kBufferFrames);

  std::array<int16_t, kBufferFrames * kMaxChannels> interleaved;
  mData.Seek(mPosition * mWave.GetFormat().blockAlign);
  mData.ReadSamples(std::span(interleaved).first(frames * channels));
  if (mData.Fail()) {
    SetFailed("the file cannot be read");
    return false;
  }

  for (int channel = 0; channel < channels; ++channel) {
    for (int i = 0; i < frames; ++i) mBuffer[channel][i] = interleaved[i * channels + channel];
  }
  mBufferBegin = 0;
  mBufferEnd = frames;
  return true;
}
