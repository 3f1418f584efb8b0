#include "middleware/backend/matchmaking/MatchMakingClient.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

bool MayBeRegistered(const Gathering& gathering) {
  const String type = gathering.GetGatheringType();
  if (AnyGatheringAdapter::GetInstance().FindPrototype(type)) return true;
  if (!gathering.IsA(DynamicGathering::kTypeName)) return false;
  _QLOG(EventLog::Always,
        "RegisterGathering: prototype is missing for %s; you must call RegisterPrototype.",
        type.CStr());
  return true;
}

ResultReader ReadIDInto(std::weak_ptr<Gathering> watched) {
  return [watched = std::move(watched)](Message& response) {
    uint32_t id = 0;
    if (!ExtractValues(response, id)) return;
    if (const auto gathering = watched.lock()) gathering->id = id;
  };
}

}  // namespace

MatchMakingClient::MatchMakingClient() : ServiceClient(Type::MatchMaking) {
  ScopedCS lock(Scheduler::SystemLock());
  if (AnyGatheringAdapter::GetInstance().RegisterUse() > 1) return;
  RegisterPrototype(std::make_unique<Gathering>());
  RegisterPrototype(std::make_unique<DynamicGathering>());
  RegisterPrototype(std::make_unique<GameSession>());
}

MatchMakingClient::~MatchMakingClient() {
  ScopedCS lock(Scheduler::SystemLock());
  UnregisterProtocols();
  AnyGatheringAdapter::GetInstance().UnregisterUse();
}

bool MatchMakingClient::RegisterProtocols() {
  const bool registered = RegisterProtocol(&mProtocol);
  return RegisterProtocol(&mExtension) && registered;
}

bool MatchMakingClient::RegisterPrototype(std::unique_ptr<Gathering> prototype) {
  return AnyGatheringAdapter::GetInstance().RegisterPrototype(std::move(prototype));
}

bool MatchMakingClient::RegisterGathering(ProtocolCallContext* context,
                                          const GatheringHolder& gathering) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!gathering || !MayBeRegistered(*gathering.Get())) return false;
  // The loop-back answers within the call. Any other answer may outlive the gathering.
  if (mProtocol.UsesLocalLoopback()) {
    return mProtocol.CallRegisterGathering(context, &gathering->id, gathering);
  }
  if (!mProtocol.CallRegisterGathering(context, nullptr, gathering)) return false;
  context->ExpectResults(MatchMakingProtocolClient::kRegisterGathering,
                         ReadIDInto(gathering.Watch()));
  return true;
}

bool MatchMakingClient::UnregisterGathering(ProtocolCallContext* context, uint32_t id) {
  return mProtocol.CallUnregisterGathering(context, nullptr, id);
}

bool MatchMakingClient::UpdateGathering(ProtocolCallContext* context,
                                        const GatheringHolder& gathering) {
  return gathering && mProtocol.CallUpdateGathering(context, nullptr, gathering);
}

bool MatchMakingClient::FindByID(ProtocolCallContext* context, uint32_t id,
                                 GatheringHolder* found) {
  return mProtocol.CallFindBySingleID(context, id, nullptr, found);
}

bool MatchMakingClient::UpdateSessionHost(ProtocolCallContext* context, uint32_t id) {
  return mProtocol.CallUpdateSessionHost(context, id);
}

bool MatchMakingClient::Participate(ProtocolCallContext* context, uint32_t id,
                                    const String& message) {
  return id != 0 && mProtocol.CallParticipate(context, nullptr, id, message);
}

bool MatchMakingClient::CancelParticipation(ProtocolCallContext* context, uint32_t id,
                                            const String& message) {
  return id != 0 && mProtocol.CallCancelParticipation(context, nullptr, id, message);
}

bool MatchMakingClient::LaunchSession(ProtocolCallContext* context, uint32_t id,
                                      const String& url) {
  return id != 0 && mProtocol.CallLaunchSession(context, nullptr, id, url);
}

bool MatchMakingClient::SetState(ProtocolCallContext* context, uint32_t id, uint32_t state) {
  return id != 0 && mProtocol.CallSetState(context, nullptr, id, state);
}

}  // namespace Dideze
