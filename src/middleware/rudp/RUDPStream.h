#pragma once

#include <deque>
#include <map>
#include <memory>
#include <vector>

#include "middleware/rudp/TimeoutManager.h"
#include "middleware/rudp/TransportSignatureGenerator.h"
#include "middleware/transport/ConnectionOrientedStream.h"
#include "middleware/transport/packet/Packet.h"

namespace Dideze {

class RUDPEndPoint;

/// The stream behind "rudp:/" URLs. It keeps an end point for each peer and drives their timers. It
/// answers a peer's first packet without keeping any state, and drops whatever later comes without
/// the signature given in that answer.
class RUDPStream : public ConnectionOrientedStream {
 public:
  /// A null transport becomes the network's in Initialize.
  RUDPStream(Type type, RootTransport* transport);
  /// Destroys every end point, open or not.
  ~RUDPStream() override;

  qResult Initialize() override;
  /// Leaves every end point faulty.
  bool StopListen() override;

  std::string_view GetURLType() const override { return "rudp"; }
  bool ResponsibleForURL(const StationURL& url) const override;
  bool IsCapable(uint32_t capability) const override;

  /// The local UDP port of new end points and of datagrams. 0 leaves it to the transport.
  void SetPreferredPortNumber(uint16_t port) { mPreferredPort = port; }
  uint16_t GetPreferredPortNumber() const;

  EndPoint* OpenEndPoint(const StationURL& url) override;
  EndPoint* OpenEndPoint(uint32_t connectionID) override;
  bool OpenEndPoint(EndPoint* endPoint) override;
  void CloseEndPoint(EndPoint* endPoint) override;
  /// The end points that have not been released.
  uint32_t GetConnectionCount() const { return mConnectionCount.GetCurrent(); }

  EndPoint* FindEndPointByPID(uint32_t id) const override;
  EndPoint* FindEndPointByCID(uint32_t id) const override;
  uint32_t GetEndPointNumber() const override;
  void AddPIDEndPointAssociation(uint32_t id, EndPoint* endPoint) override;
  bool RemovePIDEndPointAssociation(uint32_t id, EndPoint* endPoint) override;
  void AddCIDEndPointAssociation(uint32_t id, EndPoint* endPoint) override;
  bool RemoveCIDEndPointAssociation(uint32_t id, EndPoint* endPoint) override;

  /// Goes to the stream of this one's type and id at the peer.
  qResult Send(const StationURL& to, Buffer* data) override;
  /// Goes to the well-known port of every station on the local network. `to` may be null.
  qResult SendBroadcast(const StationURL* to, Buffer* data) override;

  bool ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort, Packet* packet) override;
  void DoWork() override;

 private:
  friend class RUDPEndPoint;

  struct EndPointUniqueID {
    InetAddress address;
    uint8_t port = 0;

    auto operator<=>(const EndPointUniqueID&) const = default;
  };

  /// What it takes to acknowledge a peer's disconnect again, once the end point is gone.
  struct Farewell {
    EndPointUniqueID peer;
    uint8_t peerSessionID = 0;
    PacketHeader acknowledgement;
    Time time;
  };

  RUDPEndPoint* CreateEndPoint(const StationURL& url, uint16_t localPort);
  RUDPEndPoint* FindEndPoint(const EndPointUniqueID& id) const;
  bool HasRoomFor(const EndPointUniqueID& newcomer) const;
  void ReleaseEndPoint(RUDPEndPoint* endPoint);
  void PurgeDeletedEndPoints();

  bool Send(uint16_t localPort, uint8_t peerPort, PacketOut* packet);
  bool CheckSignature(uint16_t localPort, const Packet& packet) const;
  void AnswerSyn(uint16_t localPort, uint8_t peerPort, const Packet& syn);
  RUDPEndPoint* ServiceConnectionRequest(const InetAddress& from, Buffer* data, uint16_t localPort,
                                         uint8_t peerPort);
  void ServiceUserMsg(const InetAddress& from, Buffer* data);
  void RememberDisconnect(const EndPointUniqueID& peer, const Packet& disconnect,
                          uint32_t peerSignature, uint8_t sessionID);
  /// False when the disconnect is new.
  bool RepeatFarewell(uint16_t localPort, uint8_t peerPort, const Packet& disconnect);

  TimeoutManager mTimeouts;
  TransportSignatureGenerator mSignatures;
  std::multimap<uint32_t, EndPoint*> mByPrincipalID;
  std::multimap<uint32_t, EndPoint*> mByConnectionID;
  std::map<EndPointUniqueID, std::unique_ptr<RUDPEndPoint>> mEndPoints;
  /// Kept until the next periodic work, since an end point may be released from its own code.
  std::vector<std::unique_ptr<RUDPEndPoint>> mReleasedEndPoints;
  /// Of the last few seconds.
  std::deque<Farewell> mFarewells;
  WaterMark mConnectionCount{"RUDP Connections"};
  Time mLastServiceTime;
  /// Calls into end points under way. A handler that blocks runs the transport within such a call.
  int mServiceDepth = 0;
  std::atomic<uint16_t> mPreferredPort = 0;
};

}  // namespace Dideze
