// Sending and receiving, and who may send what.

#include "middleware/replication/ObjDupProtocol.h"

#include "middleware/base/Clocks.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/replication/MessageJobs.h"
#include "middleware/replication/ObjectMessageHandlers.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/replication/connection/JobConnectStation.h"
#include "middleware/replication/join/JobJoinSession.h"
#include "middleware/replication/join/JobProcessJoinRequest.h"
#include "middleware/rmc/ProductInfo.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

using enum MessageType;

bool NeedsConnection(MessageType type) {
  return type == UPDATE || type == DELETE || type == ACTION || type == CALL_OUTCOME ||
         type == RMC_CALL || type == RMC_RESPONSE || type == FETCH || type == DOPROTOCOL;
}

/// Whoever asks to join is to hear at once that it is too late.
bool IsHandledDuringTermination(MessageType type) {
  return type == CALL_OUTCOME || type == RMC_CALL || type == RMC_RESPONSE ||
         type == MESSAGE_BUNDLE || type == DOPROTOCOL || type == EOS || type == JOIN_REQUEST ||
         type == GET_PARTICIPANTS_REQUEST;
}

/// Invalid for a connection that does not belong to a station of this session.
DOHandle StationAt(const EndPoint* endPoint) {
  const DOHandle local = Station::GetLocalStation();
  if (!endPoint || !local.IsValid()) return local;
  const DOHandle peer(endPoint->GetConnectionID());
  return peer.IsA(Station::s_uiClassID) && peer != local ? peer : DOHandle();
}

bool IsFaulty(DOHandle handle) {
  const Station* station = Station::Find(handle);
  return station && station->IsFaulty();
}

/// True when the job has been left with the job that connects the station.
bool AwaitsConnection(JobProcessMessage& job, DOHandle station) {
  StationManager* manager = StationManager::GetInstance();
  if (manager->ConnectStation(station) != PeerLayer::kConnecting) return false;
  job.GetMessage().SetToBegining();
  job.SetToSuspended();
  manager->GetLatestConnectionJob(station)->QueueJob(&job);
  return true;
}

Ref<Buffer> Encode(Message& message) {
  auto buffer = MakeRef<Buffer>();
  *buffer += *message.GetBuffer();
  DOProtocol::EncodeBuffer(buffer.Get());
  return buffer;
}

void ProcessJoinRequest(Message& request) {
  EndPoint* endPoint = request.GetSourceEndPoint();
  if (StationAt(endPoint).IsValid()) return;
  std::optional<JobProcessJoinRequest::Applicant> applicant{std::in_place};
  if (!ExtractValues(request, applicant->authentication, applicant->identification)) {
    applicant.reset();
  }
  Scheduler::GetInstance()->Queue(MakeRef<JobProcessJoinRequest>(endPoint, std::move(applicant)));
}

void ProcessEOS(Message& marker) {
  DOHandle handle;
  if (marker.GetSourceEndPoint() || !ExtractValues(marker, handle)) return;
  if (Station* station = Station::Find(handle)) station->SetAtEOS();
}

}  // namespace

bool DOProtocol::DecodeBuffer(Buffer* buffer) {
  if (!buffer->IsCheckSumValid(0)) return false;
  buffer->StripCheckSum();
  return true;
}

ObjDupProtocol* ObjDupProtocol::GetInstance() {
  return ReplicationLayer::Find(&ReplicationLayer::protocol);
}

qResult ObjDupProtocol::Send(EndPoint* endPoint, Message& message, uint32_t flags) {
  return endPoint->_Send(Encode(message).Get(), flags);
}

void ObjDupProtocol::QueueMessageFromLocalStation(Message& message) {
  Receive(nullptr, Encode(message).Get());
}

void ObjDupProtocol::QueueEOS(DOHandle station) {
  QueueMessageFromLocalStation(*CreateMessage(EOS, station));
}

ProcessAuthentication ObjDupProtocol::GetLocalAuthentication() const {
  return ProcessAuthentication(ProductInfo::FindPreferedInstance(VuvUProductInfo::kProductID),
                               mAuthenticationOptions);
}

bool ObjDupProtocol::Authenticate(const ProcessAuthentication& joiner) const {
  return GetLocalAuthentication().Authenticate(joiner, mAcceptedOptions);
}

std::unique_ptr<Message> ObjDupProtocol::CreateJoinRequest() const {
  return CreateMessage(JOIN_REQUEST, GetLocalAuthentication(),
                       ReplicationLayer::GetInstance()->localIdentification);
}

void ObjDupProtocol::Receive(EndPoint* endPoint, Buffer* buffer) {
  if (!buffer || !DOProtocol::DecodeBuffer(buffer)) return;
  auto message = std::make_unique<Message>(buffer);
  if (message->IsValid()) {
    QueueMessage(std::move(message), endPoint, false);
  } else if (endPoint) {
    _QLOG(EventLog::Warning, "Received an invalid message from %x", endPoint->GetConnectionID());
  } else {
    _QLOG(EventLog::Warning, "Received an invalid message from local station");
  }
}

