#pragma once

#include <memory>

#include "middleware/base/SystemSetting.h"
#include "middleware/crypto/ChecksumAlgorithm.h"
#include "middleware/crypto/EncryptionAlgorithm.h"
#include "middleware/session/discovery/SessionDiscoveryTable.h"
#include "middleware/transport/Network.h"

namespace Dideze {

/// Finds sessions, and answers those who look, by enciphered broadcasts on the local network. Owned
/// by the facade; used under the system lock.
class LANSessionDiscovery : public SessionDiscoveryProtocol {
 public:
  static constexpr const char* kType = "LAN";

  // The host's settings. Stations find each other only if they agree on the port and the key.
  static inline std::atomic<bool> s_bEnabled = true;
  /// When it is taken, a free port is used, from which the station can still search.
  static inline std::atomic<uint16_t> s_ui16DefaultPort = 9100;
  static inline std::atomic<bool> s_bLetDuplicasRespond = false;
  static TextSetting& BroadcastAddressSetting();
  /// The key is the text, digested so many times.
  static TextSetting& KeyTextSetting();
  static SystemSetting& KeyIterationsSetting();

  LANSessionDiscovery();
  ~LANSessionDiscovery() override;

  const char* GetType() const override { return kType; }
  /// 0 while not listening.
  uint16_t GetPort() const { return mPort; }
  void ProbeSessions() override;
  void UpdateDescription(SessionDescription*) override { TryListenOnWellKnown(); }
  bool ReceiveMessage(const Buffer& datagram, const StationURL& from) override;

 private:
  class DiscoveryStream;
  enum MessageKind : uint32_t { kProbeRequest = 1, kProbeResponse };

  void TryListenOnWellKnown();
  void StopListen();
  void SendMessage(const ByteStream& message, const InetAddress& to);
  void ProcessProbeRequest(ByteStream& request, const StationURL& from);
  void ProcessProbeResponse(ByteStream& response, const StationURL& from);

  Network::Use mNetwork;
  RC4Encryption mCipher;
  MD5Checksum mChecksum;
  std::unique_ptr<DiscoveryStream> mStream;
  uint32_t mProbeTag = 0;
  uint16_t mPort = 0;
};

}  // namespace Dideze
