#include "middleware/replication/fault/FaultProcessingContext.h"

#include "middleware/objects/StationBase.h"
#include "middleware/objects/services/PromotionReferee.h"

namespace Dideze {

FaultProcessingContext::FaultProcessingContext(DuplicatedObject* object)
    : m_refDO(object), m_hOldMaster(object->GetMasterStation()), m_uiState(InitiateElection()) {}

PromotionReferee* FaultProcessingContext::GetReferee() {
  return RefTemplate<PromotionReferee>(g_hdoPromotionReferee).Get();
}

bool FaultProcessingContext::PerformWork() {
  const State before = m_uiState;
  if (before == ElectionInProgress) {
    m_uiState = PollElectionResult();
  } else if (before == ElectionComplete) {
    m_uiState = CompleteFaultProcessing();
  } else if (!m_oCallContext.CallIsInProgress()) {
    m_uiState = FaultProcessingComplete;
  }
  return m_uiState != before;
}

FaultProcessingContext::State FaultProcessingContext::InitiateElection() {
  PromotionReferee* referee = GetReferee();
  if (!referee) {
    m_hNewMaster = StationBase::GetLocalStation();
    m_byNewMasterVersion = MasterVersion(UINT8_MAX);
    return ElectionComplete;
  }
  if (!m_refDO->HasMainReference()) return ElectionComplete;
  const bool decided = referee->InitiateNewMasterElection(
      &m_oCallContext, &m_hNewMaster, &m_byNewMasterVersion, m_refDO.GetHandle(), m_hOldMaster,
      m_refDO->GetMasterVersion());
  return decided ? ElectionComplete : ElectionInProgress;
}

FaultProcessingContext::State FaultProcessingContext::PollElectionResult() {
  if (m_oCallContext.CallIsInProgress()) return ElectionInProgress;
  if (m_oCallContext.GetState() == CallContext::CallSuccess) return ElectionComplete;
  m_oCallContext.Reset();
  // The winner may have introduced itself meanwhile. A bid on top of its version would leave this
  // duplica ahead of its master, and deaf to the next migration.
  const bool stillLost = m_refDO->GetMasterStation() == m_hOldMaster;
  return stillLost && GetReferee() ? InitiateElection() : FaultProcessingComplete;
}

FaultProcessingContext::State FaultProcessingContext::CompleteFaultProcessing() {
  const bool recovered = m_refDO->PerformFaultRecovery(m_hNewMaster, m_byNewMasterVersion);
  PromotionReferee* referee = GetReferee();
  if (!referee || (recovered && m_hNewMaster != StationBase::GetLocalStation())) {
    return FaultProcessingComplete;
  }
  m_oCallContext.Reset();
  m_oCallContext.RouteToAuthority();
  if (!recovered) {
    referee->CallDeclinePromotion(&m_oCallContext, m_refDO.GetHandle(), m_hOldMaster);
    return FaultProcessingComplete;
  }
  referee->CallConfirmElection(&m_oCallContext, m_refDO.GetHandle(), m_hOldMaster, m_hNewMaster);
  return ConfirmingElection;
}

}  // namespace Dideze
