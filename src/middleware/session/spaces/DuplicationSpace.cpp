#include "middleware/session/spaces/DuplicationSpace.h"

#include "middleware/base/Clocks.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/session/Station.h"
#include "middleware/session/spaces/SessionSpace.h"

namespace Dideze {
namespace {

constexpr uint32_t kAnyRole = 0xFF;

/// The station on which the object lives; invalid while that is unknown.
DOHandle GetLocation(const DuplicatedObject& object) {
  if (object.IsAKindOf(Station::s_uiClassID)) return object.GetHandle();
  return Station::Find(object.GetMasterStation()) ? object.GetMasterStation() : DOHandle();
}

bool LiveApart(const DuplicatedObject& a, const DuplicatedObject& b) {
  const DOHandle here = GetLocation(a);
  const DOHandle there = GetLocation(b);
  return a.HasMainReference() && b.HasMainReference() && here.IsValid() && there.IsValid() &&
         here != there;
}

/// Sees that the station of `other` gets a duplica. A duplica asks its master only once.
void ProcessMatch(RootDO& object, const DuplicatedObject& other) {
  const DOHandle station = GetLocation(other);
  const bool isDuplica = object.IsADuplica();
  if (isDuplica ? object.IsInCachedDuplicationSet(station) : object.IsInDuplicationSet(station)) {
    return;
  }
  object.AddDuplicaLocation(Station::GetLocalStation(), station, false, {});
  if (isDuplica) object.AddToCachedDuplicationSet(Station::Find(station));
}

}  // namespace

bool MatchOperationTriggers::PeriodicMatchRequired() {
  const Time now = LocalClock::GetTime();
  if (!periodicMatch || (lastPeriodicMatch && now - *lastPeriodicMatch <= periodMs)) return false;
  lastPeriodicMatch = now;
  return true;
}

MatchOperation::MatchOperation(DuplicationSpace* space, MatchType type, DOHandle target)
    : OperationOfType(Station::GetLocalStation().GetValue()),
      mSpace(space),
      mType(type),
      mTarget(target) {}

void MatchOperation::Queue(DuplicationSpace* space, MatchType type, DOHandle target,
                           int32_t delayMs) {
  const auto job = MakeRef<MethodCallJob<>>(
      kName, [=] { MatchOperation(space, type, target).ExecuteQueuedOperation(); });
  job->SetToWaiting(delayMs);
  Scheduler::GetInstance()->Queue(job);
}

void MatchOperation::ExecuteQueuedOperation() {
  mSpace->OperationBegin(this);
  Trace(Begin);
  if (const RefTemplate<RootDO> object{mTarget}) Match(*object);
  mSpace->OperationEnd(this);
  Trace(End);
}

void MatchOperation::Match(RootDO& object) const {
  switch (mType) {
    case kEveryRole:
      return mSpace->MatchSingleObject(object);
    case kAcrossPublishers:
      return mSpace->MatchAcrossPublishers(object);
    case kAcrossSubscribers:
      return mSpace->MatchAcrossSubscribers(object);
    case kAcrossCells:
      return mSpace->MatchAcrossCells(object);
    case kAcrossPS:
      return mSpace->MatchAcrossPS(object);
  }
}

void DuplicationSpace::RoleMembers::AddClass(uint32_t classID, bool withSubclasses) {
  if (!withSubclasses && filter && filter->Filter(DOHandle(classID, DOID{1}))) return;
  const Ref<DOFilter> added = withSubclasses ? Ref<DOFilter>(MakeRef<IsAKindOfDOFilter>(classID))
                                             : MakeRef<IsADOFilter>(classID);
  filter = filter ? MakeRef<OrDOFilter>(added, filter) : added;
}

bool DuplicationSpace::RoleMembers::Includes(const DuplicatedObject& object, uint32_t flags) const {
  return filter && flags & (object.IsADuplica() ? masters << 1 : masters) &&
         filter->Filter(&object);
}

DuplicationSpace::Objects DuplicationSpace::RoleMembers::Select(uint32_t flags) const {
  Objects objects;
  if (!filter) return objects;
  for (IteratorOverDOs walk(flags & masters << 1, flags & masters, filter); !walk.EndReached();
       walk.AdvanceToValidItem()) {
    objects.emplace_back(walk.GetDOPtr());
  }
  return objects;
}

void DuplicationSpace::InitRelationToDOClasses() {
  const DOClassesTable* classes = DOClassesTable::GetDOClassesTable();
  for (uint32_t id = 0; id <= classes->GetLastClassID(); ++id) {
    const DOClass* description = classes->FindDOClass(id);
    if (!description) continue;
    if (description->PlaysRole(mID, DOClass::kPublisher)) AddPublisherDOClass(id, false);
    if (description->PlaysRole(mID, DOClass::kSubscriber)) AddSubscriberDOClass(id, false);
    if (description->PlaysRole(mID, DOClass::kCell) ||
        (UsesDefaultCells() && description->IsAKindOf(DefaultCell::s_uiClassID))) {
      mCells.AddClass(id, false);
    }
  }
}

void DuplicationSpace::ClearAllDOClassRoles() {
  for (RoleMembers* role : {&mPublishers, &mSubscribers, &mPSObjects, &mCells})
    role->filter.Reset();
}

void DuplicationSpace::AddPublisherDOClass(uint32_t classID, bool withSubclasses) {
  mPublishers.AddClass(classID, withSubclasses);
  mPSObjects.AddClass(classID, withSubclasses);
}

void DuplicationSpace::AddSubscriberDOClass(uint32_t classID, bool withSubclasses) {
  mSubscribers.AddClass(classID, withSubclasses);
  mPSObjects.AddClass(classID, withSubclasses);
}

bool DuplicationSpace::IsAPublisher(const DuplicatedObject& object, uint32_t flags) const {
  return mPublishers.Includes(object, flags);
}

bool DuplicationSpace::IsASubscriber(const DuplicatedObject& object, uint32_t flags) const {
  return mSubscribers.Includes(object, flags);
}

bool DuplicationSpace::IsAPS(const DuplicatedObject& object, uint32_t flags) const {
  return mPSObjects.Includes(object, flags);
}

bool DuplicationSpace::IsACell(const DuplicatedObject& object, uint32_t flags) const {
  return mCells.Includes(object, flags);
}

void DuplicationSpace::NoCellRequired() {
  mPSRelation = kPublisherMasters | kSubscriberDuplicas;
  mCellRelation = 0;
}

void DuplicationSpace::CreateCells() {
  if (UsesDefaultCells()) DefaultCell::CreateFor(mID);
}

bool DuplicationSpace::CellMatch(RootDO&, RootDO& cell, bool) {
  return cell.IsAKindOf(DefaultCell::s_uiClassID) &&
         static_cast<const DefaultCell&>(cell).GetDupSpaceID() == mID;
}

void DuplicationSpace::MatchPSPair(RootDO& publisher, RootDO& subscriber, bool symmetric) {
  if (!LiveApart(publisher, subscriber) || !PSMatch(publisher, subscriber, false)) return;
  ProcessMatch(publisher, subscriber);
  if (symmetric) ProcessMatch(subscriber, publisher);
}

void DuplicationSpace::MatchCellPair(RootDO& object, RootDO& cell) {
  if (LiveApart(object, cell) && CellMatch(object, cell, false)) ProcessMatch(object, cell);
}

void DuplicationSpace::MatchAll(const Objects& publishers, const Objects& subscribers) {
  for (const auto& publisher : publishers) {
    for (const auto& subscriber : subscribers) MatchPSPair(*publisher, *subscriber);
  }
}

void DuplicationSpace::Match() {
  if (mRefreshBeforeMatch) {
    for (const auto& duplica : mPSObjects.Select(kPSDuplicas)) duplica->Refresh();
  }
  if (UsesDefaultCells()) {
    MatchAll(mPublishers.Select(mPSRelation), mSubscribers.Select(mPSRelation));
  } else {
    for (const auto& cell : mCells.Select(kCellMasters)) MatchWithinCell(*cell);
  }
  for (const auto& cell : mCells.Select(mCellRelation)) MatchAcrossPS(*cell);
}

void DuplicationSpace::MatchWithinCell(RootDO& cell) {
  Objects publishers, subscribers, both;
  for (const auto& object : mPSObjects.Select(kAnyRole)) {
    if (!CellMatch(*object, cell, false)) continue;
    Objects& ifPublisher = IsASubscriber(*object, kAnyRole) ? both : publishers;
    (IsAPublisher(*object, kAnyRole) ? ifPublisher : subscribers).push_back(object);
  }
  cell.UpdateCellStats(std::ssize(publishers), std::ssize(subscribers), std::ssize(both));

  MatchAll(publishers, subscribers);
  MatchAll(publishers, both);
  MatchAll(both, subscribers);
  for (auto first = both.begin(); first != both.end(); ++first) {
    for (auto second = first + 1; second != both.end(); ++second) {
      MatchPSPair(**first, **second, mSymmetric);
      if (!mSymmetric) MatchPSPair(**second, **first);
    }
  }
}

void DuplicationSpace::MatchSingleObject(RootDO& object) {
  if (IsAPublisher(object, mPSRelation)) MatchAcrossSubscribers(object);
  if (IsASubscriber(object, mPSRelation)) MatchAcrossPublishers(object);
  if (IsACell(object, mCellRelation)) MatchAcrossPS(object);
  if (IsAPS(object, mCellRelation)) MatchAcrossCells(object);
}

void DuplicationSpace::MatchAcrossPublishers(RootDO& subscriber) {
  for (const auto& publisher : mPublishers.Select(mPSRelation)) MatchPSPair(*publisher, subscriber);
}

void DuplicationSpace::MatchAcrossSubscribers(RootDO& publisher) {
  for (const auto& subscriber : mSubscribers.Select(mPSRelation)) {
    MatchPSPair(publisher, *subscriber);
  }
}

void DuplicationSpace::MatchAcrossCells(RootDO& object) {
  for (const auto& cell : mCells.Select(mCellRelation)) MatchCellPair(object, *cell);
}

void DuplicationSpace::MatchAcrossPS(RootDO& cell) {
  for (const auto& object : mPSObjects.Select(mCellRelation)) MatchCellPair(*object, cell);
}

bool DuplicationSpace::DuplicaIsRelevant(RootDO& duplica) {
  if (mRefreshBeforeMatch) duplica.Refresh();
  const auto subscribes = [&](const auto& other) { return PSMatch(duplica, *other, true); };
  const auto holds = [&](const auto& cell) { return CellMatch(duplica, *cell, true); };
  return (IsAPublisher(duplica, kPublisherDuplicas) &&
          std::ranges::any_of(mSubscribers.Select(kSubscriberMasters), subscribes)) ||
         (IsAPS(duplica, kPSDuplicas) && std::ranges::any_of(mCells.Select(kCellMasters), holds));
}

void DuplicationSpace::OperationEndMatchTrigger(DOOperation* operation) {
  if (mTriggers.matchOnOperationEnd && operation->GetType() != OperationType::RemoveFromStore) {
    MatchOperation::Queue(this, MatchOperation::kEveryRole, operation->GetTargetHandle());
  }
}

}  // namespace Dideze
