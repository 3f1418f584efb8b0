#pragma once

#include "middleware/base/TimedSignal.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/objects/store/DOFilter.h"

namespace Dideze {

/// The stored objects that pass a filter, as a component: terminating it has the station give them
/// up. The ReplicationLayer owns the one for the host's objects.
class DOSubset : public SystemComponent {
 public:
  DOSubset(String name, Ref<DOFilter> filter)
      : SystemComponent(std::move(name)), m_pFilter(std::move(filter)) {}
  const char* GetType() const override { return "DOSubset"; }

  /// Has the masters emigrate or be deleted and, once none is left, removes the duplicas. False
  /// until then.
  static bool GiveUp(const Ref<DOFilter>& filter);
  /// Also counts the objects that are deleted but still held.
  static bool IsEmpty(const Ref<DOFilter>& filter);

 private:
  bool BeginTermination() override;
  bool EndTermination() override;
  void DropRemainingObjects();

  Ref<DOFilter> m_pFilter;
  TimedSignal m_oTerminationSignal;
  /// How long objects may linger, in milliseconds.
  int32_t m_iTerminationTimeout = 0;
};

}  // namespace Dideze
