#pragma once

#include "platform/audio/usb/UsbHost.h"

namespace platform {

/// Presents a source of sound as a USB Audio Class 1.0 microphone: 16-bit mono, with a mute control
/// and a volume control that is neutral in the middle of its range.
class UsbMicrophone : public UsbDevice {
 public:
  static constexpr UsbIds kIds{0x046d, 0x0a03};

  UsbIds Ids() const override { return kIds; }
  bool Control(const UsbRequest& request, std::span<uint8_t> data) override;
  int ReadPacket(int endpoint, std::span<int16_t> packet) override;
  void CloseEndpoint(int endpoint) override;

 protected:
  virtual bool StartCapture(int sampleRate) = 0;
  virtual void StopCapture() = 0;
  /// Moves out the oldest samples, and returns how many there were.
  virtual int TakeSamples(std::span<int16_t> samples) = 0;

 private:
  bool SetUnitControl(int control, std::span<const uint8_t> data);

  bool mCapturing = false;
  bool mMuted = false;
  float mGain = 1.0f;
};

}  // namespace platform
