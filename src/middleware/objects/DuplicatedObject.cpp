#include "middleware/objects/DuplicatedObject.h"

#include "middleware/base/StringStream.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/PeerLayer.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/calls/FetchContext.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {
namespace {

bool InSession() { return static_cast<bool>(DORef(g_hdoSession)); }

bool GenerateID(uint32_t classID, DOID* id, uint32_t timeoutMs) {
  DOClass* description = DOClass::FindDOClass(classID);
  return (description && description->GenerateObjectID(id, timeoutMs)) ||
         Refuse(SystemError::kTimeout);
}

void ListStations(StringStream& text, const Selection& stations) {
  for (const auto& [handle, station] : stations) text << ' ' << hex << handle.GetValue();
}

}  // namespace

DuplicatedObject::DuplicatedObject() : StateMachine(&DuplicatedObject::SetInitialState) {
  InitialTransition();
}

DuplicatedObject* DuplicatedObject::Create(uint32_t classID, uint32_t timeoutMs) {
  if (!InSession()) return CreateMasterImpl({}, classID, DOID{0});
  DOID id{};
  return GenerateID(classID, &id, timeoutMs) ? Create(classID, id) : nullptr;
}

DuplicatedObject* DuplicatedObject::Create(uint32_t classID, DOID id) {
  return CreateMasterImpl(StationBase::GetLocalStation(), classID, id);
}

DuplicatedObject* DuplicatedObject::CreateWellKnown(uint32_t classID, WKHandle& handle) {
  constexpr uint32_t kFirstStationID = 1;
  ScopedCS lock(Scheduler::SystemLock());
  if (!handle.IsA(classID) || handle.IsCreated()) {
    SystemError::SignalError(handle.IsA(classID) ? DOError::kWellKnownAlreadyCreated
                                                 : DOError::kInvalidConstruction);
    return nullptr;
  }
  handle.SetCreated();
  return CreateMasterImpl(StationBase::ConvertIDToDOHandle(kFirstStationID), classID,
                          handle.GetDOID());
}

DuplicatedObject* DuplicatedObject::CreateMasterImpl(DOHandle masterStation, uint32_t classID,
                                                     DOID id) {
  ScopedCS lock(Scheduler::SystemLock());
  const DOSelections* store = DOSelections::GetInstance();
  if (!store || store->IsInUse({classID, id})) return nullptr;
  DuplicatedObject* object = Construct(classID);
  if (!object) return nullptr;
  CreateMasterOperation operation(object, masterStation, id);
  object->ExecuteOperation(operation);
  return object;
}

DuplicatedObject* DuplicatedObject::CreateDuplica(DOHandle handle, const MasterStationRef& master) {
  DuplicatedObject* object = Construct(handle.GetDOClassID());
  if (!object) return nullptr;
  object->mHandle = handle;
  object->mMaster = master;
  return object;
}

DuplicatedObject* DuplicatedObject::Construct(uint32_t classID) {
  const DOClass* description = DOClass::FindDOClass(classID);
  DuplicatedObject* object = description ? description->Create() : nullptr;
  if (object) object->mFlags |= kMadeByClass;
  return object;
}

bool DuplicatedObject::FetchDuplica(FetchContext* context, DOHandle handle) {
  return context->FetchDuplica(handle);
}

DOHandle DuplicatedObject::GetHandle() const {
  if (GetDOID() != DOID{0}) return mHandle;
  SystemError::SignalError(SystemError::kInvalidOperation);
  return {};
}

DOClass* DuplicatedObject::GetDOClass() const {
  return DOClass::FindDOClass(mHandle.GetDOClassID());
}

bool DuplicatedObject::IsGlobal() const {
  return IsAWellKnownDO() || (HasGlobalDOProperty() && !HasForcedNonGlobalProperty());
}

bool DuplicatedObject::IsACoreDO() const { return GetDOClass()->HasProperty(DOClass::kCore); }
bool DuplicatedObject::IsABootstrapDO() const {
  return GetDOClass()->HasProperty(DOClass::kBootstrap);
}
bool DuplicatedObject::HasGlobalDOProperty() const {
  return GetDOClass()->HasProperty(DOClass::kGlobal);
}

DOHandle DuplicatedObject::GetMasterStation() const {
  ScopedCS lock(Scheduler::SystemLock());
  return mMaster.GetHandle();
}

uint32_t DuplicatedObject::GetMasterID() const {
  return StationBase::ConvertDOHandleToID(GetMasterStation());
}

MasterVersion DuplicatedObject::GetMasterVersion() const {
  ScopedCS lock(Scheduler::SystemLock());
  return mMaster.GetVersion();
}

bool DuplicatedObject::IsADuplicationMaster() const {
  const DOHandle master = GetMasterStation();
  const DOHandle local = StationBase::GetLocalStation();
  return master.IsValid() && (!local.IsValid() || master == local);
}

