#pragma once

#include "middleware/objects/calls/DOCallContext.h"

namespace Dideze {

/// Moves an object's master from this station to another. It cannot be cancelled.
class MigrationContext : public ActiveDOCallContext {
 public:
  explicit MigrationContext(bool synchronous = false) : ActiveDOCallContext({}, synchronous) {
    SetFlag(NotCancellable);
  }
  ~MigrationContext() override { PrepareForDestruction(); }

  Type GetType() const override { return kMigration; }
  MasterVersion GetNewMasterVersion() const { return mNewVersion; }
  void Trace(uint32_t flags) const override;

  bool MigrateObject(DOHandle object, DOHandle newMaster);

 private:
  bool MigrateObjectImpl(DOHandle object, DOHandle newMaster);
  qResult CheckMigration(DOHandle newMaster) const;
  qResult SendCallMessage(Message& message) override;
  void ProcessOutcome(DOHandle station, qResult outcome) override;
  void ProcessCallCompletion() override;

  MasterVersion mNewVersion;
};

}  // namespace Dideze
