#include "middleware/objects/classes/DOClass.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/services/IDGenerator.h"

namespace Dideze {
namespace {

/// Guarded by the system lock.
DOHandle sCaller;

template <class Callee>
bool CallOnBehalfOf(DOHandle caller, Callee callee) {
  const DOHandle outer = std::exchange(sCaller, caller);
  const bool result = callee();
  sCaller = outer;
  return result;
}

}  // namespace

DOClass* DOClass::FindDOClass(uint32_t id) {
  return DOClassesTable::GetDOClassesTable()->FindDOClass(id);
}

void DOClass::Describe(const char* name, uint32_t properties) {
  mName = name;
  mProperties = properties;
}

void DOClass::AssignMethodIDs() {
  for (const auto& [name, callee] : mUnnumbered)
    mCallees[MethodIDGenerator::AssignID(name)] = callee;
  mUnnumbered.clear();
}

bool DOClass::IsAKindOf(uint32_t classID) const {
  return classID == mID || classID == RootDO::s_uiClassID ||
         classID == DuplicatedObject::s_uiClassID;
}

UpdatePolicy& DOClass::CreateUpdatePolicy(const char* name, DataSet& (*member)(DuplicatedObject&),
                                          std::unique_ptr<UpdateProtocol> protocol) {
  const auto index = static_cast<uint8_t>(mDataSets.size() + 1);
  mDataSets.push_back({name, index, member, UpdatePolicy(std::move(protocol))});
  return mDataSets.back().policy;
}

const char* DOClass::GetDatasetNameString(uint8_t index) const {
  return index >= 1 && index <= mDataSets.size() ? mDataSets[index - 1].name
                                                 : "Invalid dataset index";
}

UpdatePolicy* DOClass::GetUpdatePolicy(uint8_t index) {
  return index >= 1 && index <= mDataSets.size() ? &mDataSets[index - 1].policy : nullptr;
}

template <class Visitor>
bool DOClass::VisitDataSets(DuplicatedObject& object, const DataSet* dataset, Visitor visit) {
  bool found = !dataset;
  for (DataSetEntry& entry : mDataSets) {
    const DataSetRef data = entry.Of(object);
    if (dataset && dataset != &data.dataset) continue;
    visit(entry.policy, data);
    found = true;
  }
  return found;
}

bool DOClass::SpecificUpdate(DuplicatedObject& object, DataSet* dataset, Time time) {
  return VisitDataSets(object, dataset,
                       [&](UpdatePolicy& policy, DataSetRef data) { policy.Update(data, time); });
}

bool DOClass::SpecificRefresh(DuplicatedObject& object, DataSet* dataset, Time time) {
  return VisitDataSets(object, dataset,
                       [&](UpdatePolicy&, DataSetRef data) { data.dataset.Refresh(time); });
}

bool DOClass::SpecificExtractADataset(DuplicatedObject& object, Message& message, uint8_t index) {
  UpdatePolicy* policy = GetUpdatePolicy(index);
  if (policy) policy->ExtractFromUpdateMessage(mDataSets[index - 1].Of(object), message);
  return policy != nullptr;
}

void DOClass::SpecificAddDSToDiscoveryMessage(DuplicatedObject& object, StationBase& target,
                                              Message& message) {
  for (DataSetEntry& entry : mDataSets)
    entry.policy.AddToDiscoveryMessage(entry.Of(object), target, message);
}

void DOClass::SpecificExtractDSFromDiscoveryMessage(DuplicatedObject& object, Message& message) {
  for (DataSetEntry& entry : mDataSets)
    entry.policy.ExtractFromDiscoveryMessage(entry.Of(object), message);
}

bool DOClass::DiscoveryMessageIsWhole(DuplicatedObject& object, Message& message) {
  const uint32_t start = message.GetPosition();
  for (DataSetEntry& entry : mDataSets)
    entry.policy.SkipInDiscoveryMessage(entry.Of(object), message);
  message.SetPosition(start);
  return !message.HasError();
}

void DOClass::CallOperationOnDatasets(DuplicatedObject& object, DOOperation& operation,
                                      Operation::_Event event) {
  const auto hook = event == Operation::Begin ? &DataSet::OperationBegin : &DataSet::OperationEnd;
  for (const DataSetEntry& entry : mDataSets) {
    if (operation.CallsBackOnDataSet(entry.index)) (entry.member(object).*hook)(&operation);
  }
}

DOClass::Callee DOClass::FindCallee(uint16_t methodID) const {
  const auto found = mCallees.find(methodID);
  return found != mCallees.end() ? found->second : Callee();
}

bool DOClass::DispatchAction(DuplicatedObject& object, uint16_t methodID, Message& message) const {
  ScopedCS lock(Scheduler::SystemLock());
  const auto action = FindCallee(methodID).action;
  return action && CallOnBehalfOf(DOHandle(message.GetSourceStation()),
                                  [&] { return action(object, message); });
}

void DOClass::DispatchRMCCall(CallMethodOperation& call) const {
  const auto method = FindCallee(call.GetMethodID()).method;
  if (!method) {
    call.Fail(DOCallContext::ErrorRMCDispatchFailed);
  } else if (!CallOnBehalfOf(call.GetOrigin(),
                             [&] { return method(*call.GetTargetObject(), call); })) {
    call.Fail(DOCallContext::ErrorInvalidParameters);
  }
}

DOHandle DOClass::GetCaller() { return sCaller; }

DOHandle DOClass::GetIDGenerator() const { return IDGenerator::GetIDGenerator(mID); }

bool DOClass::MightRequestRemoteID() const {
  const DORef generator(GetIDGenerator());
  return generator && generator->IsADuplica();
}

bool DOClass::GenerateObjectIDCouldBlock(uint32_t timeoutMs) const {
  return timeoutMs != 0 && MightRequestRemoteID();
}

bool DOClass::GenerateObjectID(DOID* id, uint32_t timeoutMs) {
  if (GenerateObjectIDCouldBlock(timeoutMs)) {
    return Scheduler::WaitUntil(timeoutMs, [&] { return GenerateObjectID(id, 0); });
  }
  ScopedCS lock(Scheduler::SystemLock());
  const DORef generator(GetIDGenerator());
  if (!generator && !mUsesIDGenerator) {
    *id = DOID{mStartupID++};
    return true;
  }
  mUsesIDGenerator = true;
  uint32_t number = 0;
  if (!generator || !static_cast<IDGenerator&>(*generator).GenerateID(&number, 0)) return false;
  *id = DOID{number};
  return true;
}

bool DOClass::CreateIDGenerator() {
  IDGenerator* generator = IDGenerator::Create(DOID{mID});
  return generator && generator->Publish() &&
         generator->SetIDRange(mUsesIDGenerator ? 1 : mStartupID, DOHandle::kMaxObjectID);
}

bool DOClass::SetIDGeneratorStartupID(uint32_t first) {
  const RefTemplate<IDGenerator> generator(GetIDGenerator());
  return generator && generator->SetIDRange(first, DOHandle::kMaxObjectID);
}

DOClassesTable* DOClassesTable::GetDOClassesTable() {
  static DOClassesTable sTheTable;
  return &sTheTable;
}

void DOClassesTable::TearDownDOClassesTable() { GetDOClassesTable()->mClasses.clear(); }

void DOClassesTable::RegisterDOClass(std::unique_ptr<DOClass> description) {
  const uint32_t id = description->GetID();
  if (id >= mClasses.size()) mClasses.resize(id + 1);
  mClasses[id] = std::move(description);
}

DOClass* DOClassesTable::FindDOClass(uint32_t id) const {
  return id < mClasses.size() ? mClasses[id].get() : nullptr;
}

uint32_t DOClassesTable::GetLastClassID() const {
  return mClasses.empty() ? 0 : mClasses.size() - 1;
}

void DOClassesTable::CreateObjectIDGenerators() {
  for (const auto& description : mClasses) {
    if (description) description->CreateIDGenerator();
  }
  // The lower object ids of the generators' own class are the ids of the classes.
  FindDOClass(IDGenerator::s_uiClassID)->SetIDGeneratorStartupID(GetLastClassID() + 1);
}

}  // namespace Dideze
