#include "middleware/rudp/RUDPStream.h"

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/rudp/RUDPEndPoint.h"
#include "middleware/transport/ConnectionManager.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constexpr int64_t kTimerResolutionMs = 25;

/// A peer repeats its disconnect for this long.
constexpr int64_t kFarewellMs = ConnectionManager::kDisconnectTimeoutMs;
constexpr size_t kMaxFarewells = 256;

/// Far more players than share one address. Without a limit, a single host could fill the memory
/// with connections that it never uses.
constexpr size_t kMaxEndPointsAtAddress = 256;

using Associations = std::multimap<uint32_t, EndPoint*>;

EndPoint* FindFirst(const Associations& associations, uint32_t id) {
  ScopedCS lock(Network::GetLock());
  const auto first = associations.lower_bound(id);
  return first != associations.end() && first->first == id ? first->second : nullptr;
}

bool Remove(Associations& associations, uint32_t id, const EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  for (auto [entry, last] = associations.equal_range(id); entry != last; ++entry) {
    if (entry->second != endPoint) continue;
    associations.erase(entry);
    return true;
  }
  return false;
}

Buffer* NullIfEmpty(Buffer* data) { return data->GetContentSize() != 0 ? data : nullptr; }

}  // namespace

RUDPStream::RUDPStream(Type type, RootTransport* transport)
    : ConnectionOrientedStream(type, transport) {}

RUDPStream::~RUDPStream() {
  ScopedCS lock(Network::GetLock());
  if (IsListening()) RUDPStream::StopListen();
  mEndPoints.clear();
  mReleasedEndPoints.clear();
}

qResult RUDPStream::Initialize() {
  UseNetworkTransportByDefault();
  return Result::kSuccess;
}

bool RUDPStream::StopListen() {
  ScopedCS lock(Network::GetLock());
  ConnectionOrientedStream::StopListen();
  // The callbacks of connects in progress may release end points, which changes the map.
  std::vector<RUDPEndPoint*> endPoints;
  for (const auto& [id, endPoint] : mEndPoints) endPoints.push_back(endPoint.get());
  for (RUDPEndPoint* endPoint : endPoints) endPoint->SetConnectionState(EndPoint::Faulty);
  return true;
}

bool RUDPStream::ResponsibleForURL(const StationURL& url) const {
  return url.GetURLType() == StationURL::URLType::RUDP;
}

bool RUDPStream::IsCapable(uint32_t capability) const {
  return capability >= 1 && capability <= 7 && capability != 5;
}

uint16_t RUDPStream::GetPreferredPortNumber() const {
  const uint16_t port = mPreferredPort;
  return port != 0 ? port : GetTransport()->GetPreferredLocalPort();
}

EndPoint* RUDPStream::OpenEndPoint(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  EndPoint* endPoint = CreateEndPoint(url, GetPreferredPortNumber());
  if (endPoint) endPoint->_Open();
  return endPoint;
}

EndPoint* RUDPStream::OpenEndPoint(uint32_t connectionID) {
  ScopedCS lock(Network::GetLock());
  EndPoint* endPoint = FindEndPointByCID(connectionID);
  if (endPoint) endPoint->_Open();
  return endPoint;
}

bool RUDPStream::OpenEndPoint(EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  endPoint->_Open();
  return true;
}

void RUDPStream::CloseEndPoint(EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  endPoint->_Close();
  ReleaseEndPoint(static_cast<RUDPEndPoint*>(endPoint));
}

RUDPEndPoint* RUDPStream::CreateEndPoint(const StationURL& url, uint16_t localPort) {
  if (!url.IsValid()) return nullptr;
  std::unique_ptr<RUDPEndPoint>& endPoint = mEndPoints[{url.GetInetAddress(), url.GetStreamID()}];
  if (!endPoint) {
    endPoint = std::make_unique<RUDPEndPoint>(this, url, localPort);
    mConnectionCount.Inc();
  }
  return endPoint.get();
}

RUDPEndPoint* RUDPStream::FindEndPoint(const EndPointUniqueID& id) const {
  const auto found = mEndPoints.find(id);
  return found != mEndPoints.end() ? found->second.get() : nullptr;
}

