#include "platform/audio/usb/CaptureDevices.h"

#include <SDL.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/audio/AudioFormat.h"
#include "platform/audio/usb/UsbMicrophone.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Storage.h"

namespace platform {
namespace {

constexpr int kCapture = SDL_TRUE;
constexpr int64_t kScanNanos = Clock::kNanosPerSecond / 2;

std::string PreferredName() {
  std::string preferred;
#if SDL_VERSION_ATLEAST(2, 24, 0)
  char* name = nullptr;
  SDL_AudioSpec format{};
  if (SDL_GetDefaultAudioInfo(&name, &format, kCapture) == 0 && name) preferred = name;
  SDL_free(name);
#endif
  return preferred;
}

/// When the desktop's sound server opened its socket; none without one.
std::optional<int64_t> ServerStart() {
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  const std::optional<FileStatus> socket =
      StatusOf(std::string(folder ? folder : "") + "/pulse/native");
  return socket ? std::optional(socket->modified) : std::nullopt;
}

}  // namespace

class CaptureDevices::Microphone : public UsbMicrophone {
 public:
  explicit Microphone(std::string name) : mName(std::move(name)) {}

  const std::string& Name() const { return mName; }
  /// SDL stops an open device that is pulled out, even if it comes straight back.
  bool IsLost() const { return mDevice && SDL_GetAudioDeviceStatus(mDevice) == SDL_AUDIO_STOPPED; }
  void Remove() {
    StopCapture();
    Unplug();
  }

 private:
  bool StartCapture(int sampleRate) override {
    SDL_AudioSpec format{};
    format.freq = sampleRate;
    format.format = AUDIO_S16SYS;
    format.channels = 1;
    format.samples = kBlockFrames;  // The monitor needs its samples to arrive evenly.
    mDevice = SDL_OpenAudioDevice(mName.c_str(), kCapture, &format, nullptr, 0);
    if (mDevice) SDL_PauseAudioDevice(mDevice, 0);
    return mDevice != 0;
  }

  void StopCapture() override {
    if (mDevice) SDL_CloseAudioDevice(std::exchange(mDevice, 0));
  }

  int TakeSamples(std::span<int16_t> samples) override {
    return SDL_DequeueAudio(mDevice, samples.data(), samples.size_bytes()) / sizeof(int16_t);
  }

  std::string mName;
  SDL_AudioDeviceID mDevice = 0;
};

std::unique_ptr<CaptureDevices> CaptureDevices::Open() {
  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return nullptr;
  return std::unique_ptr<CaptureDevices>(new CaptureDevices);
}

CaptureDevices::CaptureDevices() : mPreferred(PreferredName()), mServerStart(ServerStart()) {}

void CaptureDevices::StartAgainForNewServer() {
  const std::optional<int64_t> start = ServerStart();
  if (start == std::exchange(mServerStart, start) || !mMicrophones.empty()) return;
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  SDL_InitSubSystem(SDL_INIT_AUDIO);
  mPreferred = PreferredName();
}

CaptureDevices::~CaptureDevices() {
  for (const auto& microphone : mMicrophones) microphone->Remove();
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

std::vector<std::string> CaptureDevices::ListNames() const {
  std::vector<std::string> names;
  for (int i = 0, count = SDL_GetNumAudioDevices(kCapture); i < count; ++i) {
    const char* name = SDL_GetAudioDeviceName(i, kCapture);
    if (name) names.emplace(name == mPreferred ? names.begin() : names.end(), name);
  }
  return names;
}

void CaptureDevices::Poll() {
  if (Clock::Nanos() < mNextScanNanos) return;
  mNextScanNanos = Clock::Nanos() + kScanNanos;
  StartAgainForNewServer();

  std::vector<std::string> newNames = ListNames();
  for (const auto& microphone : mMicrophones) {
    if (microphone->IsLost() || std::erase(newNames, microphone->Name()) == 0) microphone->Remove();
  }
  std::erase_if(mMicrophones, [](const auto& microphone) { return !microphone->IsAttached(); });
  for (const std::string& name : newNames) {
    UsbHost::Plug(mMicrophones.emplace_back(std::make_shared<Microphone>(name)));
  }
}

}  // namespace platform
