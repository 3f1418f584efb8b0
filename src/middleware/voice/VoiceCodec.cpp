#include "middleware/voice/VoiceCodec.h"

namespace Dideze {

constinit CodecManager CodecManager::s_oInstance;

float VoiceCodec::GetCompressionRatio() const {
  return static_cast<float>(sizeof(int16_t) * GetNbSamplesPerFrame()) /
         static_cast<float>(GetNbBytesPerEncodedFrame());
}

bool CodecManager::RegisterCodec(uint8_t id, const VoiceCodec* codec) {
  const VoiceCodec* none = nullptr;
  return mCodecs[id].compare_exchange_strong(none, codec);
}

}  // namespace Dideze
