#include "platform/audio/usb/UsbMicrophone.h"

#include <algorithm>
#include <cmath>

namespace platform {
namespace {

constexpr uint8_t kEndpoint = 0x81;
constexpr int kVolumeStepsPerDb = 256;
constexpr int kVolumeRange = 12 * kVolumeStepsPerDb;

// clang-format off
constexpr uint8_t kDescriptors[] = {
    9, 0x02, 112, 0, 2, 1, 0, 0x80, 50,           // The configuration, of 112 bytes.
    9, 0x04, 0, 0, 0, 1, 1, 0, 0,                 // Interface 0: audio control.
    9, 0x24, 1, 0x00, 0x01, 39, 0, 1, 1,          // Its header, over 39 bytes.
    12, 0x24, 2, 1, 0x01, 0x02, 0, 1, 0, 0, 0, 0, // Terminal 1: a microphone.
    9, 0x24, 6, 2, 1, 1, 0x03, 0x00, 0,           // Unit 2, after 1: master mute and volume.
    9, 0x24, 3, 3, 0x01, 0x01, 0, 2, 0,           // Terminal 3, after 2: the stream.
    9, 0x04, 1, 0, 0, 1, 2, 0, 0,                 // Interface 1: audio streaming, idle.
    9, 0x04, 1, 1, 1, 1, 2, 0, 0,                 // The same, with its endpoint.
    7, 0x24, 1, 3, 1, 0x01, 0x00,                 // PCM from terminal 3.
    14, 0x24, 2, 1, 1, 2, 16, 0,                  // One channel of 16 bits,
    0x40, 0x1f, 0x00, 0x80, 0xbb, 0x00,           // from 8000 to 48000 Hz.
    9, 0x05, kEndpoint, 0x05, 100, 0, 1, 0, 0,    // Isochronous, up to 100 bytes a millisecond.
    7, 0x25, 1, 0x01, 0, 0, 0,                    // Its sample rate can be set.
};
// clang-format on
static_assert(sizeof kDescriptors == kDescriptors[2]);

int ReadNumber(std::span<const uint8_t> data) {
  uint32_t number = 0;
  for (size_t i = data.size(); i-- > 0;) number = number << 8 | data[i];
  return static_cast<int>(number);
}

bool Answer(std::span<const uint8_t> answer, std::span<uint8_t> data) {
  if (data.size() > answer.size()) return false;
  std::ranges::copy(answer.first(data.size()), data.begin());
  return true;
}

bool AnswerVolume(int volume, std::span<uint8_t> data) {
  const uint8_t bytes[] = {static_cast<uint8_t>(volume), static_cast<uint8_t>(volume >> 8)};
  return Answer(bytes, data);
}

}  // namespace

bool UsbMicrophone::Control(const UsbRequest& request, std::span<uint8_t> data) {
  if (!IsAttached()) return false;
  switch (request.kind) {
    case UsbRequest::kGetDescriptor:
      return request.value == UsbRequest::kConfiguration && Answer(kDescriptors, data);
    case UsbRequest::kSetInterface:
      return true;
    case UsbRequest::kGetUnitMinimum:
      return AnswerVolume(-kVolumeRange, data);
    case UsbRequest::kGetUnitMaximum:
      return AnswerVolume(kVolumeRange, data);
    case UsbRequest::kSetUnitControl:
      return SetUnitControl(request.value, data);
    case UsbRequest::kSetEndpointControl:
      CloseEndpoint(request.index);
      mCapturing = StartCapture(ReadNumber(data));
      return mCapturing;
  }
  return false;
}

bool UsbMicrophone::SetUnitControl(int control, std::span<const uint8_t> data) {
  if (control == UsbRequest::kMuteControl) {
    mMuted = ReadNumber(data) != 0;
  } else if (control == UsbRequest::kVolumeControl) {
    const float db = static_cast<float>(static_cast<int16_t>(ReadNumber(data))) / kVolumeStepsPerDb;
    mGain = std::pow(10.0f, db / 20.0f);
  } else {
    return false;
  }
  return true;
}

int UsbMicrophone::ReadPacket(int endpoint, std::span<int16_t> packet) {
  if (endpoint != kEndpoint || !mCapturing || !IsAttached()) return 0;
  const int count = TakeSamples(packet);
  const float gain = mMuted ? 0.0f : mGain;
  for (int16_t& sample : packet.first(count)) {
    sample = static_cast<int16_t>(std::clamp<float>(sample * gain, INT16_MIN, INT16_MAX));
  }
  return count;
}

void UsbMicrophone::CloseEndpoint(int) {
  if (std::exchange(mCapturing, false)) StopCapture();
}

}  // namespace platform
