#include "engine/synth/mic/usbmic/Device.h"

#include "platform/machine/Clock.h"

using platform::Clock;
using platform::UsbRequest;

namespace usbmic {
namespace {

constexpr int64_t kSettlingNanos = 500 * Clock::kNanosPerMilli;
constexpr size_t kConfigurationHeaderBytes = 9;
constexpr size_t kMaxConfigurationBytes = 512;
/// A stream's buffer has this much more room than its client asks for.
constexpr size_t kSlackMs = 8;
constexpr int kSilentVolume = 0x8000;

}  // namespace

Device::Device(std::shared_ptr<platform::UsbDevice> usb) : mUsb(std::move(usb)) {
  if (Configure()) mReadyNanos = Clock::Nanos() + kSettlingNanos;
}

bool Device::IsReady() const { return mReadyNanos && Clock::Nanos() >= *mReadyNanos; }

bool Device::Configure() {
  const std::optional<Layout> layout = ReadLayout();
  if (!layout) return false;
  mLayout = *layout;
  mPacket.resize(mLayout.packetBytes / sizeof(int16_t));
  if (mLayout.volumeChannel && !(ReadVolumeLimit(UsbRequest::kGetUnitMinimum, mMinVolume) &&
                                 ReadVolumeLimit(UsbRequest::kGetUnitMaximum, mMaxVolume))) {
    return false;
  }
  return mUsb->Control(
      {UsbRequest::kSetInterface, mLayout.alternateSetting, mLayout.streamInterface}, {});
}

std::optional<Layout> Device::ReadLayout() {
  const UsbRequest request{UsbRequest::kGetDescriptor, UsbRequest::kConfiguration};
  std::vector<uint8_t> bytes(kConfigurationHeaderBytes);
  if (!mUsb->Control(request, bytes)) return std::nullopt;
  bytes.resize(ReadField(bytes, 2, 2));
  if (bytes.size() > kMaxConfigurationBytes || !mUsb->Control(request, bytes)) return std::nullopt;
  return AnalyzeConfiguration(bytes);
}

bool Device::ReadVolumeLimit(UsbRequest::Kind kind, int& limit) {
  uint8_t bytes[2] = {};
  const int control = UsbRequest::kVolumeControl | *mLayout.volumeChannel;
  if (!mUsb->Control(UnitRequest(kind, control), bytes)) return false;
  limit = static_cast<int16_t>(ReadField(bytes, 0, 2));
  return true;
}

UsbRequest Device::UnitRequest(UsbRequest::Kind kind, int control) const {
  return {kind, control, mLayout.featureUnit << 8 | mLayout.controlInterface};
}

bool Device::Send(const UsbRequest& request, int number, size_t bytes) {
  uint8_t data[] = {static_cast<uint8_t>(number), static_cast<uint8_t>(number >> 8),
                    static_cast<uint8_t>(number >> 16)};
  return mUsb->Control(request, std::span(data).first(bytes));
}

Error Device::Open(const micOpenParam& params, Allocator allocator) {
  RingBuffer ring((params.bufferMs + kSlackMs) * params.sampleRate / 1000, allocator);
  if (!ring.IsAllocated()) return kNoMemory;
  if (!Send({UsbRequest::kSetEndpointControl, UsbRequest::kSampleRateControl, mLayout.endpoint},
            static_cast<int>(params.sampleRate), 3)) {
    return kRequestFailed;
  }
  mRing = std::move(ring);
  return kOk;
}

void Device::Close() {
  if (IsOpen()) mUsb->CloseEndpoint(mLayout.endpoint);
  mRing.reset();
}

size_t Device::Read(std::span<int16_t> samples) {
  while (const int count = mUsb->ReadPacket(mLayout.endpoint, mPacket)) {
    mRing->Write(std::span(mPacket).first(count));
  }
  return mRing->Read(samples);
}

void Device::SetVolume(int volume) {
  if (!mLayout.volumeChannel) return;
  const int inRange = mMinVolume + (volume - 1) * (mMaxVolume - mMinVolume) / (kMaxVolume - 1);
  const int control = UsbRequest::kVolumeControl | *mLayout.volumeChannel;
  Send(UnitRequest(UsbRequest::kSetUnitControl, control), volume == 0 ? kSilentVolume : inRange, 2);
}

void Device::SetMute(bool mute) {
  if (!mLayout.muteChannel) return;
  const int control = UsbRequest::kMuteControl | *mLayout.muteChannel;
  Send(UnitRequest(UsbRequest::kSetUnitControl, control), mute, 1);
}

}  // namespace usbmic
