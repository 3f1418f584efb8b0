#pragma once

#include <atomic>
#include <vector>

#include "middleware/base/RootObject.h"
#include "middleware/base/Time.h"
#include "middleware/sockets/EmulationDevice.h"
#include "middleware/transport/TransportPerfCounters.h"
#include "middleware/transport/TransportResult.h"
#include "middleware/transport/TransportStreamManager.h"

namespace Dideze {

class Buffer;
class InetAddress;
class PacketOut;
class Router;
class StationURL;

/// Gets a look at data that the transport is about to reject.
class PacketRecognizer : public VirtualRootObject {
 public:
  /// True takes the data.
  virtual bool Recognize(Buffer* data, const StationURL& from) = 0;
};

/// Stands between the streams and the sockets, as an address translator would.
class VirtualNATDevice : public VirtualRootObject {
 public:
  /// May rewrite the destination. True takes the packet, which then does not leave.
  virtual bool TranslateOutgoing(StationURL* destination) = 0;
};

/// Moves packets between the streams and the local ports. Owned by the Network; every operation is
/// safe on any thread.
class RootTransport : public VirtualRootObject {
 public:
  /// The largest datagram that is built or received.
  static constexpr uint32_t kMTU = 1000;

  /// Settings of the host. Times are in milliseconds.
  static inline std::atomic<uint16_t> s_uiWellKnownPortNumber = 9103;
  static inline std::atomic<uint32_t> s_uiDefaultConnectionTimeout = 30000;
  /// How long a transport's own thread waits for traffic, and then sleeps if none came.
  static inline std::atomic<uint32_t> s_uiIOWaitTime = 10;
  static inline std::atomic<uint32_t> s_uiIdleSleepTime = 0;
  /// For a host that is about to end: from this time on, every peer counts as lost. 0 for never.
  static inline std::atomic<Time> s_tiEndOfPatience = Time();

  /// Null without a network.
  static RootTransport* GetInstance();
  static uint16_t GetWellKnownPortNumber() { return s_uiWellKnownPortNumber; }
  static uint32_t GetDefaultConnectionTimeout() { return s_uiDefaultConnectionTimeout; }
  static bool PatienceIsOver() { return Time::ConvertDeadlineToTimeout(s_tiEndOfPatience) == 0; }

  virtual qResult Initialize() { return Result::kSuccess; }

  /// Opens a local port, or adds a listener to one that is open. Port 0 shares the lowest open port
  /// if that has the same socket type, and otherwise takes a free one. A port that is published
  /// becomes the preferred one, and the network's local URLs list it at the machine's present
  /// addresses. `boundPort` may be null.
  virtual bool StartListen(uint16_t port, uint16_t* boundPort, bool publish,
                           uint32_t socketType) = 0;
  /// Drops one listener, and closes the port with the last.
  virtual bool StopListen(uint16_t port) = 0;
  /// Closes every port.
  virtual bool StopListen() = 0;
  virtual uint32_t GetNbListeningPorts() const = 0;

  /// Queues a stream's packet for its peer address. A deferred one waits for the next pass.
  virtual bool Send(uint16_t localPort, StreamType type, uint8_t sourcePort,
                    uint8_t destinationPort, PacketOut* packet, bool defer) = 0;
  /// Sends bare bytes to a "udp:/" URL.
  virtual qResult Send(const StationURL& to, Buffer* data) = 0;
  /// Treats a datagram as if it had arrived on a local port.
  virtual bool Receive(uint16_t localPort, Buffer* datagram, const InetAddress& from) = 0;

  virtual Router* GetRouter() = 0;
  /// The packets alive in the process, and roughly the bytes that they take.
  virtual uint32_t GetPacketQueueSize() const = 0;
  virtual uint32_t GetEstimatedPacketQueueMemoryUsage() const = 0;

  /// Logs data that nobody understood. False when a recognizer took it instead.
  bool RejectPacket(Buffer* data, const InetAddress& from);

  /// Hooks are lent, and must outlive their registration.
  void RegisterPacketRecognizer(PacketRecognizer* recognizer);
  void UnregisterPacketRecognizer(PacketRecognizer* recognizer);
  void AttachVNATDevice(VirtualNATDevice* device);
  void DetachVNATDevice() { AttachVNATDevice(nullptr); }

  uint32_t GetMTU() const { return kMTU; }
  /// The port from which streams send unless they name one; 0 until a port is published.
  uint16_t GetPreferredLocalPort() const { return mPreferredLocalPort; }

  TransportStreamManager* GetStreamManager() { return &mStreamManager; }
  TransportPerfCounters& GetPerfCounters() { return mPerfCounters; }
  OutputEmulationDevice* GetOutputEmulationDevice() { return &mOutputEmulation; }
  InputEmulationDevice* GetInputEmulationDevice() { return &mInputEmulation; }

 protected:
  void SetPreferredLocalPort(uint16_t port) { mPreferredLocalPort = port; }
  /// Shows the packet to the NAT device, if there is one. True when the device took it.
  bool TranslateOutgoing(PacketOut* packet);

 private:
  bool LogsRejection();

  TransportPerfCounters mPerfCounters;
  OutputEmulationDevice mOutputEmulation;
  InputEmulationDevice mInputEmulation;
  TransportStreamManager mStreamManager{this};
  VirtualNATDevice* mNATDevice = nullptr;
  std::atomic<uint16_t> mPreferredLocalPort = 0;
  std::vector<PacketRecognizer*> mRecognizers;
  Time mLogPeriodStart;
  int mLoggedRejections = 0;
};

}  // namespace Dideze
