#include "middleware/objects/operations/SessionOperation.h"

#include "middleware/objects/StationBase.h"

namespace Dideze {

SessionOperation::SessionOperation(StationBase* station)
    : Operation(StationBase::GetLocalStation().GetValue()), mStation(station) {}

StationBase* SessionOperation::GetStation() const {
  return static_cast<StationBase*>(mStation.Get());
}

void SessionOperation::Begin() {
  if (const auto callback = s_pfOperationBegin.load()) callback(this);
  Trace(Operation::Begin);
}

void SessionOperation::End() {
  if (const auto callback = s_pfOperationEnd.load()) callback(this);
  Trace(Operation::End);
}

void SessionOperation::TraceImpl(_Event, uint32_t flags) const {
  if (mStation) mStation->Trace(flags);
}

}  // namespace Dideze
