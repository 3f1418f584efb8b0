#pragma once

#include "middleware/base/Buffer.h"
#include "middleware/objects/store/DOHandle.h"
#include "middleware/voice/StreamingProtocol.h"

namespace Dideze {

/// A slot of a voice channel, which one member owns while speaking. Owned by the channel, and used
/// under the system lock.
class VoiceStream {
 public:
  static constexpr int32_t kPlayoutDelayMs = 200;

  /// A `frequency` of 0 counts as 1. Without a codec, the stream has no protocol.
  VoiceStream(uint8_t id, uint8_t frequency, const VoiceCodec* codec);

  uint8_t GetID() const { return mID; }
  StreamingProtocol* GetProtocol() const { return mProtocol.get(); }
  /// The packets that the channel's next flush sends.
  Buffer& GetOutgoingBuffer() { return mOutgoing; }
  int32_t GetSendInterval() const { return mSendIntervalMs; }
  /// Whether a send is due. The next one then is due an interval later.
  bool TakeTurnToSend();

  void Open(DOHandle owner);
  void Close();
  bool IsOpen() const { return mOpen; }
  /// Invalid while the stream is closed.
  DOHandle GetOwner() const { return mOwner; }

  /// Whether the master may hand it out.
  bool IsAvailable() const { return mAvailable; }
  void GrantTo(DOHandle member);
  void TakeBack();
  /// When it was last taken back; 0 for a stream that has never been granted.
  Time GetReleaseTime() const { return mReleaseTime; }
  /// On the master, whom it has been granted to.
  DOHandle GetHolder() const { return mHolder; }

 private:
  uint8_t mID;
  int32_t mSendIntervalMs;
  std::unique_ptr<StreamingProtocol> mProtocol;
  Buffer mOutgoing;
  Time mNextSendTime;
  DOHandle mOwner;
  bool mOpen = false;
  bool mAvailable = true;
  DOHandle mHolder;
  Time mReleaseTime;
};

}  // namespace Dideze
