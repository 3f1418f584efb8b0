#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace usbmic {

/// Where to send a microphone's requests, and where its samples come from.
struct Layout {
  int controlInterface = 0;
  int featureUnit = 0;
  std::optional<int> volumeChannel;  ///< None when the device has no such control.
  std::optional<int> muteChannel;
  int outputTerminal = 0;

  int streamInterface = 0;
  int alternateSetting = 0;
  int endpoint = 0;
  int packetBytes = 0;
};

/// Reads the descriptors of a USB Audio Class 1.0 configuration, which are not trusted. Nothing
/// unless the device can stream every format of standardMic.
std::optional<Layout> AnalyzeConfiguration(std::span<const uint8_t> bytes);

/// A little-endian field. Bytes beyond the end count as zeros.
int ReadField(std::span<const uint8_t> bytes, size_t offset, size_t size = 1);

}  // namespace usbmic
