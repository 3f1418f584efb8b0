#pragma once

#include <optional>
#include <vector>

#include "engine/synth/mic/MicMonitor.h"

namespace Dideze {
class VoiceStream;
struct AudioStreamFormat;
}  // namespace Dideze

/// Plays what another machine says on one stream. It takes up a voice of the mixer only while there
/// is something to hear.
class VoicePlayback {
 public:
  /// Once a frame, for the holder of the system lock. The volume is an amplitude ratio.
  void Poll(Dideze::VoiceStream& stream, const Dideze::AudioStreamFormat& format, float volume);

 private:
  std::optional<MicMonitor> mMonitor;
  double mLastPacketMs = 0;
  std::vector<int16_t> mPacket;
};
