#include "middleware/backend/accounts/AccountManagementClient.h"

#include "middleware/backend/accounts/JobManageAccount.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

bool StartJob(CallContext* caller, const String& password, JobManageAccount::Request request,
              std::function<void()> onSuccess = {}) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!caller->InitiateCall()) return false;
  Scheduler::GetInstance()->Queue(MakeRef<JobManageAccount>(
      caller->GetID(), password, std::move(request), std::move(onSuccess)));
  return true;
}

/// The answer waits with the job, since a caller that gives up takes its variable with it.
template <class T>
std::function<void()> HandOver(std::shared_ptr<T> answer, T* target) {
  return [answer, target] {
    if (target) *target = *answer;
  };
}

std::shared_ptr<DataHolder> CopyForJob(const DataHolder& data) {
  return std::make_shared<DataHolder>(data.Clone());
}

}  // namespace

AccountManagementClient::AccountManagementClient() : ServiceClient(Type::AccountManagement) {
  AnyDataAdapter::Register();
}

AccountManagementClient::~AccountManagementClient() {
  ScopedCS lock(Scheduler::SystemLock());
  UnregisterProtocols();
  // A job that is still deriving its key then finds that it cannot send.
  mProtocol->AssociateProtocolRequestBroker(nullptr);
}

bool AccountManagementClient::CreateAccount(ProtocolCallContext* context, qResult* result,
                                            const String& name, const String& password,
                                            uint32_t value, const String& email) {
  const auto answer = std::make_shared<qResult>();
  const auto request = [=, protocol = mProtocol](ProtocolCallContext* call, const String& key) {
    return protocol->CallCreateAccount(call, answer.get(), name, key, value, email);
  };
  return StartJob(context, password, request, HandOver(answer, result));
}

bool AccountManagementClient::CreateAccount(ProtocolCallContext* context, const String& name,
                                            const String& password, uint32_t value,
                                            const String& email, const DataHolder& first,
                                            const DataHolder& second) {
  const auto firstCopy = CopyForJob(first);
  const auto secondCopy = CopyForJob(second);
  const auto request = [=, protocol = mProtocol](ProtocolCallContext* call, const String& key) {
    return protocol->CallCreateAccountWithCustomData(call, name, key, value, email, *firstCopy,
                                                     *secondCopy);
  };
  return StartJob(context, password, request);
}

bool AccountManagementClient::CustomCreateAccount(ProtocolCallContext* context, const String& name,
                                                  const String& password, uint32_t value,
                                                  const String& email, const DataHolder& data,
                                                  uint32_t* id) {
  const auto copy = CopyForJob(data);
  const auto answer = std::make_shared<uint32_t>();
  const auto request = [=, protocol = mProtocol](ProtocolCallContext* call, const String& key) {
    return protocol->CallCustomCreateAccount(call, name, key, value, email, *copy, answer.get());
  };
  return StartJob(context, password, request, HandOver(answer, id));
}

bool AccountManagementClient::ChangePassword(ProtocolCallContext* context, const String& name,
                                             const String& email, const String& newPassword) {
  const auto request = [=, protocol = mProtocol](ProtocolCallContext* call, const String& key) {
    return protocol->CallChangePasswordByGuest(call, name, email, key);
  };
  return StartJob(context, newPassword, request);
}

}  // namespace Dideze
