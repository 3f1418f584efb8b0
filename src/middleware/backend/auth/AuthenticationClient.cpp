#include "middleware/backend/auth/AuthenticationClient.h"

#include "middleware/core/Scheduler.h"

namespace Dideze {

AuthenticationClient::AuthenticationClient() : ServiceClient(Type::Authentication) {
  AnyDataAdapter::Register();
}

AuthenticationClient::~AuthenticationClient() { UnregisterProtocols(); }

bool AuthenticationClient::Rebind(Credentials* credentials) {
  ScopedCS lock(Scheduler::SystemLock());
  const Ref<Credentials> heldWhileUnbound = credentials;
  Unbind();
  UnregisterProtocols();
  return Bind(credentials);
}

bool AuthenticationClient::Login(ProtocolCallContext* context, qResult* result,
                                 const String& userName, const String& password,
                                 BackEndConnectionData* connectionData, String* returnMessage,
                                 const DataHolder* extraData) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsConnected()) return false;
  mLoginDeadline = context->GetDeadline();
  return mTicketManager.Login(context, result, userName, password, &mPrincipalID, connectionData,
                              returnMessage, extraData);
}

}  // namespace Dideze
