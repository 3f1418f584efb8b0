#include "middleware/transport/Network.h"

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/crypto/LZoCompression.h"
#include "middleware/crypto/ZLibCompression.h"
#include "middleware/transport/nat/NATTraversalEngine.h"
#include "middleware/transport/udp/UDPTransport.h"

namespace Dideze {
namespace {

/// The stream types whose payloads are compressed and enciphered.
constexpr StreamType kEncodedTypes[] = {StreamType{2}, StreamType::BackEnd};

std::unique_ptr<CompressionAlgorithm> CreateCompression(Network::ECompAlgo algorithm) {
  switch (algorithm) {
    case Network::ZLib:
      _QLOG(EventLog::Info, "Network: set ZLib as compression engine");
      return std::make_unique<ZLibCompression>();
    case Network::LZo:
      _QLOG(EventLog::Info, "Network: set LZo as compression engine");
      return std::make_unique<LZoCompression>();
    case Network::NoCompression:
      _QLOG(EventLog::Info, "Network: no compression engine used");
      break;
  }
  return nullptr;
}

}  // namespace

Network* Network::AcquireInstance() {
  ScopedCS lock(GetLock());
  Network* network = GetInstance();
  if (!network) return new Network;
  network->AcquireRef();
  return network;
}

void Network::ReleaseInstance() {
  ScopedCS lock(GetLock());
  if (Network* network = GetInstance()) network->ReleaseRef();
}

const CriticalSection& Network::GetLock() { return Scheduler::SystemLock(); }

void Network::UseCompressionAlgorithm(ECompAlgo algorithm) {
  ScopedCS lock(GetLock());
  s_eCompAlgo = algorithm;
  if (Network* network = GetInstance()) network->InitCompression(algorithm);
}

void Network::RegisterTransportAdapter(TransportAdapter* adapter) {
  ScopedCS lock(GetLock());
  s_pTransportAdapter = adapter;
  if (SocketDriver* driver = adapter->GetSocketDriver()) Socket::SetDriver(driver);
  adapter->Load();
}

TransportAdapter* Network::GetTransportAdapter() {
  static TransportAdapter sStandardAdapter;
  ScopedCS lock(GetLock());
  return s_pTransportAdapter ? s_pTransportAdapter : &sStandardAdapter;
}

Network::Network()
    : m_pRootTransport(std::make_unique<UDPTransport>()),
      m_pNATTraversalEngine(std::make_unique<NATTraversalEngine>()) {
  m_pRootTransport->Initialize();
  InitCompression(s_eCompAlgo);
  if (s_bEncryptionEnabled) SetRC4Encryption();
}

Network::~Network() {
  // Closing the ports edits the local URLs, so it is done while the network can still be found.
  m_pNATTraversalEngine.reset();
  m_pRootTransport.reset();
  GetTransportAdapter()->Unload();
  s_pTransportAdapter = nullptr;
  for (const StreamType type : kEncodedTypes) {
    Stream::GetSettings(type)->compression = nullptr;
    Stream::GetSettings(type)->encryption = nullptr;
  }
}

void Network::InitCompression(ECompAlgo algorithm) {
  m_pCompressionAlgorithm = CreateCompression(algorithm);
  for (const StreamType type : kEncodedTypes) {
    Stream::GetSettings(type)->compression = m_pCompressionAlgorithm.get();
  }
}

void Network::SetRC4Encryption() {
  _QLOG(EventLog::Info, "Network: set RC4 encryption engine");
  for (const StreamType type : kEncodedTypes) {
    Stream::GetSettings(type)->encryption = &m_oRC4Encryption;
  }
}

qList<StationURL> Network::GetLocalURLs() const {
  ScopedCS lock(GetLock());
  return m_lstLocalURLs;
}

void Network::AddLocalURL(const StationURL& url) {
  ScopedCS lock(GetLock());
  if (std::ranges::count(m_lstLocalURLs, url) == 0) m_lstLocalURLs.push_back(url);
}

bool Network::RemoveLocalURL(const StationURL& url) {
  ScopedCS lock(GetLock());
  return m_lstLocalURLs.remove(url) != 0;
}

// Machines that run the same software often have a private address in common, at which this station
// would only reach itself.
void Network::SortAndFilterTargetURLs(qList<StationURL>* targets) const {
  ScopedCS lock(GetLock());
  targets->remove_if([this](const StationURL& url) {
    return !url.IsPublic() && std::ranges::count(m_lstLocalURLs, url.GetInetAddress(),
                                                 &StationURL::GetInetAddress) != 0;
  });
  GetTransportAdapter()->SortAndFilterTargetURLs(m_lstLocalURLs, targets);
}

}  // namespace Dideze
