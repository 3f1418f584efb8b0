#include "platform/audio/usb/UsbHost.h"

#include "platform/audio/usb/CaptureDevices.h"
#include "platform/machine/Clock.h"

namespace platform {
namespace {

struct Port {
  uint64_t serial = 0;
  std::weak_ptr<UsbDevice> device;
};

std::vector<Port>& Ports() {
  static std::vector<Port> sPorts;
  return sPorts;
}

}  // namespace

void UsbHost::Plug(std::shared_ptr<UsbDevice> device) {
  static uint64_t sSerial = 0;
  std::erase_if(Ports(), [](const Port& port) { return port.device.expired(); });
  Ports().push_back({++sSerial, device});
}

UsbHost::UsbHost() : mCaptureDevices(Clock::IsStepped() ? nullptr : CaptureDevices::Open()) {}

UsbHost::~UsbHost() = default;

std::vector<std::shared_ptr<UsbDevice>> UsbHost::TakeArrivals(UsbIds model) {
  if (mCaptureDevices) mCaptureDevices->Poll();
  std::vector<std::shared_ptr<UsbDevice>> arrivals;
  for (const Port& port : Ports()) {
    if (port.serial <= mLastReported) continue;
    mLastReported = port.serial;
    const std::shared_ptr<UsbDevice> device = port.device.lock();
    if (device && device->IsAttached() && device->Ids() == model) arrivals.push_back(device);
  }
  return arrivals;
}

}  // namespace platform
