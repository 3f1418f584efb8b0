#include "middleware/replication/fault/JobProcessFault.h"

#include "middleware/objects/DOCore.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/session/SessionDataSets.h"

namespace Dideze {
namespace {

constexpr int32_t kPollDelayMs = 100;

bool IsReferee(const DuplicatedObject& object) {
  return object.GetHandle() == g_hdoPromotionReferee;
}
bool IsStation(const DuplicatedObject& object) { return object.IsAKindOf(Station::s_uiClassID); }
bool IsOrdinary(const DuplicatedObject& object) { return !IsStation(object); }

constexpr std::array kBatches{IsReferee, IsOrdinary, IsStation};

}  // namespace

JobProcessFault::JobProcessFault(DOHandle station)
    : Job("JobProcessFault"),
      m_refFaultyStation(station),
      m_oFaultProcessingUse(&DOCore::GetInstance()->GetFaultProcessing()) {}

bool JobProcessFault::FaultProcessingShouldStop() const {
  return DOCore::GetInstance()->IsTerminated() || !Station::GetLocalInstance() ||
         !m_refFaultyStation || SessionState::GetPersistantState() == SessionState::kTerminating;
}

void JobProcessFault::Execute() {
  if (GetExecutionCount() == 0 && m_refFaultyStation->TestAndSetFaultFlag()) return;
  if (FaultProcessingShouldStop()) return;

  // An object whose new master has yet to be connected comes up again, so the rounds are bounded.
  for (size_t round = 0; round <= kBatches.size(); ++round) {
    while (WorkOnFaultProgressingInProgress()) {
    }
    if (!m_lstContexts.empty()) break;
    if (!InitiateNewDOFaultProcessing()) return;
  }
  SetToWaiting(kPollDelayMs);
}

bool JobProcessFault::WorkOnFaultProgressingInProgress() {
  bool progress = false;
  for (FaultProcessingContext& context : m_lstContexts) progress |= context.PerformWork();
  m_lstContexts.remove_if([](const auto& context) { return context.IsComplete(); });
  return progress;
}

bool JobProcessFault::InitiateNewDOFaultProcessing() {
  if (DOCore::GetInstance()->HasStartedTermination()) return false;
  if (s_bTreatFaultAsPartial) ProcessPartialFault();
  return std::any_of(kBatches.begin(), kBatches.end(),
                     [this](auto isMember) { return InitiateBatch(isMember); });
}

bool JobProcessFault::InitiateBatch(bool (*isMember)(const DuplicatedObject&)) {
  bool found = false;
  for (RootDO& object : SelectionIteratorTemplate<RootDO>()) {
    if (object.GetMasterStation() != m_refFaultyStation.GetHandle() || !isMember(object)) continue;
    found = true;
    if (object.CallApproveFaultRecovery()) {
      m_lstContexts.emplace_back(&object);
    } else {
      object.DeleteDuplicaMainRef();
    }
  }
  return found;
}

void JobProcessFault::ProcessPartialFault() const {
  const DOHandle faulty = m_refFaultyStation.GetHandle();
  if (faulty >= Station::GetLocalStation()) return;
  for (Station& station : SelectionIteratorTemplate<Station>()) {
    if (station.IsAPeer() && station.GetHandle() != faulty) station.SignalFault(false);
  }
}

}  // namespace Dideze
