#include "engine/synth/stream/BinkReader.h"

#include <algorithm>
#include <array>

#include "engine/synth/stream/StandardStream.h"
#include "platform/movie/MovieAudio.h"

using platform::MovieAudio;

BinkReader::BinkReader(File& file, StandardStream& stream)
    : mStream(stream), mSource(file), mAudio(MovieAudio::Open(mSource)) {
  if (!mAudio) SetFailed("it is no movie whose sound can be played");
}

BinkReader::~BinkReader() = default;

void BinkReader::Poll(float) {
  if (Fail()) return;
  if (mAudio->NumTracks() == 0) mDone = true;
  if (mDone) return;
  if (!std::exchange(mFormatReported, true)) {
    mStream.InitInfo(mAudio->NumTracks(), mAudio->SampleRate());
  }
  if (!OfferBlock()) return;
  DecodeBlock();
  OfferBlock();
}

void BinkReader::Seek(int sample) {
  if (Fail()) return;
  mAudio->Seek(std::max(sample, 0));
  mPending = 0;
  mDone = false;
}

bool BinkReader::OfferBlock() {
  while (mPending > 0) {
    std::array<const int16_t*, MovieAudio::kMaxTracks> tracks{};
    for (int i = 0; i < mAudio->NumTracks(); ++i)
      tracks[i] = mAudio->Track(i).last(mPending).data();
    const int position = static_cast<int>(mAudio->Position() - mPending);
    const int taken = mStream.ConsumeData(tracks.data(), mPending, position);
    if (taken == 0) return false;
    mPending -= taken;
  }
  return true;
}

void BinkReader::DecodeBlock() {
  constexpr int kBlockSamples = 11520;
  mPending = mAudio->Decode(kBlockSamples);
  if (mAudio->Failed()) return SetFailed("the movie is damaged");
  mDone = mPending == 0;
}
