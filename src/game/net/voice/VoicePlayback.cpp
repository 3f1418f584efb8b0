#include "game/net/voice/VoicePlayback.h"

#include "middleware/voice/VoiceStream.h"
#include "platform/machine/Clock.h"

using Dideze::StreamingProtocol;
using platform::Clock;

namespace {

/// A stream that is open plays without a gap, so by then it has been closed, opened anew or put
/// off. The monitor would go on playing old speech.
constexpr double kLongestGapMs = 60;

/// A packet of 20 ms may come a frame late, or two frames without one follow each other.
constexpr float kLagMs = 50;

}  // namespace

void VoicePlayback::Poll(Dideze::VoiceStream& stream, const Dideze::AudioStreamFormat& format,
                         float volume) {
  if (mMonitor) mMonitor->Poll(volume);
  StreamingProtocol* protocol = stream.IsOpen() ? stream.GetProtocol() : nullptr;
  mPacket.resize(format.samplesPerPacket);
  while (protocol && protocol->Read(mPacket) == StreamingProtocol::kPlayed) {
    mLastPacketMs = Clock::Millis();
    if (mMonitor) {
      mMonitor->AddData(mPacket);
    } else {
      // The voice starts at once, in place of the first packet. That leaves it as far behind the
      // second as it is to stay.
      mMonitor.emplace(format.samplingRate, false, kLagMs);
      mMonitor->Poll(volume);
      mMonitor->AddData(std::vector<int16_t>(mMonitor->GetStartFrames()));
    }
  }
  if (mMonitor && Clock::Millis() - mLastPacketMs > kLongestGapMs) mMonitor.reset();
}
