#pragma once

#include <memory>

#include "middleware/objects/ObjectMessages.h"
#include "middleware/session/ParticipationManager.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

class ConnectionOrientedStream;
class JobJoinSession;
class JobProcessMessage;
class ProcessAuthentication;
class Station;

/// The first field of a JOIN_RESPONSE.
enum class JoinResponse : uint8_t { kAccepted = 1, kRedirected, kDenied };

/// The checksum that ends every message between stations.
struct DOProtocol {
  static void EncodeBuffer(Buffer* buffer) { buffer->AppendCheckSum(0); }
  /// Strips the checksum. False when it is wrong.
  static bool DecodeBuffer(Buffer* buffer);
};

/// The protocol between the stations of a session, and the ports on which it listens. Each message
/// that arrives is handled later, in a job of its own, and only if its sender is entitled to it.
/// Owned by the ReplicationLayer; used under the system lock, which the listening operations take.
class ObjDupProtocol : public EndPointEventHandler, public ObjectMessages {
 public:
  /// The stream port on which every station listens.
  static constexpr uint8_t kStreamID = 1;
  /// The room for the URL of a redirection, with its terminator.
  static constexpr uint32_t kRedirectURLSize = 256;

  explicit ObjDupProtocol(ConnectionOrientedStream& stream) : mStream(stream) {}
  /// Null without a core.
  static ObjDupProtocol* GetInstance();

  // Listening.
  bool ListenOnWellKnown();
  bool ListenOnArbitrary();
  bool ListenOnAnyPort();
  /// `port` may be null.
  bool IsListening(uint16_t* port = nullptr) const;
  bool IsListeningOnWellKnown() const { return mWellKnownPort != 0; }
  /// Ends every connection, and fails the calls in flight.
  void StopToListen();
  /// Of the stations of one machine, the oldest should have the well-known port.
  bool ShouldGrabWellKnown() const;
  static void AddLocalURLs(Station* station);

  // Sending. The caller keeps the message, and `flags` are the send options of an EndPoint.
  static qResult Send(EndPoint* endPoint, Message& message, uint32_t flags);
  void QueueMessageFromLocalStation(Message& message);
  /// Has the station marked once the messages that are waiting have been handled.
  void QueueEOS(DOHandle station);
  /// A line for a trace.
  static String Describe(Message& message);

  // Joining.
  ProcessAuthentication GetLocalAuthentication() const;
  bool Authenticate(const ProcessAuthentication& joiner) const;
  void SetAuthenticationOptions(uint32_t options) { mAuthenticationOptions = options; }
  std::unique_ptr<Message> CreateJoinRequest() const;
  /// The job that is given the answers, or null.
  void SetJoinJob(JobJoinSession* job) { mJoinJob = job; }
  bool IsJoining() const { return mJoinJob != nullptr; }

  // Receiving.
  void Receive(EndPoint* endPoint, Buffer* buffer) override;
  void FaultDetection(EndPoint* endPoint, uint32_t reason) override;
  void PeerDisconnected(EndPoint* endPoint) override;
  /// Handles the job's message, or suspends the job until the sender is connected.
  void Dispatch(JobProcessMessage& job);

 private:
  uint16_t Listen(uint16_t port);

  /// A null end point stands for the local station.
  void QueueMessage(std::unique_ptr<Message> message, EndPoint* source, bool atFront);
  void ProcessMessage(MessageType type, JobProcessMessage& job);
  void ProcessBundleMessage(Message& bundle);
  void ProcessGetParticipantsRequest(Message& request);

  ConnectionOrientedStream& mStream;
  ParticipationManager mParticipants;
  JobJoinSession* mJoinJob = nullptr;
  uint32_t mAuthenticationOptions = 0;
  uint32_t mAcceptedOptions = 0x7;
  /// 0 while not listening there.
  uint16_t mWellKnownPort = 0;
  uint16_t mArbitraryPort = 0;
};

}  // namespace Dideze
