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

}  // namespace Dideze
