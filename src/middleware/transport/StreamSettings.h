#pragma once

#include <cstdint>
#include <string_view>

#include "middleware/base/Time.h"

namespace Dideze {

class CompressionAlgorithm;
class EncryptionAlgorithm;

/// Holds the small packets of a stream type back, so that several leave in one datagram. Part of
/// the type's settings; safe on any thread.
class StreamBundling {
 public:
  /// With a delay of 0 nothing is held, but packets that wait for the socket leave together.
  void Enable(int32_t delayMs);
  void Disable();
  bool IsEnabled() const;

  /// Lets go of every packet queued so far.
  void Flush();
  /// Packets queued up to this time may leave. It catches up with the clock after each delay.
  Time GetLastFlushTime();

 private:
  void UpdateFlushTime();

  bool mEnabled = false;
  int32_t mDelay = 0;
  Time mLastFlushTime;
};

/// What all streams of one type share, guarded by the network lock. An end point copies the window
/// size, the initial round-trip time and its two time limits when it is built. Times are in
/// milliseconds.
struct StreamSettings {
  static constexpr uint8_t kDefaultChecksumSeed = 0x5D;

  /// Derives the checksum seed from a text that both stations know. These three take the lock.
  void SetKey(std::string_view key);
  void SetKeepAliveTimeout(uint32_t ms);
  void SetMaxSilenceTime(uint32_t ms);

  uint8_t checksumSeed = kDefaultChecksumSeed;
  CompressionAlgorithm* compression = nullptr;  ///< Lent by the network.
  EncryptionAlgorithm* encryption = nullptr;    ///< Lent by the network.
  StreamBundling bundling;

  uint32_t maxRetransmission = 20;  ///< Sends of one packet, the first included.
  uint32_t keepAliveTimeout = 1000;
  uint32_t maxSilenceTime = 5000;
  uint32_t windowSize = 8;
  float retransmitTimeoutMultiplier = 1.25f;
  float extraRetransmitTimeoutMultiplier = 1.0f;
  uint32_t extraRetransmitTimeoutTrigger = 50;  ///< The send at which the extra one takes over.
  uint32_t initialRTT = 250;
  uint32_t rttRetransmit = 50;         ///< A packet sent this often gives no round-trip sample.
  bool faultDetectionIsActive = true;  ///< Off stops the pings, but not the silence limit.
  bool packetTrace = false;
};

}  // namespace Dideze
