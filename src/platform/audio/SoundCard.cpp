#include "platform/audio/SoundCard.h"

#include <SDL.h>
#include <dlfcn.h>

#include <utility>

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

void IgnoreAlsaError(const char*, int, const char*, int, const char*, ...) {}

/// ALSA tells the terminal of each failure, at length, and there is one for each try.
void SilenceAlsa() {
  void* alsa = dlopen("libasound.so.2", RTLD_LAZY | RTLD_NOLOAD);
  if (!alsa) return;
  using SetHandler = int (*)(decltype(&IgnoreAlsaError));
  if (auto* set = reinterpret_cast<SetHandler>(dlsym(alsa, "snd_lib_error_set_handler"))) {
    set(IgnoreAlsaError);
  }
  dlclose(alsa);
}

/// Waits in silence. 0 when the machine has no output that works.
SDL_AudioDeviceID OpenDevice(MixerCore& core) {
  SDL_AudioSpec format{};
  format.freq = kOutputRate;
  format.format = AUDIO_F32SYS;
  format.channels = kChannels;
  format.samples = kBlockFrames;
  format.callback = FillBuffer;
  format.userdata = &core;
  return SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
}

}  // namespace

std::unique_ptr<SoundCard> SoundCard::Open(MixerCore& core) {
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return nullptr;
  SilenceAlsa();

  const SDL_AudioDeviceID device = OpenDevice(core);
  if (device == 0) {
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
    return nullptr;
  }
  SDL_PauseAudioDevice(device, 0);
  return std::unique_ptr<SoundCard>(new SoundCard(core, device));
}

// SDL goes on asking a lost device for blocks, so the song goes on until another takes its place.
void SoundCard::Poll() {
  if (SDL_GetAudioDeviceStatus(mDevice) != SDL_AUDIO_STOPPED) return;
  if (Clock::Nanos() < mNextTryNanos) return;
  mNextTryNanos = Clock::Nanos() + kRetryNanos;

  const SDL_AudioDeviceID device = OpenDevice(mCore);
  if (device == 0) return;
  SDL_CloseAudioDevice(std::exchange(mDevice, device));
  SDL_PauseAudioDevice(device, 0);
}

SoundCard::~SoundCard() {
  SDL_CloseAudioDevice(mDevice);
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

}  // namespace platform
