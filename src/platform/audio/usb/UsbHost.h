#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace platform {

class CaptureDevices;

struct UsbIds {
  bool operator==(const UsbIds&) const = default;

  uint16_t vendor = 0;
  uint16_t product = 0;
};

/// The set-up of a control transfer, less its length.
struct UsbRequest {
  /// The request type in the high byte, and the request in the low.
  enum Kind : uint16_t {
    kGetDescriptor = 0x8006,
    kSetInterface = 0x010b,
    kSetUnitControl = 0x2101,
    kSetEndpointControl = 0x2201,
    kGetUnitMinimum = 0xa182,
    kGetUnitMaximum = 0xa183,
  };
  // Values. A unit's control takes a channel in its low byte.
  static constexpr uint16_t kConfiguration = 0x0200;
  static constexpr uint16_t kMuteControl = 0x0100;
  static constexpr uint16_t kVolumeControl = 0x0200;
  static constexpr uint16_t kSampleRateControl = 0x0100;

  Kind kind = kGetDescriptor;
  int value = 0;
  int index = 0;
};

/// A device on the bus, shared by whatever presents it and its driver. Transfers complete at once,
/// and all of it belongs to the main thread.
class UsbDevice {
 public:
  virtual ~UsbDevice() = default;

  virtual UsbIds Ids() const = 0;
  /// Fills or sends `data`, whose numbers are little-endian. False when the device refuses.
  virtual bool Control(const UsbRequest& request, std::span<uint8_t> data) = 0;
  /// The oldest packet of samples that an endpoint has waiting. Returns their number, or 0.
  virtual int ReadPacket(int endpoint, std::span<int16_t> packet) = 0;
  /// Ends the stream that setting the endpoint's sample rate began.
  virtual void CloseEndpoint(int endpoint) = 0;

  bool IsAttached() const { return mAttached; }
  void Unplug() { mAttached = false; }

 private:
  bool mAttached = true;
};

/// The bus as one driver sees it. On it are the devices that have been given to Plug and, unless
/// the clock is stepped, each of the machine's capture devices as a UsbMicrophone.
class UsbHost {
 public:
  /// The device stays on the bus until its Unplug, whether or not there is a host.
  static void Plug(std::shared_ptr<UsbDevice> device);

  UsbHost();
  ~UsbHost();

  /// The devices of one model that this host has not reported yet, oldest first.
  std::vector<std::shared_ptr<UsbDevice>> TakeArrivals(UsbIds model);

 private:
  std::unique_ptr<CaptureDevices> mCaptureDevices;
  uint64_t mLastReported = 0;
};

}  // namespace platform
