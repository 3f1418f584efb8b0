#include "middleware/backend/services/NATTraversalClient.h"

#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/EndPoint.h"
#include "middleware/transport/nat/StationProbe.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {
namespace {

constexpr VirtualPort kEchoPort{StreamType::NATEcho, 1};

/// Completes a call once all stations of a list have answered, or its time is up.
class JobWaitForProbes : public Job {
 public:
  JobWaitForProbes(uint32_t callID, StationProbeList* stations, uint32_t timeoutMs)
      : Job("JobWaitForProbes"),
        mCallID(callID),
        mStations(stations),
        mDeadline(Time::GetTime() + timeoutMs) {}

 private:
  static constexpr int32_t kPollDelayMs = 50;

  void Execute() override {
    CallContext* context = CallContextRegister::GetInstance()->GetCallContext(mCallID);
    if (!context) return;
    mStations->Update();
    if (mStations->EveryoneReached()) return context->SignalSuccess();
    if (Time::GetTime() > mDeadline) return context->SignalFailure(Result::kTimeout);
    SetToWaiting(kPollDelayMs);
  }

  uint32_t mCallID;
  StationProbeList* mStations;
  Time mDeadline;
};

}  // namespace

void BackEndNATRelay::RelayProbeRequest(const qList<StationURL>& urls) {
  ProtocolCallContext context;
  mProtocol.CallRequestProbeInitiation(&context, urls);
}

void BackEndNATRelay::RelayProbeRequest(const qList<StationURL>& urls, const StationURL& url) {
  ProtocolCallContext context;
  mProtocol.CallRequestProbeInitiationExt(&context, urls, url);
}

NATTraversalRelayClient::NATTraversalRelayClient(const ServiceClient& client,
                                                 NATRelayInterface& relay)
    : mClient(client), mRelay(relay) {
  using enum NATTraversalProtocolClient::Method;
  DeclareMethod(kRequestProbeInitiation, &NATTraversalRelayClient::RequestProbeInitiation);
  DeclareMethod(kInitiateProbe, &NATTraversalRelayClient::InitiateProbe);
  DeclareMethod(kRequestProbeInitiationExt, &NATTraversalRelayClient::RequestProbeInitiationExt);
}

void NATTraversalRelayClient::InitiateProbe(const StationURL& url) {
  const Credentials* login = mClient.GetCredentials();
  if (login && login->IsOwnConnection(GetIncomingConnection())) mRelay.RequestProbe(url);
}

void BackEndNATEcho::SetStreamURL(const StationURL& url) {
  mURL.SetURLType(StationURL::URLType::UDP);
  mURL.SetInetAddress(url.GetInetAddress());
}

bool BackEndNATEcho::PrepareMessage(Buffer* payload, ByteStream* packet, StationURL* destination) {
  PacketOut echo(nullptr, PacketType::User, 0, payload);
  echo.SetSourceVirtualPort(kEchoPort);
  echo.SetDestinationVirtualPort(kEchoPort);
  echo.Pack(packet);
  *destination = mURL;
  return true;
}

bool BackEndConnectivityTester::ProbeStations(CallContext* context, StationProbeList* stations,
                                              uint32_t timeoutMs) {
  ScopedCS lock(Scheduler::SystemLock());
  ConnectivityManager::GetInstance()->InitiateProbes(*stations);
  if (!context->InitiateCall()) return false;
  Scheduler::GetInstance()->Queue(MakeRef<JobWaitForProbes>(context->GetID(), stations, timeoutMs));
  return true;
}

NATTraversalClient::~NATTraversalClient() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mRelayIsLent) mNetwork->GetNATTraversalEngine()->UnregisterRelay();
  if (mEchoIsLent) mNetwork->GetNATTraversalEngine()->UnregisterEcho();
  if (mTesterIsLent) mNetwork->GetConnectivityManager()->UnregisterConnectivityTester();
  UnregisterProtocols();
}

bool NATTraversalClient::RegisterProtocols() {
  return RegisterProtocol(&mProtocol) && RegisterProtocol(&mRelayClient);
}

void NATTraversalClient::ConnectionStateHasChanged() {
  ServiceClient::ConnectionStateHasChanged();
  const EndPoint* server = GetConnection(NATTraversalProtocolClient::kProtocolID);
  mNetwork->GetNATTraversalEngine()->SetLocalCID(server ? GetCredentials()->GetConnectionID() : 0);
  mEcho.SetStreamURL(server ? server->GetURL() : StationURL());
  LendInterfaces();
}

void NATTraversalClient::LendInterfaces() {
  mEchoIsLent |= mNetwork->GetNATTraversalEngine()->RegisterEcho(&mEcho);
  mRelayIsLent |= mNetwork->GetNATTraversalEngine()->RegisterRelay(&mRelay);
  mTesterIsLent |= mNetwork->GetConnectivityManager()->RegisterConnectivityTester(&mTester);
}

}  // namespace Dideze
