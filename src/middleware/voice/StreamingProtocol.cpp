#include "middleware/voice/StreamingProtocol.h"

#include <algorithm>
#include <cstring>

#include "middleware/base/Buffer.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

constexpr int64_t kSequenceRange = 256;

/// How long packets have to keep coming late before the playout waits for them.
constexpr int64_t kPatienceMs = 500;
/// A pause after which late packets are another matter.
constexpr int64_t kLateSpellGapMs = 250;
/// What the playout then has in hand.
constexpr int64_t kMarginMs = 40;

constinit DDLDeclarations g_ddlAVStreams{DDLDeclarations::kSystemSet,
                                         [] { DDLDeclarations::ReserveClassIDs(5); }};

}  // namespace

StreamingProtocol::StreamingProtocol(const VoiceCodec& codec, int32_t playoutDelayMs)
    : mCodec(&codec), mFormat(codec.GetFormat()), mPlayoutDelayMs(playoutDelayMs) {}

void StreamingProtocol::SetCodec(const VoiceCodec* codec) {
  mEncoder.reset();
  mDecoder.reset();
  DropWaitingPackets();
  mCodec = codec;
  if (codec) mFormat = codec->GetFormat();
}

void StreamingProtocol::Open(uint8_t streamID) {
  mOpen = true;
  mStartTime = Time::GetTime();
  mStreamID = streamID;
  mOutgoingSequence = 0;
  mLastStoredIndex = 0;
  mReadPosition = 0;
  mLastLateTime = Time();
  DropWaitingPackets();
  if (mEncoder) mCodec->ResetState(*mEncoder);
  if (mDecoder) mCodec->ResetState(*mDecoder);
}

void StreamingProtocol::Close() {
  mOpen = false;
  DropWaitingPackets();
}

void StreamingProtocol::PreparePacket(std::span<const int16_t> samples, Buffer& packets) {
  const uint32_t size = packets.GetContentSize() + GetPacketSize();
  packets.Reserve(size);
  packets.SetContentSize(size);
  const std::span<uint8_t> packet = packets.GetContent().last(GetPacketSize());
  packet[0] = mStreamID;
  packet[1] = mOutgoingSequence++;
  Encode(samples, packet.subspan(kHeaderSize));
}

void StreamingProtocol::ReceivePacket(std::span<const uint8_t> packet) {
  if (!mOpen || packet.size() < GetPacketSize() || packet[0] != mStreamID) return;
  const int64_t index = IndexOf(packet[1]);
  if (index < mReadPosition) return WaitForLatePackets(Time::GetTime() - GetPlayoutTime(index));
  const std::span<const uint8_t> payload = packet.subspan(kHeaderSize, GetPayloadSize());
  mWaiting[index % kReorderSlots].assign(payload.begin(), payload.end());
  mLastStoredIndex = index;
}

// The link has become slower. One outage, whose packets all come at once, is none.
void StreamingProtocol::WaitForLatePackets(int64_t latenessMs) {
  const Time now = Time::GetTime();
  if (now - std::exchange(mLastLateTime, now) > kLateSpellGapMs) {
    mLateSince = now;
    mWorstLatenessMs = 0;
  }
  mWorstLatenessMs = std::max(mWorstLatenessMs, latenessMs);
  if (now - mLateSince < kPatienceMs) return;
  mStartTime += mWorstLatenessMs + kMarginMs;
  mLastLateTime = Time();
}

StreamingProtocol::ReadResult StreamingProtocol::Read(std::span<int16_t> samples) {
  if (Time::GetTime() <= GetPlayoutTime(mReadPosition)) return kNotYet;
  std::vector<uint8_t>& payload = mWaiting[mReadPosition++ % kReorderSlots];
  if (payload.empty()) {
    std::memset(samples.data(), 0, mFormat.GetRawPacketBytes());
  } else {
    Decode(payload, samples);
    payload.clear();
  }
  return kPlayed;
}

uint32_t StreamingProtocol::GetPayloadSize() const {
  return mCodec ? GetFramesPerPacket() * mCodec->GetNbBytesPerEncodedFrame()
                : mFormat.GetRawPacketBytes();
}

uint32_t StreamingProtocol::GetFramesPerPacket() const {
  return mFormat.samplesPerPacket / mCodec->GetNbSamplesPerFrame();
}

void StreamingProtocol::Encode(std::span<const int16_t> samples, std::span<uint8_t> payload) {
  if (!mCodec) {
    std::memcpy(payload.data(), samples.data(), payload.size());
    return;
  }
  if (!mEncoder) mEncoder = mCodec->CreateEncoderState();
  const size_t frameSamples = mCodec->GetNbSamplesPerFrame();
  const size_t frameBytes = mCodec->GetNbBytesPerEncodedFrame();
  for (uint32_t frame = 0; frame < GetFramesPerPacket(); ++frame) {
    mCodec->Encode(*mEncoder, samples.subspan(frame * frameSamples, frameSamples),
                   payload.subspan(frame * frameBytes, frameBytes));
  }
}

void StreamingProtocol::Decode(std::span<const uint8_t> payload, std::span<int16_t> samples) {
  if (!mCodec) {
    std::memcpy(samples.data(), payload.data(), payload.size());
    return;
  }
  if (!mDecoder) mDecoder = mCodec->CreateDecoderState();
  const size_t frameSamples = mCodec->GetNbSamplesPerFrame();
  const size_t frameBytes = mCodec->GetNbBytesPerEncodedFrame();
  for (uint32_t frame = 0; frame < GetFramesPerPacket(); ++frame) {
    mCodec->Decode(*mDecoder, payload.subspan(frame * frameBytes, frameBytes),
                   samples.subspan(frame * frameSamples, frameSamples));
  }
}

// The index with that low byte which is nearest to the last one stored. In an outage the read
// position overtakes that one and stands in for it, or all that follows could look late for good.
int64_t StreamingProtocol::IndexOf(uint8_t sequence) const {
  const int64_t reference = std::max(mLastStoredIndex, mReadPosition);
  int64_t distance = sequence - reference % kSequenceRange;
  if (distance > kSequenceRange / 2) distance -= kSequenceRange;
  if (distance < -kSequenceRange / 2) distance += kSequenceRange;
  return reference + distance;
}

Time StreamingProtocol::GetPlayoutTime(int64_t index) const {
  const int64_t samplesBefore = index * mFormat.samplesPerPacket;
  return mStartTime + mPlayoutDelayMs + samplesBefore * Time::kFrequency / mFormat.samplingRate;
}

void StreamingProtocol::DropWaitingPackets() {
  for (std::vector<uint8_t>& payload : mWaiting) payload.clear();
}

void AVStreamsDDLDeclarations::Register() { g_ddlAVStreams.RegisterIfRequired(); }

}  // namespace Dideze
