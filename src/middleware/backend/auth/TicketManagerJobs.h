#pragma once

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/data/Data.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/rmc/ProtocolCallContext.h"

namespace Dideze {

class AuthenticationClient;

/// A job that serves one call to the TicketManager, which holds it along with the scheduler. No
/// step runs once the caller has given up, so the steps may write the caller's results.
class TicketManagerJob : public StepSequenceJob {
 public:
  /// Fails the caller's call, unless the job is complete.
  void Abort();
  bool OutlivesSession() const override { return true; }

 protected:
  TicketManagerJob(DebugString name, uint32_t callID, AuthenticationClient& client)
      : StepSequenceJob(name), mCallID(callID), mClient(client) {}

  AuthenticationClient& Client() const { return mClient; }
  /// The job's own call to the service.
  ProtocolCallContext& ServiceCall() { return mServiceCall; }

  void CompleteJob(CallContext::_State state, qResult outcome);
  virtual void AbandonCalls() { mServiceCall.Abandon(); }

 private:
  void CheckExceptions() override;
  CallContext* FindCaller() const;

  uint32_t mCallID;
  AuthenticationClient& mClient;
  ProtocolCallContext mServiceCall;
};

/// Logs in by name, derives the principal's key from the password, and proves it by opening the
/// service's response. The client's cipher keeps the key.
class JobTicketManagerLogin : public TicketManagerJob {
 public:
  /// All but the first may be null.
  struct Outputs {
    qResult* result = nullptr;
    uint32_t* principalID = nullptr;
    BackEndConnectionData* connectionData = nullptr;
    String* returnMessage = nullptr;
  };

  JobTicketManagerLogin(uint32_t callID, AuthenticationClient& client, const String& userName,
                        const String& password, const DataHolder* extraData,
                        const Outputs& outputs);

 private:
  void InitiateLogin();
  void ProcessLoginResult();
  void DeriveKey();
  void ProcessDerivation();
  void ValidateKey();

  bool CallLogin();
  void AbandonCalls() override;

  String mUserName;
  String mPassword;
  DataHolder mExtraData;
  Outputs mOutputs;

  qResult mResult;
  uint32_t mPrincipalID = 0;
  Buffer mResponse;
  BackEndConnectionData mConnectionData;
  String mReturnMessage;

  CallContext mDerivation;
  Key mKey;
};

/// Gets a ticket from the cache, or else from the service.
class JobTicketManagerAcquireTicket : public TicketManagerJob {
 public:
  JobTicketManagerAcquireTicket(uint32_t callID, AuthenticationClient& client, uint32_t source,
                                uint32_t target, Ref<Ticket>* ticket);

 private:
  void PrepareCall();
  void ProcessResponse();

  Ref<Ticket> OpenResponse() const;
  void CompleteWith(Ref<Ticket> ticket);

  uint32_t mSource;
  uint32_t mTarget;
  Ref<Ticket>* mTicket;
  Buffer mResponse;
};

}  // namespace Dideze