bool RUDPStream::HasRoomFor(const EndPointUniqueID& newcomer) const {
  if (FindEndPoint(newcomer)) return true;
  const uint32_t address = newcomer.address.GetAddress();
  size_t count = 0;
  for (auto other = mEndPoints.lower_bound({InetAddress(address, 0), 0});
       other != mEndPoints.end() && other->first.address.GetAddress() == address; ++other) {
    if (++count == kMaxEndPointsAtAddress) return false;
  }
  return true;
}

void RUDPStream::ReleaseEndPoint(RUDPEndPoint* endPoint) {
  if (endPoint->IsOpen() || endPoint->PeerIsConnected()) return;
  const EndPointUniqueID id{endPoint->GetPeerAddress(), endPoint->GetPeerPort()};
  const bool releasedBefore = FindEndPoint(id) != endPoint;
  if (releasedBefore) return;

  mReleasedEndPoints.push_back(std::move(mEndPoints.extract(id).mapped()));
  mConnectionCount.Dec();
  endPoint->SetConnectionID(0);
  endPoint->SetPrincipalID(0);
}

void RUDPStream::PurgeDeletedEndPoints() {
  // A handler may have opened one again since its release, to keep a message that came from it.
  std::erase_if(mReleasedEndPoints, [](const auto& endPoint) { return !endPoint->IsOpen(); });
}

EndPoint* RUDPStream::FindEndPointByPID(uint32_t id) const { return FindFirst(mByPrincipalID, id); }

EndPoint* RUDPStream::FindEndPointByCID(uint32_t id) const {
  return FindFirst(mByConnectionID, id);
}

uint32_t RUDPStream::GetEndPointNumber() const {
  ScopedCS lock(Network::GetLock());
  return mByConnectionID.size();
}

void RUDPStream::AddPIDEndPointAssociation(uint32_t id, EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  mByPrincipalID.emplace(id, endPoint);
}

bool RUDPStream::RemovePIDEndPointAssociation(uint32_t id, EndPoint* endPoint) {
  return Remove(mByPrincipalID, id, endPoint);
}

void RUDPStream::AddCIDEndPointAssociation(uint32_t id, EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  mByConnectionID.emplace(id, endPoint);
}

bool RUDPStream::RemoveCIDEndPointAssociation(uint32_t id, EndPoint* endPoint) {
  return Remove(mByConnectionID, id, endPoint);
}

qResult RUDPStream::Send(const StationURL& to, Buffer* data) {
  if (!to.IsValid()) return Result::kInvalidURL;
  if (!data) return Result::kInvalidArgument;
  const auto packet = MakeRef<PacketOut>(nullptr, PacketType::User, 0, data);
  packet->SetPeerAddress(to.GetInetAddress());
  const bool sent = Send(GetPreferredPortNumber(), GetStreamID(), packet.Get());
  return sent ? Result::kSuccess : Result::kIOError;
}

qResult RUDPStream::SendBroadcast(const StationURL* to, Buffer* data) {
  qList<StationURL> localURLs;
  Network::GetTransportAdapter()->GetLocalURLs(&localURLs);
  StationURL everyone = to ? *to : StationURL();
  everyone.SetInetAddress({localURLs.empty() ? InetAddress::kLoopback : InetAddress::kBroadcast,
                           RootTransport::GetWellKnownPortNumber()});
  return Send(everyone, data);
}

bool RUDPStream::Send(uint16_t localPort, uint8_t peerPort, PacketOut* packet) {
  return GetTransport()->Send(localPort, GetType(), GetStreamID(), peerPort, packet, false);
}

bool RUDPStream::ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort, Packet* packet) {
  // That may be a late one of the sender's last connection, and is nothing to warn of.
  if (!CheckSignature(localPort, *packet)) return true;
  const InetAddress& from = packet->GetPeerAddress();
  const PacketType type = packet->GetType();
  const bool isRequest = !packet->HasFlag(PacketHeader::kAck);

  ++mServiceDepth;
  RUDPEndPoint* endPoint = nullptr;
  if (type == PacketType::User) {
    ServiceUserMsg(from, packet->GetPayload());
  } else if (type == PacketType::Syn && isRequest) {
    AnswerSyn(localPort, sourcePort, *packet);
  } else if (type == PacketType::Connect && isRequest) {
    endPoint = ServiceConnectionRequest(from, packet->GetPayload(), localPort, sourcePort);
  } else if (type != PacketType::Disconnect || !isRequest ||
             !RepeatFarewell(localPort, sourcePort, *packet)) {
    endPoint = FindEndPoint({from, sourcePort});
  }
  if (endPoint && !endPoint->IsFaulty()) endPoint->ServiceIncomingPacket(packet);
  --mServiceDepth;
  return true;
}

