#pragma once

#include <vector>

#include "middleware/base/Time.h"
#include "middleware/voice/VoiceCodec.h"

namespace Dideze {

class Buffer;

/// Carries one speaker's audio. The sender turns samples into numbered packets. The receiver puts
/// them back in order and plays each at its turn, counted from a fixed delay after Open, with
/// silence for those that have not come by then. While packets keep coming late, the delay grows.
/// Owned by a VoiceStream; used by one thread at a time.
///
/// A packet is the stream's id, the low byte of its index, and the encoded frames. Every span of
/// samples here holds one packet's worth.
class StreamingProtocol : public RootObject {
 public:
  enum ReadResult { kNotYet = 0, kPlayed = 2 };

  StreamingProtocol(const VoiceCodec& codec, int32_t playoutDelayMs);

  /// Null keeps the audio format, and has the samples travel as they are.
  void SetCodec(const VoiceCodec* codec);
  uint32_t GetPacketSize() const { return kHeaderSize + GetPayloadSize(); }

  /// Starts the numbering and the playout clock afresh.
  void Open(uint8_t streamID);
  void Close();

  /// Appends the next packet.
  void PreparePacket(std::span<const int16_t> samples, Buffer& packets);
  /// Drops a packet that is late, short or another stream's, and all of them while closed.
  void ReceivePacket(std::span<const uint8_t> packet);
  /// Writes the next packet's audio, once its time has come.
  ReadResult Read(std::span<int16_t> samples);

 private:
  static constexpr uint32_t kHeaderSize = 2;
  static constexpr size_t kReorderSlots = 100;

  uint32_t GetPayloadSize() const;
  uint32_t GetFramesPerPacket() const;
  void Encode(std::span<const int16_t> samples, std::span<uint8_t> payload);
  void Decode(std::span<const uint8_t> payload, std::span<int16_t> samples);
  int64_t IndexOf(uint8_t sequence) const;
  Time GetPlayoutTime(int64_t index) const;
  void WaitForLatePackets(int64_t latenessMs);
  void DropWaitingPackets();

  const VoiceCodec* mCodec;
  AudioStreamFormat mFormat;
  /// Made on first use, since most streams only send or only receive.
  std::unique_ptr<VoiceCodec::EncoderState> mEncoder;
  std::unique_ptr<VoiceCodec::DecoderState> mDecoder;

  int32_t mPlayoutDelayMs;
  bool mOpen = false;
  Time mStartTime;     ///< Moved on when the delay grows.
  Time mLastLateTime;  ///< 0 before the first late packet.
  Time mLateSince;     ///< When this spell of late packets began.
  int64_t mWorstLatenessMs = 0;
  uint8_t mStreamID = 0;
  uint8_t mOutgoingSequence = 0;
  int64_t mLastStoredIndex = 0;
  /// The index of the next packet to play.
  int64_t mReadPosition = 0;
  /// The payloads that wait for their turn, by index modulo the size. An empty one is a gap.
  std::array<std::vector<uint8_t>, kReorderSlots> mWaiting;
};

/// The set of the audio and video stream records. It has no classes, but takes up class ids.
struct AVStreamsDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
