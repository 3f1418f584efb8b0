#pragma once

#include "middleware/voice/VoiceCodec.h"

namespace Dideze {

/// Full-rate GSM: 8000 Hz mono, in blocks of 20 ms and 33 bytes. A packet carries one frame.
class GSMCodec : public VoiceCodec {
 public:
  /// A frame is as many whole blocks as fit in that time, and at least one.
  explicit GSMCodec(int32_t frameMs);

  const char* GetName() const override { return "GSM"; }
  int32_t GetNbSamplesPerFrame() const override;
  int32_t GetNbBytesPerEncodedFrame() const override;

  std::unique_ptr<EncoderState> CreateEncoderState() const override;
  std::unique_ptr<DecoderState> CreateDecoderState() const override;
  void ResetState(EncoderState& state) const override;
  void ResetState(DecoderState& state) const override;

  void Encode(EncoderState& state, std::span<const int16_t> samples,
              std::span<uint8_t> bytes) const override;
  void Decode(DecoderState& state, std::span<const uint8_t> bytes,
              std::span<int16_t> samples) const override;

 private:
  int32_t mBlocksPerFrame;
};

}  // namespace Dideze
