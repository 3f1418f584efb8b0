#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <span>

#include "middleware/base/RootObject.h"

namespace Dideze {

/// The audio that a codec takes and gives.
struct AudioStreamFormat {
  uint32_t samplesPerPacket = 8000;
  uint32_t channels = 1;
  uint32_t samplingRate = 8000;  ///< Hz
  uint32_t bitsPerSample = 16;

  uint32_t GetRawPacketBytes() const { return channels * samplesPerPacket * (bitsPerSample / 8); }
};

/// Compresses speech a frame at a time. What it remembers between frames lies in states that the
/// callers hold, so one codec serves every stream. The host owns it, and keeps it for longer than
/// the streams that use it.
class VoiceCodec : public VirtualRootObject {
 public:
  /// A state is good only for the codec that made it.
  class EncoderState : public VirtualRootObject {};
  class DecoderState : public VirtualRootObject {};

  const AudioStreamFormat& GetFormat() const { return mFormat; }
  virtual const char* GetName() const = 0;
  virtual int32_t GetNbSamplesPerFrame() const = 0;
  virtual int32_t GetNbBytesPerEncodedFrame() const = 0;
  virtual float GetCompressionRatio() const;

  virtual std::unique_ptr<EncoderState> CreateEncoderState() const = 0;
  virtual std::unique_ptr<DecoderState> CreateDecoderState() const = 0;
  virtual void ResetState(EncoderState& state) const = 0;
  virtual void ResetState(DecoderState& state) const = 0;

  /// Each span holds one frame.
  virtual void Encode(EncoderState& state, std::span<const int16_t> samples,
                      std::span<uint8_t> bytes) const = 0;
  /// Bytes that are no frame of this codec give silence.
  virtual void Decode(DecoderState& state, std::span<const uint8_t> bytes,
                      std::span<int16_t> samples) const = 0;

 protected:
  explicit VoiceCodec(const AudioStreamFormat& format) : mFormat(format) {}

 private:
  AudioStreamFormat mFormat;
};

/// The process's codecs, by the ids with which stations name them to each other. It owns none.
/// Safe on any thread.
class CodecManager {
 public:
  static CodecManager s_oInstance;

  /// False, changing nothing, when the id is taken.
  bool RegisterCodec(uint8_t id, const VoiceCodec* codec);
  void UnregisterCodec(uint8_t id) { mCodecs[id] = nullptr; }
  /// Null when none is registered.
  const VoiceCodec* GetCodec(uint8_t id) const { return mCodecs[id]; }

 private:
  std::array<std::atomic<const VoiceCodec*>, UINT8_MAX + 1> mCodecs{};
};

}  // namespace Dideze