bool RUDPStream::CheckSignature(uint16_t localPort, const Packet& packet) const {
  if (packet.GetType() == PacketType::Syn || packet.GetType() == PacketType::User) return true;
  const uint32_t expected = mSignatures.ComputeSourceSignature(packet.GetPeerAddress());
  if (packet.Header().signature == expected) return true;
  _QLOG(EventLog::Info, "%u: Bad Signature (0x%x,0x%x), Packet size %u from %s, Dropped !",
        localPort, packet.Header().signature, expected, packet.GetSize(),
        packet.GetPeerAddress().ToStr().c_str());
  return false;
}

void RUDPStream::AnswerSyn(uint16_t localPort, uint8_t peerPort, const Packet& syn) {
  const auto ack = MakeRef<PacketOut>(nullptr, PacketType::Syn, PacketHeader::kAck);
  ack->SetSeqId(syn.GetSeqId());
  ack->SetPeerAddress(syn.GetPeerAddress());
  ack->Header().connectionSignature = mSignatures.ComputeSourceSignature(syn.GetPeerAddress());
  Send(localPort, peerPort, ack.Get());
}

RUDPEndPoint* RUDPStream::ServiceConnectionRequest(const InetAddress& from, Buffer* data,
                                                   uint16_t localPort, uint8_t peerPort) {
  if (!HasRoomFor({from, peerPort})) return nullptr;
  StationURL url(from);
  url.SetStreamID(peerPort);
  RUDPEndPoint* endPoint = CreateEndPoint(url, localPort);
  if (endPoint->PeerIsConnected()) return endPoint;

  TransportEventHandler* handler = GetEventHandler();
  if (handler &&
      !handler->ConnectionRequest(this, endPoint->GetURL(), NullIfEmpty(data), endPoint)) {
    ReleaseEndPoint(endPoint);
    return nullptr;
  }
  endPoint->SetConnectReply(data);
  return endPoint;
}

void RUDPStream::RememberDisconnect(const EndPointUniqueID& peer, const Packet& disconnect,
                                    uint32_t peerSignature, uint8_t sessionID) {
  if (mFarewells.size() == kMaxFarewells) mFarewells.pop_front();
  mFarewells.push_back({.peer = peer,
                        .peerSessionID = disconnect.Header().sessionID,
                        .acknowledgement = {.type = PacketType::Disconnect,
                                            .flags = PacketHeader::kAck,
                                            .sessionID = sessionID,
                                            .signature = peerSignature,
                                            .sequenceID = disconnect.GetSeqId()},
                        .time = Time::GetTime()});
}

// The first acknowledgement was lost. The end point may have gone since, or have made way for the
// peer's next connection.
bool RUDPStream::RepeatFarewell(uint16_t localPort, uint8_t peerPort, const Packet& disconnect) {
  const EndPointUniqueID peer{disconnect.GetPeerAddress(), peerPort};
  const auto known = std::ranges::find_if(mFarewells, [&](const Farewell& farewell) {
    return farewell.peer == peer && farewell.peerSessionID == disconnect.Header().sessionID &&
           farewell.acknowledgement.sequenceID == disconnect.GetSeqId();
  });
  if (known == mFarewells.end()) return false;
  const auto ack = MakeRef<PacketOut>(nullptr, PacketType::Disconnect, 0);
  ack->Header() = known->acknowledgement;
  ack->SetPeerAddress(peer.address);
  Send(localPort, peerPort, ack.Get());
  return true;
}

void RUDPStream::ServiceUserMsg(const InetAddress& from, Buffer* data) {
  if (TransportEventHandler* handler = GetEventHandler()) {
    handler->Receive(this, NullIfEmpty(data), StationURL(from));
  }
}

void RUDPStream::DoWork() {
  const Time now = Time::GetTime();
  if (mLastServiceTime.IsZero()) mLastServiceTime = now;
  if (now - mLastServiceTime > kTimerResolutionMs) {
    mLastServiceTime = now;
    ++mServiceDepth;
    mTimeouts.ServicePacketTimeouts();
    --mServiceDepth;
  }
  if (mServiceDepth == 0) PurgeDeletedEndPoints();
  while (!mFarewells.empty() && now - mFarewells.front().time > kFarewellMs) mFarewells.pop_front();
}

}  // namespace Dideze
