#include "engine/synth/mic/usbmic/UsbMic.h"

#include <algorithm>
#include <optional>

#include "engine/synth/mic/usbmic/Device.h"
#include "engine/system/Debug.h"
#include "engine/system/Options.h"

using namespace usbmic;

namespace {

constexpr platform::UsbIds kAcceptedModel{0x046d, 0x0a03};
/// A handle is the number of its opening above the index of its slot.
constexpr int kSlotBits = 8;
constexpr int kGenerationMask = 0x7fffff;

struct Slot {
  std::optional<Device> device;
  int handle = kNoSuchMic;
};

struct Library {
  Allocator allocator;
  platform::UsbHost host;
  std::array<Slot, kMaxMics> slots;
  int generation = 0;
};

Library* sLibrary = nullptr;

void Attach(std::shared_ptr<platform::UsbDevice> device) {
  const auto free = std::ranges::find_if(sLibrary->slots, [](Slot& slot) { return !slot.device; });
  if (free != sLibrary->slots.end()) free->device.emplace(std::move(device));
}

template <class Operation>
int WithReadySlot(int index, Operation operation) {
  if (const int error = micPoll()) return error;
  if (index < 0 || index >= kMaxMics) return kNoSuchMic;
  Slot& slot = sLibrary->slots[index];
  return slot.device && slot.device->IsReady() ? operation(slot) : kNoSuchMic;
}

template <class Operation>
int WithOpenDevice(int handle, Operation operation) {
  return WithReadySlot(handle & (kMaxMics - 1), [&](Slot& slot) {
    return slot.handle == handle && slot.device->IsOpen() ? operation(*slot.device) : kNoSuchMic;
  });
}

bool IsSupported(const micOpenParam& params) {
  return params.channels == standardMic.channels &&
         params.bitsPerSample == standardMic.bitsPerSample &&
         std::ranges::count(standardMic.sampleRates, params.sampleRate) > 0;
}

}  // namespace

int micInit(AllocFunc alloc, FreeFunc free) {
  if (sLibrary) return kAlreadyInitialized;
  if (OptionBool("verbose")) {
    Log("%s, built on %s at %s\n", "usbmic V1.02.000", "Aug 13 2007", "15:22:25");
  }
  if (!alloc || !free) return kBadArgument;
  sLibrary = new Library{.allocator = {alloc, free}};
  return kOk;
}

int micShutdown() {
  if (!sLibrary) return kNotInitialized;
  delete std::exchange(sLibrary, nullptr);
  return kOk;
}

int micPoll() {
  if (!sLibrary) return kNotInitialized;
  const auto arrivals = sLibrary->host.TakeArrivals(kAcceptedModel);
  for (Slot& slot : sLibrary->slots) {
    if (slot.device && !slot.device->IsAttached()) slot.device.reset();
  }
  std::ranges::for_each(arrivals, Attach);
  return kOk;
}

int micProbe(int index, micDesc* desc) {
  return WithReadySlot(index, [desc](Slot&) {
    if (!desc) return kBadArgument;
    *desc = standardMic;
    return kOk;
  });
}

int micOpen(int index, const micOpenParam* params) {
  return WithReadySlot(index, [=](Slot& slot) -> int {
    if (slot.device->IsOpen()) return kAlreadyOpen;
    if (!params || !IsSupported(*params)) return kBadArgument;
    if (const int error = slot.device->Open(*params, sLibrary->allocator)) return error;
    sLibrary->generation = (sLibrary->generation + 1) & kGenerationMask;
    slot.handle = sLibrary->generation << kSlotBits | index;
    return slot.handle;
  });
}

int micClose(int handle) {
  return WithOpenDevice(handle, [](Device& device) {
    device.Close();
    return kOk;
  });
}

int micRead(int handle, int16_t* samples, int* bytes) {
  return WithOpenDevice(handle, [=](Device& device) {
    if (!samples || !bytes || *bytes < 0) return kBadArgument;
    *bytes = static_cast<int>(device.Read({samples, *bytes / sizeof *samples}) * sizeof *samples);
    return kOk;
  });
}

int micSetVolume(int handle, int volume) {
  return WithOpenDevice(handle, [volume](Device& device) {
    device.SetVolume(std::clamp(volume, 0, kMaxVolume));
    return kOk;
  });
}

int micSetMute(int handle, bool mute) {
  return WithOpenDevice(handle, [mute](Device& device) {
    device.SetMute(mute);
    return kOk;
  });
}
