#include "middleware/voice/VoiceStream.h"

#include <algorithm>

namespace Dideze {

VoiceStream::VoiceStream(uint8_t id, uint8_t frequency, const VoiceCodec* codec)
    : mID(id),
      mSendIntervalMs(Time::kFrequency / std::max<uint8_t>(frequency, 1)),
      mProtocol(codec ? std::make_unique<StreamingProtocol>(*codec, kPlayoutDelayMs) : nullptr) {}

void VoiceStream::Open(DOHandle owner) {
  mOpen = true;
  mOwner = owner;
  mNextSendTime = Time::GetTime() + mSendIntervalMs;
}

void VoiceStream::Close() {
  mOpen = false;
  mOwner = {};
}

bool VoiceStream::TakeTurnToSend() {
  const Time now = Time::GetTime();
  if (now < mNextSendTime) return false;
  mNextSendTime = now + mSendIntervalMs;
  return true;
}

void VoiceStream::GrantTo(DOHandle member) {
  mAvailable = false;
  mHolder = member;
}

void VoiceStream::TakeBack() {
  if (!mAvailable) mReleaseTime = Time::GetTime();
  mAvailable = true;
  mHolder = {};
}

}  // namespace Dideze
