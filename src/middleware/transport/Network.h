#pragma once

#include <memory>

#include "middleware/core/Core.h"
#include "middleware/crypto/EncryptionAlgorithm.h"
#include "middleware/transport/StationURL.h"
#include "middleware/transport/TransportAdapter.h"
#include "middleware/transport/nat/ConnectivityManager.h"

namespace Dideze {

class CompressionAlgorithm;
class NATTraversalEngine;
class RootTransport;

/// The transport machinery of the middleware instance: the UDP transport, the NAT engine, the
/// station's own URLs and the payload engines. It exists while it has users. Safe on any thread.
class Network : public RefCountedObject {
 public:
  enum ECompAlgo : int { NoCompression, ZLib, LZo };

  /// Counts as a user of the network while it lives.
  class Use {
   public:
    [[nodiscard]] Use() : mNetwork(AcquireInstance()) {}
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;
    ~Use() { ReleaseInstance(); }

    Network* operator->() const { return mNetwork; }

   private:
    Network* mNetwork;
  };

  /// Read when a network is created.
  static inline std::atomic<bool> s_bEncryptionEnabled = true;

  static Network* GetInstance() {
    return PseudoSingleton::FindInstance<Network>(InstanceSlot::kNetwork);
  }
  static Network* AcquireInstance();
  static void ReleaseInstance();

  /// The lock over all of the transport: the scheduler's system lock.
  static const CriticalSection& GetLock();

  /// Applies at once to a network that exists, and to those created later.
  static void UseCompressionAlgorithm(ECompAlgo algorithm);

  /// Lasts until the network is destroyed.
  static void RegisterTransportAdapter(TransportAdapter* adapter);
  static TransportAdapter* GetTransportAdapter();

  RootTransport* GetRootTransport() const { return m_pRootTransport.get(); }
  NATTraversalEngine* GetNATTraversalEngine() const { return m_pNATTraversalEngine.get(); }
  ConnectivityManager* GetConnectivityManager() { return &m_oConnectivityManager; }

  /// A copy of the station's own URLs.
  qList<StationURL> GetLocalURLs() const;
  /// Does nothing when a URL of the same text is listed.
  void AddLocalURL(const StationURL& url);
  bool RemoveLocalURL(const StationURL& url);
  void SortAndFilterTargetURLs(qList<StationURL>* targets) const;

 private:
  Network();
  ~Network() override;

  void InitCompression(ECompAlgo algorithm);
  void SetRC4Encryption();

  static inline ECompAlgo s_eCompAlgo = ZLib;
  static inline TransportAdapter* s_pTransportAdapter = nullptr;

  Core::Use mCore;
  qList<StationURL> m_lstLocalURLs;
  RC4Encryption m_oRC4Encryption;
  std::unique_ptr<CompressionAlgorithm> m_pCompressionAlgorithm;
  ConnectivityManager m_oConnectivityManager;
  std::unique_ptr<RootTransport> m_pRootTransport;
  std::unique_ptr<NATTraversalEngine> m_pNATTraversalEngine;
  PseudoSingleton m_oPseudoSingleton{InstanceSlot::kNetwork, this};
};

}  // namespace Dideze
