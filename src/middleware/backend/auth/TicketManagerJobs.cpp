#include "middleware/backend/auth/TicketManagerJobs.h"

#include "middleware/backend/auth/AuthenticationClient.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Core.h"

namespace Dideze {

void TicketManagerJob::Abort() {
  if (GetState() != Complete) CompleteJob(CallContext::CallFailure, Result::kOperationAborted);
}

void TicketManagerJob::CheckExceptions() {
  if (!FindCaller()) Abort();
}

CallContext* TicketManagerJob::FindCaller() const {
  const CallContextRegister* calls = CallContextRegister::GetInstance();
  return calls ? calls->GetCallContext(mCallID) : nullptr;
}

void TicketManagerJob::CompleteJob(CallContext::_State state, qResult outcome) {
  SetToComplete();
  AbandonCalls();
  if (CallContext* caller = FindCaller()) caller->SetStateImpl(state, outcome, true);
}

JobTicketManagerLogin::JobTicketManagerLogin(uint32_t callID, AuthenticationClient& client,
                                             const String& userName, const String& password,
                                             const DataHolder* extraData, const Outputs& outputs)
    : TicketManagerJob("JobTicketManagerLogin", callID, client),
      mUserName(userName),
      mPassword(password),
      mExtraData(extraData ? extraData->Clone() : DataHolder()),
      mOutputs(outputs) {
  SetStep(&JobTicketManagerLogin::InitiateLogin);
}

void JobTicketManagerLogin::InitiateLogin() {
  if (!Client().IsConnected()) {
    return CompleteJob(CallContext::CallFailure, Result::kBackEndConnectionFailure);
  }
  ServiceCall().SetDeadline(Client().GetLoginDeadline());
  if (!CallLogin()) return CompleteJob(CallContext::CallFailure, Result::kCallInitiationFailure);
  AwaitCall(&ServiceCall(), &JobTicketManagerLogin::ProcessLoginResult);
}

bool JobTicketManagerLogin::CallLogin() {
  TicketGrantingProtocolClient& protocol = Client().GetProtocol();
  if (mExtraData) {
    return protocol.CallLoginEx(&ServiceCall(), &mResult, mUserName, mExtraData, &mPrincipalID,
                                &mResponse, &mConnectionData, &mReturnMessage);
  }
  return protocol.CallLogin(&ServiceCall(), &mResult, mUserName, &mPrincipalID, &mResponse,
                            &mConnectionData, &mReturnMessage);
}

void JobTicketManagerLogin::ProcessLoginResult() {
  const qResult outcome = ServiceCall().GetOutcome();
  if (ServiceCall().GetState() != CallContext::CallSuccess) {
    return CompleteJob(CallContext::CallFailure, outcome);
  }
  *mOutputs.result = mResult;
  if (mOutputs.connectionData) *mOutputs.connectionData = mConnectionData;
  if (mOutputs.returnMessage) *mOutputs.returnMessage = mReturnMessage;
  if (!mResult) return CompleteJob(CallContext::CallSuccess, outcome);
  SetStep(&JobTicketManagerLogin::DeriveKey);
}

void JobTicketManagerLogin::DeriveKey() {
  if (Core::s_bUsesThreads) {
    mKey = KerberosEncryption::CreateKey(mPrincipalID, mPassword);
    return SetStep(&JobTicketManagerLogin::ValidateKey);
  }
  // The derivation is long, and must not hold up the host's one thread.
  mDerivation.SetDeadline(Client().GetLoginDeadline());
  if (!KerberosEncryption::CreateKey(&mDerivation, mPrincipalID, mPassword, &mKey)) {
    return CompleteJob(CallContext::CallFailure, Result::kUnknown);
  }
  AwaitCall(&mDerivation, &JobTicketManagerLogin::ProcessDerivation);
}

void JobTicketManagerLogin::ProcessDerivation() {
  if (mDerivation.GetState() != CallContext::CallSuccess) {
    return CompleteJob(mDerivation.GetState(), mDerivation.GetOutcome());
  }
  SetStep(&JobTicketManagerLogin::ValidateKey);
}

void JobTicketManagerLogin::ValidateKey() {
  KerberosEncryption& cipher = Client().GetCipher();
  if (Buffer plain; !cipher.SetKey(mKey) || !cipher.Decrypt(mResponse, &plain)) {
    *mOutputs.result = Result::kInvalidPassword;
    return CompleteJob(CallContext::CallSuccess, Result::kDecryptionFailure);
  }
  if (mOutputs.principalID) *mOutputs.principalID = mPrincipalID;
  CompleteJob(CallContext::CallSuccess, Result::kSuccess);
}

void JobTicketManagerLogin::AbandonCalls() {
  TicketManagerJob::AbandonCalls();
  mDerivation.Abandon();
}

JobTicketManagerAcquireTicket::JobTicketManagerAcquireTicket(uint32_t callID,
                                                             AuthenticationClient& client,
                                                             uint32_t source, uint32_t target,
                                                             Ref<Ticket>* ticket)
    : TicketManagerJob("JobTicketManagerAcquireTicket", callID, client),
      mSource(source),
      mTarget(target),
      mTicket(ticket) {
  mTicket->Reset();
  SetStep(&JobTicketManagerAcquireTicket::PrepareCall);
}

void JobTicketManagerAcquireTicket::PrepareCall() {
  if (Ticket* cached = Client().GetTicketManager().FindTicket(mTarget)) return CompleteWith(cached);
  if (!Client().IsConnected()) return CompleteWith(nullptr);

  // The credentials may have moved on to the secure connection since the client was bound.
  Client().ConnectionStateHasChanged();
  ServiceCall().SetDeadline(Client().GetLoginDeadline());
  Client().GetProtocol().CallRequestTicket(&ServiceCall(), nullptr, mSource, mTarget, &mResponse);
  AwaitCall(&ServiceCall(), &JobTicketManagerAcquireTicket::ProcessResponse);
}

void JobTicketManagerAcquireTicket::ProcessResponse() {
  if (ServiceCall().GetState() != CallContext::CallSuccess) return CompleteWith(nullptr);
  Ref<Ticket> ticket = OpenResponse();
  if (ticket) Client().GetTicketManager().InsertTicket(ticket->GetTarget(), ticket);
  CompleteWith(std::move(ticket));
}

Ref<Ticket> JobTicketManagerAcquireTicket::OpenResponse() const {
  ByteStream content;
  if (!Client().GetCipher().Decrypt(mResponse, content.GetBuffer())) return nullptr;
  const Key sessionKey(content.ExtractView(Ticket::kSessionKeyLength));
  const auto target = content.Get<uint32_t>();
  const Buffer sealed(content.ExtractView(content.Get<uint32_t>()));
  if (content.HasError()) return nullptr;
  return MakeRef<Ticket>(sealed, mSource, target, sessionKey);
}

void JobTicketManagerAcquireTicket::CompleteWith(Ref<Ticket> ticket) {
  const auto state = ticket ? CallContext::CallSuccess : CallContext::CallFailure;
  *mTicket = std::move(ticket);
  CompleteJob(state, Result::kSuccess);
}

}  // namespace Dideze
