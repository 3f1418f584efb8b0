#include "game/net/voice/VoicePlayback.h"

#include "middleware/voice/VoiceStream.h"
#include "platform/machine/Clock.h"

using Dideze::StreamingProtocol;
using platform::Clock;

namespace {

/// A stream plays without a gap while it is open, so by then it has been closed or opened anew. The
/// monitor would go on playing old speech.
constexpr double kLongestGapMs = 60;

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
      mMonitor.emplace(format.samplingRate, false);
      mMonitor->Poll(volume);
      mMonitor->AddData(std::vector<int16_t>(MicMonitor::kStartFrames));
    }
  }
  if (mMonitor && Clock::Millis() - mLastPacketMs > kLongestGapMs) mMonitor.reset();
}
