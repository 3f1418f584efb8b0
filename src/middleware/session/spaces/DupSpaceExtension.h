#pragma once

#include <map>

#include "middleware/core/Job.h"
#include "middleware/core/PseudoSingleton.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/session/spaces/DuplicationSpace.h"

namespace Dideze {

/// Runs the duplication spaces, at intervals and after operations on objects, and drops the
/// duplicas that nothing keeps. Part of its extension; used under the system lock.
class DuplicationSpaceTable : public OperationCallback {
 public:
  static constexpr int32_t kPriority = 500;

  DuplicationSpaceTable() : OperationCallback(kPriority) {}
  /// Null without a facade.
  static DuplicationSpaceTable* GetInstance() {
    return PseudoSingleton::FindInstance<DuplicationSpaceTable>(
        InstanceSlot::kDuplicationSpaceTable);
  }

  /// When the relevance of the duplicas is checked.
  MatchOperationTriggers& GetGlobalTriggers() { return mGlobalTriggers; }

  void RegisterDuplicationSpaces();
  void UnregisterDuplicationSpaces();
  void StartPeriodicMatch();
  void StopPeriodicMatch();
  void CallMethod(Operation* operation) override;

 private:
  void CheckPeriodicMatch();
  void OperationEndMatchTrigger(DOOperation* operation);
  void QueueRelevanceCheck();
  void CheckRelevance();
  bool IsRelevant(RootDO& duplica) const;

  std::multimap<uint32_t, DuplicationSpace*> mSpaces;
  MatchOperationTriggers mGlobalTriggers;
  Ref<PeriodicJob> mPeriodicJob;
  bool mRelevanceCheckQueued = false;
  PseudoSingleton mSingleton{InstanceSlot::kDuplicationSpaceTable, this};
};

/// Owned by the facade's core group.
class DupSpaceExtension : public SystemComponent {
 public:
  DupSpaceExtension() : SystemComponent("DupSpace extension") {}
  static void Register();
  const char* GetType() const override { return "DupSpaceExtension"; }

 private:
  bool BeginInitialization() override;
  bool BeginTermination() override;

  DuplicationSpaceTable mTable;
};

struct DupSpaceExtDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
