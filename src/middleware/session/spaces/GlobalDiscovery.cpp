#include "middleware/session/spaces/GlobalDiscovery.h"

#include "middleware/objects/DOCore.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"

namespace Dideze {

void GlobalDiscovery::CallMethod(Operation* operation) {
  const uint32_t type = operation->GetType();
  const bool placed =
      type == OperationType::AddToStore || type == OperationType::ChangeMasterStation;
  if (!placed && type != OperationType::UpdateDataSet) return;
  DuplicatedObject& object = *static_cast<DOOperation*>(operation)->GetTargetObject();

  if (object.IsAKindOf(Station::s_uiClassID) && (!placed || object.IsADuplica())) {
    auto& station = static_cast<Station&>(object);
    if (Session::GetRole() == Session::kSessionMaster) BootstrapDiscovery(station);
    ProcessNewSubscriber(station);
  }
  if (placed && object.IsGlobal() && object.IsADuplicationMaster()) ProcessNewPublisher(object);
}

void GlobalDiscovery::ProcessNewSubscriber(Station& station) {
  if (station.IsLocal() || !station.IsConnected()) return;
  for (RootDO& object : SelectionIteratorTemplate<RootDO>(Role::DuplicationMaster)) {
    if (object.IsGlobal()) ProcessPSPair(object, station);
  }
}

void GlobalDiscovery::ProcessNewPublisher(DuplicatedObject& object) {
  for (const Station& station : SelectionIteratorTemplate<Station>(Role::Duplica)) {
    ProcessPSPair(object, station);
  }
}

void GlobalDiscovery::ProcessPSPair(DuplicatedObject& object, const Station& station) {
  if (object.IsDuplicatedOn(station.GetHandle()) || !station.DiscoversGlobalObject(&object)) return;
  ChangeDupSetOperation addition(Station::GetLocalStation(), &object, station.GetHandle(), true);
  object.ExecuteOperation(addition);
}

void GlobalDiscovery::BootstrapDiscovery(Station& station) {
  if (station.GetState() != Station::Participating ||
      station.GetMasterStation() != station.GetHandle()) {
    return;
  }
  const DOHandle local = Station::GetLocalStation();
  for (Station& other : SelectionIteratorTemplate<Station>()) {
    if (&other == &station || other.GetState() != Station::Participating) continue;
    station.AddDuplicaLocation(local, other.GetHandle(), false, {});
    other.AddDuplicaLocation(local, station.GetHandle(), false, {});
  }
}

void GlobalDiscoveryExtension::Register() {
  ProductFacade::GetInstance()->GetDOCoreGroup()->RegisterComponent(
      MakeRef<GlobalDiscoveryExtension>());
}

bool GlobalDiscoveryExtension::BeginInitialization() {
  DOCore::GetInstance()->GetOperationManager().RegisterCallback(&mDiscovery);
  return true;
}

}  // namespace Dideze