void ObjDupProtocol::QueueMessage(std::unique_ptr<Message> message, EndPoint* source,
                                  bool atFront) {
  message->SetIOTime(LocalClock::GetTime());
  message->SetSourceEndPoint(source);
  Scheduler::GetInstance()->Queue(MakeRef<JobProcessMessage>(*this, std::move(message)), atFront);
}

void ObjDupProtocol::FaultDetection(EndPoint* endPoint, uint32_t reason) {
  mParticipants.RemovePretendantURL(endPoint);
  const DOHandle station = StationAt(endPoint);
  if (station.IsValid()) Station::InitiateFaultProcessingForStation(station, reason);
}

void ObjDupProtocol::PeerDisconnected(EndPoint* endPoint) {
  mParticipants.RemovePretendantURL(endPoint);
}

void ObjDupProtocol::Dispatch(JobProcessMessage& job) {
  Message& message = job.GetMessage();
  // Only now is the sender known: the welcome may have been waiting just ahead of this message.
  const DOHandle sender = StationAt(message.GetSourceEndPoint());
  message.SetSourceStation(sender.GetValue());

  const DOCore* core = DOCore::GetInstance();
  MessageType type{};
  if (core->IsTerminated() || IsFaulty(sender) || !ExtractValues(message, type)) return;
  if (core->HasStartedTermination() && !IsHandledDuringTermination(type)) return;
  if (TraceLog* trace = TraceLog::GetInstance(); trace->IsEnabled(TraceLog::kReplication)) {
    trace->Output("From %x: %s", sender.GetValue(), Describe(message).CStr());
  }
  if (NeedsConnection(type) && (!sender.IsValid() || AwaitsConnection(job, sender))) return;
  ProcessMessage(type, job);
}

void ObjDupProtocol::ProcessMessage(MessageType type, JobProcessMessage& job) {
  Message& message = job.GetMessage();
  switch (type) {
    case UPDATE:
      return ProcessUpdateMessage(message);
    case DELETE:
      return ProcessDeleteMessage(message);
    case ACTION:
      return ProcessActionMessage(message);
    case RMC_CALL:
      return ProcessRMCCallMessage(job.TakeMessage());
    case RMC_RESPONSE:
      return ProcessRMCResponseMessage(message);
    case CALL_OUTCOME:
      return ProcessCallOutcomeMessage(message);
    case FETCH:
      return ProcessFetchRequestMessage(message);
    case DOPROTOCOL:
      return DOCore::GetInstance()->GetDOProtocolServer().ProcessRequest(message);
    case MESSAGE_BUNDLE:
      return ProcessBundleMessage(message);
    case EOS:
      return ProcessEOS(message);
    case JOIN_REQUEST:
      return ProcessJoinRequest(message);
    case GET_PARTICIPANTS_REQUEST:
      return ProcessGetParticipantsRequest(message);
    case JOIN_RESPONSE:
      if (mJoinJob) mJoinJob->ProcessJoinResponse(message);
      return;
    case GET_PARTICIPANTS_RESPONSE:
      if (mJoinJob) mJoinJob->ProcessGetParticipantsResponse(message);
      return;
  }
}

// Anyone who connects may send a bundle, and each part costs a buffer and a job. One with more
// parts than a packet has room for, or with a bundle inside, comes from no station and is dropped.
void ObjDupProtocol::ProcessBundleMessage(Message& bundle) {
  constexpr size_t kMaxParts = RootTransport::kMTU / (Message::kHeaderSize + sizeof(MessageType));
  std::vector<std::unique_ptr<Message>> parts;
  while (bundle.GetRemaining() > 0) {
    auto part = std::make_unique<Message>();
    bundle.ExtractMessage(*part);
    if (part->GetPayloadSize() == 0) break;
    if (parts.size() == kMaxParts || MessageType{part->GetPayload()[0]} == MESSAGE_BUNDLE) return;
    part->SetToBegining();
    parts.push_back(std::move(part));
  }
  // The last goes to the front first, which leaves them in order and ahead of later messages.
  for (; !parts.empty(); parts.pop_back()) {
    QueueMessage(std::move(parts.back()), bundle.GetSourceEndPoint(), true);
  }
}

// Anyone who connects may ask, and the URLs are kept and sent to all who ask later.
void ObjDupProtocol::ProcessGetParticipantsRequest(Message& request) {
  constexpr uint32_t kMaxURLBytes = 16 * 1024;
  if (request.GetRemaining() > kMaxURLBytes) return;
  EndPoint* endPoint = request.GetSourceEndPoint();
  qList<StationURL> urls;
  if (!endPoint || !endPoint->PeerIsConnected() || !ExtractValues(request, urls)) return;
  const bool allowed = Session::JoinIsAllowed();
  const auto response = CreateMessage(GET_PARTICIPANTS_RESPONSE, allowed);
  if (allowed) {
    mParticipants.RemovePretendantURL(endPoint);
    mParticipants.PrepareParticipantsMessage(*response);
    mParticipants.AddPretendantURL(endPoint, std::move(urls));
  }
  Send(endPoint, *response, EndPoint::kReliable);
}

}  // namespace Dideze
