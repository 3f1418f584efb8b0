#include "middleware/objects/services/PromotionReferee.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {
namespace {

// By default the referee's own station takes an object at once, if it has a duplica.
constexpr uint8_t kHostAffinity = 100;
constexpr int32_t kOthersDelayMs = 15'000;

constexpr int64_t kMaxPostponementMs = 250;
constexpr int64_t kPostponementMarginMs = 10;

/// What the host's hook starts from: servers before players, and the session master before others.
uint8_t GetProcessAffinity() {
  constexpr uint8_t kPlayerAffinity = 50;
  constexpr uint8_t kSessionMasterBonus = 10;
  const RefTemplate<StationBase> station(StationBase::GetLocalStation());
  const uint32_t type = station ? station->GetProcessType() : ProcessType::kUnspecified;
  uint8_t affinity = type == ProcessType::kTool ? 0 : kPlayerAffinity;
  if (type == ProcessType::kServer) affinity = kHostAffinity;
  if (const DORef session(g_hdoSession); session && session->IsADuplicationMaster()) {
    affinity += kSessionMasterBonus;
  }
  return affinity;
}

int32_t GetDelayFor(uint8_t affinity) {
  constexpr int32_t kReluctantDelayMs = 1000;
  constexpr int32_t kWillingDelayMs = 500;
  if (affinity == 0) return kReluctantDelayMs;
  return affinity > kHostAffinity ? 0 : kWillingDelayMs;
}

}  // namespace

void PromotionReferee::Declare(DOClass& referee) {
  referee.Describe("PromotionReferee", DOClass::kCore | DOClass::kGlobal | DOClass::kBootstrap);
  referee.DeclareMethod<&PromotionReferee::ElectNewMaster>("ElectNewMaster");
  referee.DeclareMethod<&PromotionReferee::ConfirmElection>("ConfirmElection");
  referee.DeclareMethod<&PromotionReferee::DeclinePromotion>("DeclinePromotion");
}

bool PromotionReferee::InitiateNewMasterElection(RMCContext* context, DOHandle* newMaster,
                                                 MasterVersion* newVersion, DOHandle object,
                                                 DOHandle oldMaster, MasterVersion version) {
  ScopedCS lock(Scheduler::SystemLock());
  const DOHandle local = StationBase::GetLocalStation();
  if (object == GetHandle()) {
    *newMaster = ElectOwnMaster(oldMaster, local);
    *newVersion = version + 1;
    return true;
  }
  uint8_t affinity = 0;
  int32_t delayMs = 0;
  ComputeAffinity(object, &affinity, &delayMs);
  context->RouteToAuthority();
  Call<&PromotionReferee::ElectNewMaster>(context, object, oldMaster, version, local, affinity,
                                          static_cast<uint16_t>(delayMs), newMaster, newVersion);
  return false;
}

bool PromotionReferee::CallConfirmElection(RMCContext* context, DOHandle object, DOHandle oldMaster,
                                           DOHandle newMaster) {
  return Call<&PromotionReferee::ConfirmElection>(context, object, oldMaster, newMaster);
}

bool PromotionReferee::CallDeclinePromotion(RMCContext* context, DOHandle object,
                                            DOHandle oldMaster) {
  return Call<&PromotionReferee::DeclinePromotion>(context, object, oldMaster);
}

DOHandle PromotionReferee::ElectOwnMaster(DOHandle oldMaster, DOHandle fallback) {
  for (const StationBase& station : SelectionIteratorTemplate<StationBase>()) {
    if (station.GetHandle() != oldMaster && !station.IsFaulty()) return station.GetHandle();
  }
  return fallback;
}

bool PromotionReferee::IsSubjectToCustomAffinity(DOHandle object) {
  return object.IsAUserDO() && !object.IsAWKHandle();
}

void PromotionReferee::ComputeAffinity(DOHandle object, uint8_t* affinity, int32_t* delayMs) const {
  if (const auto hook = s_pfComputeAffinity.load(); hook && IsSubjectToCustomAffinity(object)) {
    *affinity = GetProcessAffinity();
    *delayMs = GetDelayFor(*affinity);
    hook(object, affinity, delayMs);
  } else {
    *affinity = IsADuplicationMaster() ? kHostAffinity : 0;
    *delayMs = IsADuplicationMaster() ? 0 : kOthersDelayMs;
  }
}

uint8_t PromotionReferee::ValidateAffinity(DOHandle object, DOHandle candidate, uint8_t affinity) {
  const auto hook = s_pfValidateAffinity.load();
  return hook && IsSubjectToCustomAffinity(object) ? hook(object, candidate, affinity) : affinity;
}

void PromotionReferee::ElectNewMaster(DOHandle object, DOHandle oldMaster, MasterVersion version,
                                      DOHandle candidate, uint8_t affinity, uint16_t delayMs,
                                      DOHandle* newMaster, MasterVersion* newVersion) {
  if (candidate != GetCaller()) return GetCurrentCall()->Fail(DOCallContext::ErrorAccessDenied);
  // A call may have waited here while the referee went to another station, which now decides.
  if (!IsADuplicationMaster()) return GetCurrentCall()->Fail(DOCallContext::ErrorNoAuthority);
  const ElectionTable::Verdict verdict = m_oElectionTable.ElectNewMaster(
      object, oldMaster,
      {candidate, version, ValidateAffinity(object, candidate, affinity), delayMs});
  *newMaster = verdict.winner;
  *newVersion = verdict.version;
  if (verdict.winner.IsValid()) return;
  const int64_t waitMs = verdict.waitHintMs;
  GetCurrentCall()->PostponeOperation(waitMs < kMaxPostponementMs ? waitMs + kPostponementMarginMs
                                                                  : kMaxPostponementMs);
}

void PromotionReferee::ConfirmElection(DOHandle object, DOHandle oldMaster, DOHandle newMaster) {
  if (newMaster == GetCaller()) m_oElectionTable.ConfirmElection(object, oldMaster, newMaster);
}

void PromotionReferee::DeclinePromotion(DOHandle object, DOHandle oldMaster) {
  m_oElectionTable.DeclinePromotion(object, oldMaster);
}

void PromotionReferee::ProcessLeavingStation(DOHandle station) {
  for (PromotionReferee& referee :
       SelectionIteratorTemplate<PromotionReferee>(Role::DuplicationMaster)) {
    referee.m_oElectionTable.ProcessLeavingStation(station);
  }
}

bool PromotionReferee::ElectionIsInProgress() {
  ScopedCS lock(Scheduler::SystemLock());
  return m_oElectionTable.ElectionIsInProgress();
}

}  // namespace Dideze
