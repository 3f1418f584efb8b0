#pragma once

#include <atomic>
#include <memory>
#include <span>

#include "middleware/base/RootObject.h"
#include "middleware/transport/nat/URLProbe.h"

namespace Dideze {

class Buffer;
class ByteStream;
class NATTraversalEngine;
class NATTraversalStream;

/// The back-end service through which stations ask each other for probes.
class NATRelayInterface : public VirtualRootObject {
 public:
  /// Has the stations behind these URLs probe this one.
  virtual void RelayProbeRequest(const qList<StationURL>& urls) = 0;

  /// For the implementation, when the service asks this station to probe another.
  void RequestProbe(const StationURL& url);

 private:
  friend class NATTraversalEngine;

  NATTraversalEngine* mEngine = nullptr;
};

/// The back-end service that tells a station how its packets look from outside.
class NATEchoInterface : public VirtualRootObject {
 public:
  /// Wraps `payload` as a packet for the service, and says where that goes.
  virtual bool PrepareMessage(Buffer* payload, ByteStream* packet, StationURL* destination) = 0;
};

/// Opens a way through address translators: two stations probe each other at the same time, and
/// each learns the port and the ping time of the other. It works while a relay is registered. Owned
/// by the Network; safe on any thread.
class NATTraversalEngine : public RootObject {
 public:
  /// In milliseconds: the interval of the engine's work, and how long a URL is probed after it was
  /// last asked for.
  static inline std::atomic<uint32_t> s_tiFrequency = 500;
  static inline std::atomic<uint32_t> s_tiProbeLifetime = 60000;

  NATTraversalEngine();
  ~NATTraversalEngine();

  /// The id that the back end gave this station. While it is 0, nothing is sent.
  uint32_t GetLocalCID() const { return mLocalCID; }
  void SetLocalCID(uint32_t id) { mLocalCID = id; }

  /// One of each is registered at a time; they are lent.
  bool RegisterRelay(NATRelayInterface* relay);
  bool UnregisterRelay();
  bool RegisterEcho(NATEchoInterface* echo);
  bool UnregisterEcho();

  /// Probes the URL and has its station probe back. False without a relay, or without a back-end
  /// connection id in the URL.
  bool PrepareNATTraversal(const StationURL& url);
  bool PrepareNATTraversal(const qList<StationURL>& urls);
  /// False for a URL that is being probed or has lately answered, whose lifetime then starts again.
  bool AddURLToProbe(const StationURL& url, bool requestRelay);

  /// False unless probing has changed the URL.
  bool GetUpdatedURL(const StationURL& url, StationURL* out);
  /// kUnreached until a probe has been answered.
  uint32_t GetURLPingTime(const StationURL& url);

  // For the stream.
  void Execute();
  void ReceiveMessage(const StationURL& from, Buffer* data);

 private:
  enum class Msg : uint8_t { Probe, ProbeReply };

  void SendProbe(Msg type, const StationURL& to, Time time);
  void ReceiveProbe(Msg type, const StationURL& from, uint32_t connectionID, Time time);

  std::atomic<uint32_t> mLocalCID = 0;
  std::unique_ptr<NATTraversalStream> mStream;
  URLProbeList mProbes;
  Time mNextWorkTime;
  NATRelayInterface* mRelay = nullptr;
  NATEchoInterface* mEcho = nullptr;
};

}  // namespace Dideze
