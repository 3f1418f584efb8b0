#include "middleware/objects/StationBase.h"

namespace Dideze {

bool StationBase::SendTo(DOHandle station, Message& message, uint32_t flags) {
  const RefTemplate<StationBase> target(station);
  return target && target->HasMainReference() && target->Send(message, flags);
}

}  // namespace Dideze
