#pragma once

#include <vector>

#include "middleware/base/Registration.h"
#include "middleware/objects/RootDO.h"
#include "middleware/objects/store/DOFilter.h"

namespace Dideze {

class DuplicationSpace;

/// When a space is matched.
struct MatchOperationTriggers {
  /// A true answer starts the next period.
  bool PeriodicMatchRequired();
  void DisablePeriodicMatch() { periodicMatch = false; }
  void ResetLastPeriodicMatch() { lastPeriodicMatch = {}; }

  bool matchOnOperationEnd = true;
  bool periodicMatch = true;
  int32_t periodMs = 250;
  std::optional<Time> lastPeriodicMatch;
};

/// One match of one object, which the space is told of as it begins and ends.
class MatchOperation : public OperationOfType<MatchOperation, OperationType::Match, Operation> {
 public:
  static constexpr const char* kName = "Match";
  enum MatchType { kEveryRole, kAcrossPublishers, kAcrossSubscribers, kAcrossCells, kAcrossPS };

  /// Runs it in a job. By then the object may be gone.
  static void Queue(DuplicationSpace* space, MatchType type, DOHandle target, int32_t delayMs = 0);

  MatchType GetMatchType() const { return mType; }
  DOHandle GetTargetHandle() const { return mTarget; }

 private:
  MatchOperation(DuplicationSpace* space, MatchType type, DOHandle target);
  void ExecuteQueuedOperation();
  void Match(RootDO& object) const;
  void TraceImpl(_Event, uint32_t) const override {}

  DuplicationSpace* mSpace;
  MatchType mType;
  DOHandle mTarget;
};

/// Decides by relations between objects which stations get duplicas. A publisher that matches a
/// subscriber is duplicated on the subscriber's station; either of them, a "PS object", that
/// matches a cell is duplicated on the cell's. Only objects in one cell are compared.
///
/// Spaces are statics that exist before the facade. Used under the system lock.
class DuplicationSpace {
 public:
  /// The objects that take part in a relation, by role and by what this station holds of them.
  enum Relation : uint32_t {
    kPublisherMasters = 0x01,
    kPublisherDuplicas = 0x02,
    kSubscriberMasters = 0x04,
    kSubscriberDuplicas = 0x08,
    kPSMasters = 0x10,
    kPSDuplicas = 0x20,
    kCellMasters = 0x40,
    kCellDuplicas = 0x80,
  };

  /// Has the session space spread the global objects, and lets a station drop the peers that it has
  /// no use for.
  static inline std::atomic<bool> s_bUseSessionSpace = true;

  virtual ~DuplicationSpace() = default;
  virtual const char* GetClassNameString() const = 0;

  /// For the space's declaration set, before the classes that play a role in it.
  void AssignID() { mID = s_idNext++; }
  static void ResetIDGenerator() { s_idNext = 1; }
  uint32_t GetID() const { return mID; }
  MatchOperationTriggers& GetTriggers() { return mTriggers; }

  // Roles.
  /// Takes in the roles that the classes have declared.
  void InitRelationToDOClasses();
  void ClearAllDOClassRoles();
  void AddPublisherDOClass(uint32_t classID, bool withSubclasses);
  void AddSubscriberDOClass(uint32_t classID, bool withSubclasses);
  bool IsAPublisher(const DuplicatedObject& object, uint32_t flags) const;
  bool IsASubscriber(const DuplicatedObject& object, uint32_t flags) const;
  bool IsAPS(const DuplicatedObject& object, uint32_t flags) const;
  bool IsACell(const DuplicatedObject& object, uint32_t flags) const;

  // Matching.
  void Match();
  void MatchSingleObject(RootDO& object);
  void MatchAcrossPublishers(RootDO& subscriber);
  void MatchAcrossSubscribers(RootDO& publisher);
  void MatchAcrossCells(RootDO& object);
  void MatchAcrossPS(RootDO& cell);
  /// Whether something that is mastered here still matches the duplica.
  virtual bool DuplicaIsRelevant(RootDO& duplica);

  /// Called on the station that creates the session.
  virtual void CreateCells();
  /// Called when an object has entered or left the store, or changed its master.
  virtual void OperationEndMatchTrigger(DOOperation* operation);
  virtual void OperationBegin(MatchOperation*) {}
  virtual void OperationEnd(MatchOperation*) {}

 protected:
  /// `judgingRelevance` is set when a duplica would be dropped rather than made.
  virtual bool PSMatch(RootDO& publisher, RootDO& subscriber, bool judgingRelevance) = 0;
  virtual bool CellMatch(RootDO& object, RootDO& cell, bool judgingRelevance);
  /// Whether the space has one DefaultCell, which holds every object.
  virtual bool UsesDefaultCells() const { return false; }

  void NoCellRequired();
  void SetPSRelation(uint32_t flags) { mPSRelation = flags; }
  /// Has two objects that both publish and subscribe compared once, for both directions.
  void SetSymmetricPSRelation(bool symmetric) { mSymmetric = symmetric; }
  void SetRefreshBeforeMatch(bool refresh) { mRefreshBeforeMatch = refresh; }

 private:
  using Objects = std::vector<RefTemplate<RootDO>>;

  /// The classes of one role, and the bit of its masters. That of its duplicas is the next.
  struct RoleMembers {
    void AddClass(uint32_t classID, bool withSubclasses);
    bool Includes(const DuplicatedObject& object, uint32_t flags) const;
    Objects Select(uint32_t flags) const;

    Relation masters;
    Ref<DOFilter> filter = nullptr;
  };

  void MatchWithinCell(RootDO& cell);
  void MatchAll(const Objects& publishers, const Objects& subscribers);
  void MatchPSPair(RootDO& publisher, RootDO& subscriber, bool symmetric = false);
  void MatchCellPair(RootDO& object, RootDO& cell);

  static inline uint32_t s_idNext = 1;

  uint32_t mID = 0;
  RoleMembers mPublishers{kPublisherMasters};
  RoleMembers mSubscribers{kSubscriberMasters};
  RoleMembers mPSObjects{kPSMasters};
  RoleMembers mCells{kCellMasters};
  MatchOperationTriggers mTriggers;
  uint32_t mPSRelation = kPublisherMasters | kPublisherDuplicas | kSubscriberDuplicas;
  uint32_t mCellRelation = kCellDuplicas | kPSMasters;
  bool mSymmetric = false;
  bool mRefreshBeforeMatch = true;
  Registration<DuplicationSpace> mRegistration{this};
};

}  // namespace Dideze
