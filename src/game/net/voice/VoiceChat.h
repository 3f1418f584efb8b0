#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>

#include "game/net/voice/TalkMic.h"
#include "game/net/voice/VoicePacer.h"
#include "game/net/voice/VoicePlayback.h"
#include "middleware/base/RefCountedObject.h"

namespace Dideze {
class VoiceChannel;
class VoiceStream;
}  // namespace Dideze

/// Lets the machines of a session hear each other. Each is one member of the session's voice
/// channel, and takes one of its streams for as long as a player there talks. Owned by Net; idle
/// while the session is local.
class VoiceChat {
 public:
  VoiceChat();
  ~VoiceChat();

  /// Once a frame, after the session.
  void Poll();

  /// Mutes all who talk on that machine, for the rest of the session.
  void SetMuted(uint32_t machine, bool muted);
  bool IsMuted(uint32_t machine) const { return mMuted.contains(machine); }

 private:
  struct StreamRequest;

  void GoIdle();
  void Join(const Dideze::VoiceChannel& channel);
  void PollStream(Dideze::VoiceChannel& channel);
  std::optional<uint8_t> RequestStream(Dideze::VoiceChannel& channel);
  void OpenStream(Dideze::VoiceChannel& channel, uint8_t id);
  void CloseStream(Dideze::VoiceChannel& channel);
  void Speak(Dideze::VoiceChannel& channel);
  void Listen(Dideze::VoiceChannel& channel);

  std::set<uint32_t> mMuted;
  uint32_t mAskedHost = 0;  ///< The machine that has been asked to list this one.

  TalkMic mMic;
  Dideze::Ref<StreamRequest> mRequest;
  std::optional<uint8_t> mStream;  ///< The one that this machine speaks on.
  int64_t mNumListeners = 0;
  VoicePacer mPacer;
  double mLastTalkMs = 0;

  std::map<uint8_t, VoicePlayback> mPlaybacks;  ///< By stream.
};