void DuplicatedObject::AcquireReferenceToMaster() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!mMaster) mMaster.Acquire();
}

void DuplicatedObject::SetStationSpecialRelevance() {
  mMaster.SetSoft();
  mDuplicationSet.SetFlags(Selection::kCounted);
}

bool DuplicatedObject::Publish(uint32_t timeoutMs) {
  DOID id = GetDOID();
  if (id == DOID{0} && !GenerateID(mHandle.GetDOClassID(), &id, timeoutMs)) return false;

  ScopedCS lock(Scheduler::SystemLock());
  if (!CanPublish()) return false;
  if (GetDOID() == DOID{0}) {
    mHandle.SetDOID(id);
    mMaster =
        MasterStationRef(StationBase::GetLocalStation(), CreateMasterOperation::kFirstVersion);
  }
  return AddToStoreAsMaster();
}

bool DuplicatedObject::CanPublish() const {
  if (!HasMainReference()) return Refuse(SystemError::kInvalidOperation);
  if (!IsAWellKnownDO() && !InSession()) return Refuse(DOError::kClusterNotInitialized);
  if (!(mFlags & kMadeByClass)) return Refuse(DOError::kInvalidConstruction);
  if (HasEnteredStore()) return Refuse(DOError::kAlreadyPublished);
  return true;
}

bool DuplicatedObject::AddToStoreAsMaster() {
  AddToStoreOperation operation({}, this, true, nullptr);
  return ExecuteOperation(operation);
}

bool DuplicatedObject::AddToStoreAsDuplica(DOHandle origin, Message* discovery) {
  AddToStoreOperation operation(origin, this, false, discovery);
  return ExecuteOperation(operation);
}

bool DuplicatedObject::RemoveFromStore(DOHandle origin, bool deleted, bool propagate) {
  RemoveFromStoreOperation operation(origin, this, deleted, propagate);
  return ExecuteOperation(operation);
}

bool DuplicatedObject::DeleteMainRef() {
  ScopedCS lock(Scheduler::SystemLock());
  return IsADuplica() ? Refuse(DOError::kInvalidOnDuplica) : DeleteMainRefImpl();
}

bool DuplicatedObject::DeleteDuplicaMainRef() {
  ScopedCS lock(Scheduler::SystemLock());
  return DeleteMainRefImpl();
}

bool DuplicatedObject::DeleteMainRefImpl() {
  if (!HasMainReference()) return true;
  if (HasEnteredStore()) {
    RemoveFromStore({}, true, true);
  } else {
    ReleaseMainReference();
  }
  return true;
}

bool DuplicatedObject::UndeleteMainRef() {
  ScopedCS lock(Scheduler::SystemLock());
  if (HasMainReference()) return false;
  if (HasEnteredStore()) {
    return IsADuplicationMaster() ? AddToStoreAsMaster() : AddToStoreAsDuplica({}, nullptr);
  }
  AcquireMainReference();
  return true;
}

uint32_t DuplicatedObject::GetRefCount() const {
  ScopedCS lock(s_csRefCount);
  return mRefCount;
}

uint32_t DuplicatedObject::GetHardRefCount() const {
  ScopedCS lock(s_csRefCount);
  return mHardRefCount;
}

void DuplicatedObject::AcquireMainReference() {
  IncreaseCounts(false);
  mFlags |= kMainReference;
}

void DuplicatedObject::ReleaseMainReference() {
  mFlags &= ~kMainReference;
  // A station would otherwise keep itself alive.
  if (IsAKindOf(StationBase::s_uiClassID)) ReleaseReferenceToMaster();
  DecreaseCountsImpl(false);
}

void DuplicatedObject::IncreaseCounts(bool hard) {
  ScopedCS lock(s_csRefCount);
  ++mRefCount;
  if (hard) ++mHardRefCount;
}

void DuplicatedObject::ChangeHardCount(int32_t change) {
  ScopedCS lock(s_csRefCount);
  mHardRefCount += change;
}

// The last reference goes under the system lock, so that no look-up can find the dying object.
void DuplicatedObject::DecreaseCountsImpl(bool hard) {
  ScopedCS lock(s_csRefCount);
  if (hard) --mHardRefCount;
  if (mRefCount > 1) {
    --mRefCount;
    return;
  }
  lock.EndScope();
  CompleteDecreaseRefCount();
}

void DuplicatedObject::CompleteDecreaseRefCount() {
  ScopedCS systemLock(Scheduler::SystemLock());
  ScopedCS countLock(s_csRefCount);
  if (--mRefCount > 0) return;
  countLock.EndScope();
  DestroyDO();
}

void DuplicatedObject::DestroyDO() {
  if (DOSelections* store = DOSelections::GetInstance()) store->RemoveFromAllSelections(this);
  // A destructor that refers to its own object must not destroy it a second time.
  IncreaseCounts(false);
  delete this;
}

