#include "middleware/objects/services/DOProtocolServer.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/rmc/ProtocolCallContext.h"

namespace Dideze {
namespace {

/// The request takes a call id like any other, although nothing waits for it.
template <class... Arguments>
bool PrepareRequest(Message& request, DOProtocolClient::Method method,
                    const Arguments&... arguments) {
  ProtocolCallContext context;
  if (!Protocol::RegisterCallContext(request, context)) return false;
  Protocol::AddMethodID(request, method);
  AddValues(request, arguments...);
  return true;
}

void AnswerMigration(uint16_t callID, DOHandle oldMaster, DOHandle object, qResult outcome) {
  if (DORef(oldMaster)) {
    StationBase::SendTo(oldMaster, *ObjectMessages::CreateCallOutcomeMessage(callID, outcome),
                        EndPoint::kReliable);
    return;
  }
  _QLOG(EventLog::Fatal, "About to systemcheck, processing the following migration:");
  _QLOG(EventLog::Fatal,
        "Processing MIGRATION message for %s 0x%x: Migrating from station 0x%x to 0x%x.",
        object.GetClassNameString(), object.GetValue(), oldMaster.GetValue(),
        StationBase::GetLocalStation().GetValue());
}

bool IsPresent(DOHandle station) {
  const RefTemplate<StationBase> found(station);
  return found && found->IsConnected() && found->GetState() == StationBase::Participating;
}

}  // namespace

bool DOProtocolClient::MigrateObject_PrepareRequest(Message& request, uint16_t callID,
                                                    DOHandle oldMaster, DOHandle object,
                                                    DOHandle newMaster, MasterVersion version,
                                                    const qList<DOHandle>& locations) {
  return PrepareRequest(request, kMigrateObject, callID, oldMaster, object, newMaster, version,
                        locations);
}

bool DOProtocolClient::CreateDuplica_PrepareRequest(Message& request, DOHandle object,
                                                    DOHandle master, MasterVersion version,
                                                    const Buffer& datasets) {
  return PrepareRequest(request, kCreateDuplica, object, master, version, datasets);
}

bool DOProtocolClient::CreateAndPromoteDuplica_PrepareRequest(Message& request, uint16_t callID,
                                                              DOHandle object, DOHandle master,
                                                              MasterVersion version,
                                                              const Buffer& datasets,
                                                              const qList<DOHandle>& locations) {
  return PrepareRequest(request, kCreateAndPromoteDuplica, callID, object, master, version,
                        datasets, locations);
}

DOProtocolServer::DOProtocolServer() : ServerProtocol(RegisterWithBroker) {
  AssociateProtocolRequestBroker(&mBroker);
  DeclareMethod(DOProtocolClient::kMigrateObject, &DOProtocolServer::MigrateObject);
  DeclareMethod(DOProtocolClient::kCreateDuplica, &DOProtocolServer::CreateDuplica);
  DeclareMethod(DOProtocolClient::kCreateAndPromoteDuplica,
                &DOProtocolServer::CreateAndPromoteDuplica);
}

void DOProtocolServer::ProcessRequest(Message& request) {
  EndPoint* source = request.GetSourceEndPoint();
  mSender = DOHandle(source ? source->GetConnectionID() : request.GetSourceStation());
  CallProtocolMethodOperation operation;
  const CallProtocolMethodOperation::OperationWrapper attempt(mBroker.GetOperationManager(),
                                                              operation);
  Message unsentResponse;
  mBroker.ProcessLocalCallRequest(this, request, unsentResponse, source);
}

void DOProtocolServer::MigrateObject(uint16_t callID, DOHandle oldMaster, DOHandle object,
                                     DOHandle newMaster, MasterVersion version,
                                     const qList<DOHandle>& locations) {
  if (oldMaster != GetSender() || !newMaster.IsA(StationBase::s_uiClassID)) return;
  const bool comesHere = newMaster == StationBase::GetLocalStation();
  qResult outcome = DOCallContext::ErrorObjectNotFound;
  if (const DORef target(object); target) {
    // Only this station gives its objects away, and only their master those of others.
    if (target->IsADuplicationMaster() && !comesHere) return;
    if (target->GetMasterStation() != oldMaster && IsPresent(target->GetMasterStation())) return;
    const bool changed = target->ChangeMasterStation(oldMaster, oldMaster, {newMaster, version},
                                                     &locations, MasterChange::Migration);
    outcome = changed ? DOCallContext::Success : DOCallContext::ErrorInvalidRole;
  }
  if (comesHere) AnswerMigration(callID, oldMaster, object, outcome);
}

void DOProtocolServer::CreateDuplica(DOHandle object, DOHandle master, MasterVersion version,
                                     Buffer& datasets) {
  if (master == GetSender()) CreateDuplicaImpl(object, {master, version}, datasets);
}

void DOProtocolServer::CreateAndPromoteDuplica(uint16_t callID, DOHandle object, DOHandle master,
                                               MasterVersion version, Buffer& datasets,
                                               const qList<DOHandle>& locations) {
  if (master != GetSender() || !CreateDuplicaImpl(object, {master, version}, datasets)) return;
  MigrateObject(callID, master, object, StationBase::GetLocalStation(), version + 1, locations);
}

bool DOProtocolServer::CreateDuplicaImpl(DOHandle handle, const MasterStationRef& master,
                                         Buffer& datasets) {
  if (DOCore::GetInstance()->HasStartedTermination()) return false;
  if (handle.GetDOID() == DOID{0} || !master.GetHandle().IsA(StationBase::s_uiClassID))
    return false;
  // A second session would take the place of the first in what this station tells others.
  if (handle.IsA(g_hdoSession.GetDOClassID()) && handle != g_hdoSession) return false;
  Message discovery(&datasets);
  const DORef object(handle);
  return object ? RenewDuplica(*object, master, discovery) : AddDuplica(handle, master, discovery);
}

bool DOProtocolServer::AddDuplica(DOHandle handle, const MasterStationRef& master,
                                  Message& discovery) {
  const DORef object(DuplicatedObject::CreateDuplica(handle, master));
  if (!object) return false;
  const bool added = object->GetDOClass()->DiscoveryMessageIsWhole(*object, discovery) &&
                     object->AddToStoreAsDuplica(GetSender(), &discovery);
  if (!added) object->DeleteDuplicaMainRef();
  return added;
}

bool DOProtocolServer::RenewDuplica(DuplicatedObject& object, const MasterStationRef& master,
                                    Message& discovery) {
  if (object.IsADuplicationMaster()) return object.HasMainReference();
  // A station that has lost the master takes the object over. Whoever still has the master does not
  // follow it, or would end up with a version ahead of the master's.
  if (object.GetMasterStation() != GetSender() && IsPresent(object.GetMasterStation()))
    return false;
  if (!object.GetDOClass()->DiscoveryMessageIsWhole(object, discovery)) return false;
  if (master.GetVersion() != object.GetMasterVersion()) {
    object.ChangeMasterStation(GetSender(), object.GetMasterStation(), master, nullptr,
                               MasterChange::Migration);
  }
  if (!object.HasMainReference()) return object.AddToStoreAsDuplica(GetSender(), &discovery);
  if (object.IsADuplicationMaster()) return true;
  if (object.GetMasterStation() != GetSender() && !object.IsAnOrphan()) return false;

  UpdateDataSetOperation update(GetSender(), &object, discovery);
  object.ExecuteOperation(update);
  CallRegister::GetInstanceRef().SignalRelevantFetchContextes(object.GetHandle(),
                                                              DOCallContext::Success);
  return true;
}

}  // namespace Dideze
