#include "platform/audio/SoundCard.h"

#include <SDL.h>

#include "platform/audio/MixerCore.h"
#include "platform/machine/Clock.h"

namespace platform {
namespace {

constexpr int kChannels = 2;

// The device is opened with no changes allowed, so SDL asks for exactly one block in our format.
void FillBuffer(void* core, Uint8* buffer, int) {
  const StereoBlock& block = static_cast<MixerCore*>(core)->Render(Clock::Nanos());
  float* samples = reinterpret_cast<float*>(buffer);
  for (int i = 0; i < kBlockFrames; ++i) {
    samples[kChannels * i] = block.left[i];
    samples[kChannels * i + 1] = block.right[i];
  }
}

}  // namespace

std::unique_ptr<SoundCard> SoundCard::Open(MixerCore& core) {
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return nullptr;

  SDL_AudioSpec format{};
  format.freq = kOutputRate;
  format.format = AUDIO_F32SYS;
  format.channels = kChannels;
  format.samples = kBlockFrames;
  format.callback = FillBuffer;
  format.userdata = &core;
  const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
  if (device == 0) {
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return nullptr;
  }
  SDL_PauseAudioDevice(device, 0);
  return std::unique_ptr<SoundCard>(new SoundCard(device));
}

SoundCard::~SoundCard() {
  SDL_CloseAudioDevice(mDevice);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

}  // namespace platform
