#include "middleware/objects/store/IteratorOverDOs.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/DuplicatedObject.h"

namespace Dideze {

IteratorOverDOs::IteratorOverDOs(const Selection* selection, Ref<DOFilter> filter)
    : mLock(Scheduler::SystemLock()), m_pSelection(selection) {
  SetFilter(std::move(filter));
  GotoStart();
}

IteratorOverDOs::IteratorOverDOs(bool duplicas, bool masters, Ref<DOFilter> filter)
    : mLock(Scheduler::SystemLock()), m_pSelection(ChooseSelection(duplicas, masters)) {
  SetFilter(std::move(filter));
  GotoStart();
}

const Selection* IteratorOverDOs::ChooseSelection(bool duplicas, bool masters) {
  DOSelections* store = DOSelections::GetInstance();
  if (!store) return nullptr;
  if (duplicas) return masters ? &store->GetAll() : &store->GetDuplicas();
  return masters ? &store->GetMasters() : nullptr;
}

void IteratorOverDOs::SetFilter(Ref<DOFilter> filter) {
  m_pFilter = std::move(filter);
  m_hMinimum = m_pFilter ? m_pFilter->GetMinimumValidHandle() : DOHandle();
  m_hMaximum = m_pFilter ? m_pFilter->GetMaximumValidHandle() : DOHandle(UINT32_MAX);
}

void IteratorOverDOs::GotoStart() {
  MoveAfter(m_hMinimum);
  AdvanceToValidItem(true);
}

void IteratorOverDOs::AdvanceToValidItem(bool stayIfValid) {
  if (!stayIfValid && !EndReached()) MoveAfter(GetHandle());
  while (!EndReached() && !CurrentItemIsValid()) MoveAfter(GetHandle());
}

void IteratorOverDOs::MoveAfter(DOHandle handle) {
  const DOHandle next = m_pSelection ? m_pSelection->GetNext(handle) : DOHandle();
  m_refCurrent = next <= m_hMaximum ? next : DOHandle();
}

bool IteratorOverDOs::CurrentItemIsValid() const {
  const DuplicatedObject* object = m_refCurrent.Get();
  if (!object) return false;
  if (m_bValidOnly && !(object->HasMainReference() && object->HasEnteredStore())) return false;
  return !m_pFilter || m_pFilter->Filter(object);
}

uint32_t IteratorOverDOs::Count() {
  uint32_t count = 0;
  for (GotoStart(); !EndReached(); AdvanceToValidItem()) ++count;
  return count;
}

DuplicatedObject* IteratorOverDOs::GetDOPtr() const {
  if (EndReached()) SystemError::SignalError(DOError::kEndOfCollection);
  return m_refCurrent.Get();
}

}  // namespace Dideze
