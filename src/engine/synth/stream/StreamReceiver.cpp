#include "engine/synth/stream/StreamReceiver.h"

#include <algorithm>

constinit StreamReceiver::Factory StreamReceiver::sFactory = nullptr;

std::unique_ptr<StreamReceiver> StreamReceiver::New(int blocks, int sampleRate, bool slip) {
  return sFactory(blocks, sampleRate, slip);
}

int StreamReceiver::BytesWriteable() const {
  return mEndOfData ? 0 : (kQueueSamples - mQueued) * kBytesPerSample;
}

void StreamReceiver::WriteData(std::span<const int16_t> samples) {
  const size_t back = (mQueueFront + mQueued) % kQueueSamples;
  const size_t beforeWrap = std::min(samples.size(), mQueue.size() - back);
  std::copy_n(samples.begin(), beforeWrap, mQueue.begin() + back);
  std::copy(samples.begin() + beforeWrap, samples.end(), mQueue.begin());
  mQueued += static_cast<int>(samples.size());
}

void StreamReceiver::Poll() {
  if (mState == State::kPlaying || mState == State::kPaused) mCursor = GetPlayCursor();
  while (NeedsSend() && (mQueued >= kBlockSamples || mEndOfData)) SendBlock();
}

bool StreamReceiver::NeedsSend() const {
  if (mState == State::kReady) return false;
  if (mBlocksSent < mNumBlocks) return true;
  const int blocksLeftBehind =
      (mCursor.sample / kBlockSamples - NextBlock() + mNumBlocks) % mNumBlocks;
  return blocksLeftBehind >= (mSlip ? mNumBlocks / 2 : 1);
}

void StreamReceiver::SendBlock() {
  const std::span<int16_t> block = std::span(mQueue).subspan(mQueueFront, kBlockSamples);
  const int real = std::min(mQueued, kBlockSamples);
  std::fill(block.begin() + real, block.end(), 0);
  SendImpl(block, NextBlock());

  mQueued -= real;
  mQueueFront = (mQueueFront + kBlockSamples) % kQueueSamples;
  ++mBlocksSent;
  if (mEndOfData) ++mBlocksAfterEnd;
  if (mState == State::kBuffering && mBlocksSent == mNumBlocks) mState = State::kReady;
}

bool StreamReceiver::Drained() const { return mBlocksAfterEnd > mNumBlocks + kQueueBlocks; }

void StreamReceiver::Play() {
  if (mState == State::kPlaying) return;
  if (mState == State::kPaused) {
    PauseImpl(false);
  } else {
    PlayImpl();
  }
  mState = State::kPlaying;
}

void StreamReceiver::Stop() {
  if (mState != State::kPlaying) return;
  PauseImpl(true);
  mState = State::kPaused;
}

// The ring holds the last blocks sent, which tells what lap the cursor is on.
int64_t StreamReceiver::GetBytesPlayed() const {
  if (mState == State::kBuffering) return 0;
  const int64_t ringSamples = int64_t{mNumBlocks} * kBlockSamples;
  int64_t samples = mBlocksSent / mNumBlocks * ringSamples + mCursor.sample;
  if (samples >= mBlocksSent * kBlockSamples) samples -= ringSamples;
  return std::max<int64_t>(samples - mCursor.unheard, 0) * kBytesPerSample;
}
