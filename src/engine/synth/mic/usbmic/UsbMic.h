#pragma once

// The driver for up to four USB microphones. SynthWii starts it and MicWii is its client. A
// function returns 0 or a handle, or else a usbmic::Error. Main thread only.

#include <array>
#include <cstddef>
#include <cstdint>

struct micOpenParam {
  uint8_t channels = 1;
  uint8_t bitsPerSample = 16;
  uint16_t bufferMs = 0;  ///< What arrives while this much lies unread is lost.
  uint32_t sampleRate = 0;
};

/// The formats that a microphone offers.
struct micDesc {
  uint8_t channels = 0;
  uint8_t bitsPerSample = 0;
  std::array<uint32_t, 5> sampleRates{};
};

namespace usbmic {

inline constexpr int kMaxMics = 4;
inline constexpr int kMaxVolume = 255;
inline constexpr micDesc standardMic{1, 16, {8000, 11025, 22050, 44100, 48000}};

enum Error : int {
  kOk = 0,
  kNoSuchMic = -1,  ///< Or no such handle.
  kBadArgument = -2,
  kNoMemory = -3,
  kAlreadyInitialized = -4,
  kNotInitialized = -5,
  kAlreadyOpen = -7,
  kRequestFailed = -8,
};

using AllocFunc = void* (*)(size_t size, size_t alignment);
using FreeFunc = void (*)(void* block);

}  // namespace usbmic

/// The streams' buffers come from these two.
int micInit(usbmic::AllocFunc alloc, usbmic::FreeFunc free);
int micShutdown();
/// Notices microphones that have come or gone, as all the functions below also do.
int micPoll();

/// A microphone is found from half a second after it was noticed.
int micProbe(int index, micDesc* desc);
int micOpen(int index, const micOpenParam* params);
int micClose(int handle);
/// `bytes` is the room at `samples`, and becomes the bytes that were read.
int micRead(int handle, int16_t* samples, int* bytes);
/// 0 is silence, and 1 to kMaxVolume span the device's range.
int micSetVolume(int handle, int volume);
int micSetMute(int handle, bool mute);
