#include "middleware/voice/GSMCodec.h"

#include <gsm.h>

#include <algorithm>

namespace Dideze {
namespace {

constexpr int32_t kBlockMs = 20;
constexpr int32_t kBlockSamples = 160;
constexpr int32_t kBlockBytes = sizeof(gsm_frame);

int32_t BlocksIn(int32_t milliseconds) { return std::max(milliseconds / kBlockMs, 1); }

template <class Base>
class GSMState : public Base {
 public:
  gsm Get() const { return mCoder.get(); }
  /// The library can only start a coder afresh by making one.
  void Reset() { mCoder.reset(gsm_create()); }

 private:
  std::unique_ptr<gsm_state, void (*)(gsm)> mCoder{gsm_create(), gsm_destroy};
};

using Encoder = GSMState<VoiceCodec::EncoderState>;
using Decoder = GSMState<VoiceCodec::DecoderState>;

}  // namespace

GSMCodec::GSMCodec(int32_t frameMs)
    : VoiceCodec({.samplesPerPacket = static_cast<uint32_t>(kBlockSamples * BlocksIn(frameMs))}),
      mBlocksPerFrame(BlocksIn(frameMs)) {}

int32_t GSMCodec::GetNbSamplesPerFrame() const { return kBlockSamples * mBlocksPerFrame; }

int32_t GSMCodec::GetNbBytesPerEncodedFrame() const { return kBlockBytes * mBlocksPerFrame; }

std::unique_ptr<VoiceCodec::EncoderState> GSMCodec::CreateEncoderState() const {
  return std::make_unique<Encoder>();
}

std::unique_ptr<VoiceCodec::DecoderState> GSMCodec::CreateDecoderState() const {
  return std::make_unique<Decoder>();
}

void GSMCodec::ResetState(EncoderState& state) const { static_cast<Encoder&>(state).Reset(); }

void GSMCodec::ResetState(DecoderState& state) const { static_cast<Decoder&>(state).Reset(); }

// The library only reads its input, though it does not declare it const.
void GSMCodec::Encode(EncoderState& state, std::span<const int16_t> samples,
                      std::span<uint8_t> bytes) const {
  const gsm coder = static_cast<Encoder&>(state).Get();
  for (int32_t block = 0; block < mBlocksPerFrame; ++block) {
    gsm_encode(coder, const_cast<int16_t*>(&samples[block * kBlockSamples]),
               &bytes[block * kBlockBytes]);
  }
}

void GSMCodec::Decode(DecoderState& state, std::span<const uint8_t> bytes,
                      std::span<int16_t> samples) const {
  const gsm coder = static_cast<Decoder&>(state).Get();
  for (int32_t block = 0; block < mBlocksPerFrame; ++block) {
    const std::span<int16_t> decoded = samples.subspan(block * kBlockSamples, kBlockSamples);
    if (gsm_decode(coder, const_cast<uint8_t*>(&bytes[block * kBlockBytes]), decoded.data()) < 0) {
      std::ranges::fill(decoded, 0);
    }
  }
}

}  // namespace Dideze
