#pragma once

#include <vector>

#include "engine/synth/mic/usbmic/Descriptors.h"
#include "engine/synth/mic/usbmic/RingBuffer.h"
#include "platform/audio/usb/UsbHost.h"

namespace usbmic {

/// A microphone in one of the driver's slots. One that cannot be configured never becomes ready,
/// and keeps its slot until it is pulled out.
class Device {
 public:
  explicit Device(std::shared_ptr<platform::UsbDevice> usb);
  Device(const Device&) = delete;
  Device& operator=(const Device&) = delete;
  ~Device() { Close(); }

  bool IsAttached() const { return mUsb->IsAttached(); }
  bool IsReady() const;
  bool IsOpen() const { return mRing.has_value(); }

  Error Open(const micOpenParam& params, Allocator allocator);
  void Close();
  size_t Read(std::span<int16_t> samples);
  void SetVolume(int volume);
  void SetMute(bool mute);

 private:
  bool Configure();
  std::optional<Layout> ReadLayout();
  bool ReadVolumeLimit(platform::UsbRequest::Kind kind, int& limit);
  platform::UsbRequest UnitRequest(platform::UsbRequest::Kind kind, int control) const;
  bool Send(const platform::UsbRequest& request, int number, size_t bytes);

  std::shared_ptr<platform::UsbDevice> mUsb;
  Layout mLayout;
  int mMinVolume = 0;
  int mMaxVolume = 0;
  std::optional<int64_t> mReadyNanos;
  std::vector<int16_t> mPacket;
  std::optional<RingBuffer> mRing;
};

}  // namespace usbmic
