#include "middleware/objects/services/IDGenerator.h"

#include <algorithm>

#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

/// A lost master may have given away ids of which its duplicas never heard.
constexpr uint32_t kIDsSkippedOnPromotion = 250;

}  // namespace

void IDGenerator::Declare(DOClass& generator) {
  generator.Describe("IDGenerator", DOClass::kCore | DOClass::kGlobal | DOClass::kBootstrap);
  generator.DeclareDataSet<&IDGenerator::m_oMasterRange>("Range");
  generator.DeclareMethod<&IDGenerator::RequestIDRangeFromMaster>("RequestIDRangeFromMaster");
}

bool IDGenerator::GenerateID(uint32_t* id, uint32_t timeoutMs) {
  {
    ScopedCS lock(Scheduler::SystemLock());
    *id = GetNextLocalID();
    if (m_oCurrentRange.GetSize() < m_uiRequestRangeSize / 4 || *id == 0) RequestLocalIDs();
  }
  if (*id != 0) return true;
  if (timeoutMs != 0) m_oRequestContext.Wait(timeoutMs);
  ScopedCS lock(Scheduler::SystemLock());
  *id = GetNextLocalID();
  return *id != 0;
}

uint32_t IDGenerator::GetNextLocalID() {
  UseNextLocalRange();
  return m_oCurrentRange.IsEmpty() ? 0 : m_oCurrentRange.m_uiFirst++;
}

bool IDGenerator::UseNextLocalRange() {
  if (m_oRequestContext.CallIsInProgress() || !m_oCurrentRange.IsEmpty()) return false;
  m_oCurrentRange = std::exchange(m_oNextRange, {});
  return true;
}

bool IDGenerator::CanRequestLocalIDs() const {
  return !m_oRequestContext.CallIsInProgress() && m_oNextRange.IsEmpty();
}

bool IDGenerator::RequestLocalIDs() {
  if (!CanRequestLocalIDs()) return false;
  if (IsADuplicationMaster()) {
    RequestIDRangeFromMaster(m_uiRequestRangeSize, &m_oNextRange.m_uiFirst, &m_oNextRange.m_uiLast);
  } else {
    m_oRequestContext.SetTargetStation(GetMasterStation());
    Call<&IDGenerator::RequestIDRangeFromMaster>(&m_oRequestContext, m_uiRequestRangeSize,
                                                 &m_oNextRange.m_uiFirst, &m_oNextRange.m_uiLast);
  }
  return true;
}

// A request may arrive after the master has moved on; the ids are then no longer ours to give.
void IDGenerator::RequestIDRangeFromMaster(uint32_t size, uint32_t* first, uint32_t* end) {
  *first = *end = 0;
  if (!IsADuplicationMaster() || m_oMasterRange.GetSize() < size) return;
  *first = m_oMasterRange.m_uiFirst;
  *end = m_oMasterRange.m_uiFirst += size;
  Update(m_oMasterRange);
}

bool IDGenerator::SetIDRange(uint32_t a, uint32_t b) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsADuplicationMaster()) return false;
  m_oMasterRange.m_uiFirst = std::min(a, b);
  m_oMasterRange.m_uiLast = std::max(a, b);
  return Update(m_oMasterRange);
}

void IDGenerator::OperationEnd(DOOperation* operation) {
  if (operation->GetType() == OperationType::AddToStore) RequestLocalIDs();
  if (const auto* change = ChangeMasterStationOperation::DynamicCast(operation);
      change && change->IsAPromotion()) {
    m_oMasterRange.m_uiFirst += std::min(kIDsSkippedOnPromotion, m_oMasterRange.GetSize());
  }
}

}  // namespace Dideze