bool DuplicatedObject::UpdateImpl(DataSet* dataset, Time time) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsADuplicationMaster()) return Refuse(DOError::kInvalidOnDuplica);
  return GetDOClass()->SpecificUpdate(*this, dataset, time) ||
         Refuse(SystemError::kInvalidParameter);
}

bool DuplicatedObject::RefreshImpl(DataSet* dataset, Time time) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsADuplica()) return Refuse(DOError::kInvalidOnMaster);
  return GetDOClass()->SpecificRefresh(*this, dataset, time) ||
         Refuse(SystemError::kInvalidParameter);
}

void DuplicatedObject::UpdateDatasets(Message& message, DOHandle handle, uint8_t index) {
  const DORef object(handle);
  if (!object || object->IsADuplicationMaster()) return;
  UpdateDataSetOperation operation(DOHandle(message.GetSourceStation()), object.Get(), index,
                                   message);
  object->ExecuteOperation(operation);
}

void DuplicatedObject::AddToDuplicationSet(DOHandle station) {
  const RefTemplate<StationBase> member(station);
  if (member && !IsInDuplicationSet(station)) mDuplicationSet.Add(member.Get());
}

bool DuplicatedObject::RemoveFromDuplicationSet(DOHandle station) {
  return IsInDuplicationSet(station) && mDuplicationSet.Remove(station);
}

void DuplicatedObject::AddToCachedDuplicationSet(StationBase* station) { mCachedSet.Add(station); }

void DuplicatedObject::RemoveFromCachedDuplicationSet(DOHandle station) {
  if (IsInCachedDuplicationSet(station)) mCachedSet.Remove(station);
}

bool DuplicatedObject::IsDuplicatedOn(DOHandle station) const {
  ScopedCS lock(Scheduler::SystemLock());
  return IsADuplicationMaster() ? IsInDuplicationSet(station) : IsInCachedDuplicationSet(station);
}

// The list is for a new master, which would spend a long time on trying to connect a lost station.
void DuplicatedObject::FillDuplicaStationsList(qList<DOHandle>* stations) const {
  for (const auto& [handle, station] : mDuplicationSet) {
    if (!static_cast<const StationBase*>(station)->IsFaulty()) stations->push_back(handle);
  }
}

void DuplicatedObject::RemoveAllDuplicasOnLeavingStation(DOHandle station) {
  for (RootDO& object : SelectionIteratorTemplate<RootDO>()) {
    if (object.HasAuthority()) {
      ChangeDupSetOperation removal(station, &object, station, false, DupSetChange::StationLeaving);
      object.ExecuteOperation(removal);
    } else {
      object.RemoveFromCachedDuplicationSet(station);
    }
  }
}

void DuplicatedObject::SendToAllDuplicas(Message& message, uint32_t flags) const {
  SendToSomeDuplicas(mDuplicationSet, message, flags);
}

void DuplicatedObject::SendToSomeDuplicas(const Selection& stations, Message& message,
                                          uint32_t flags) {
  IteratorOverDOs walk(&stations);
  if (MulticastInterface* multicast = MulticastInterface::GetInstance()) {
    return multicast->Send(walk, message, flags);
  }
  for (; !walk.EndReached(); walk.AdvanceToValidItem()) {
    static_cast<StationBase*>(walk.GetDOPtr())->Send(message, flags);
  }
}

std::unique_ptr<Message> DuplicatedObject::CreateStubMessage(uint16_t methodID) const {
  return ObjectMessages::CreateActionMessage(GetHandle(), methodID);
}

bool DuplicatedObject::SendStubMessage(bool toDuplicas, Message& message) const {
  ScopedCS lock(Scheduler::SystemLock());
  if (message.HasError()) return Refuse(SystemError::kInvalidParameter);
  if (toDuplicas) {
    if (IsADuplica()) return Refuse(DOError::kInvalidOnDuplica);
    SendToAllDuplicas(message, EndPoint::kReliable);
    return true;
  }
  if (IsADuplicationMaster()) return Refuse(DOError::kInvalidOnMaster);
  return StationBase::SendTo(GetMasterStation(), message, EndPoint::kReliable);
}

void DuplicatedObject::Trace(uint32_t flags) const {
  TraceLog* log = TraceLog::GetInstance();
  if (!log->IsEnabled(flags)) return;
  StringStream text;
  text << mHandle;
  if (IsADuplicationMaster()) {
    text << "\tDuplicated on:";
    ListStations(text, mDuplicationSet);
    if (mDuplicationSet.begin() == mDuplicationSet.end()) text << " (empty location set)";
  }
  text << "\tCached duplication set:";
  ListStations(text, mCachedSet);
  log->OutputString(text.Str());
}

}  // namespace Dideze
