#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace platform {

/// Keeps a UsbMicrophone on the bus for each of the machine's capture devices, with the one that
/// the desktop prefers first. A device records only while its stream is open. Owned by the UsbHost.
class CaptureDevices {
 public:
  /// Null when the machine has no sound system.
  static std::unique_ptr<CaptureDevices> Open();
  ~CaptureDevices();

  /// Now and then, looks for devices that have come or gone.
  void Poll();

 private:
  class Microphone;

  CaptureDevices();
  /// SDL finds a sound server only as it starts, and keeps going while anybody uses sound.
  void StartAgainForNewServer();
  std::vector<std::string> ListNames() const;

  std::string mPreferred;
  std::optional<int64_t> mServerStart;  ///< Of the server that SDL can have found.
  std::vector<std::shared_ptr<Microphone>> mMicrophones;
  int64_t mNextScanNanos = 0;
};

}  // namespace platform
