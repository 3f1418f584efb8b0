#include "middleware/session/spaces/SessionSpace.h"

#include "middleware/session/Station.h"

namespace Dideze {

SessionSpace::SessionSpace() {
  GetTriggers().DisablePeriodicMatch();
  NoCellRequired();
  SetPSRelation(kPublisherMasters | kPublisherDuplicas | kSubscriberDuplicas);
}

SessionSpace& SessionSpace::GetInstance() {
  static SessionSpace sInstance;
  return sInstance;
}

void SessionSpace::InitializeSpecialRelations() {
  SessionSpace& space = GetInstance();
  space.ClearAllDOClassRoles();
  space.AddSubscriberDOClass(Station::s_uiClassID, true);
  space.AddPublisherDOClass(RootDO::s_uiClassID, true);
}

bool SessionSpace::PSMatch(RootDO& publisher, RootDO& subscriber, bool) {
  return s_bUseSessionSpace && publisher.IsGlobal() &&
         static_cast<const Station&>(subscriber).DiscoversGlobalObject(&publisher);
}

void DefaultCell::Declare(DOClass& cell) {
  cell.Describe("DefaultCell", DOClass::kCore | DOClass::kGlobal);
  cell.DeclareDataSet<&DefaultCell::m_dsParam>("DefaultCellParameter");
}

void DefaultCell::CreateFor(uint32_t spaceID) {
  DefaultCell* cell = Create();
  if (!cell) return;
  cell->m_dsParam.m_idDupSpace = spaceID;
  cell->Publish();
}

}  // namespace Dideze
