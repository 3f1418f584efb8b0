#pragma once

#include "middleware/objects/calls/DOCallContext.h"

namespace Dideze {

/// A request for a duplica. It succeeds when the duplica enters the store.
class FetchContext : public ActiveDOCallContext {
 public:
  explicit FetchContext(DOHandle targetStation = {}, bool synchronous = false)
      : ActiveDOCallContext(targetStation, synchronous) {}
  ~FetchContext() override;

  Type GetType() const override { return kFetch; }
  /// Unless the fetch has succeeded, an orphan is removed from the store when the context goes.
  void DeleteOrphanOnFailure() { mDeleteOrphanOnFailure = true; }

  bool FetchDuplica(DOHandle object);
  void SignalResponse(qResult outcome);

 private:
  bool FetchDuplicaImpl(DOHandle object);
  bool UseLocalObject(DuplicatedObject& object);

  bool mDeleteOrphanOnFailure = false;
};

}  // namespace Dideze
