#pragma once

#include "middleware/rmc/ClientProtocol.h"
#include "middleware/rmc/ServerProtocol.h"

namespace Dideze {

/// One side of a back-end protocol with a fixed id.
template <class Side, uint8_t kID>
class ServiceProtocol : public Side {
 public:
  static constexpr uint8_t kProtocolID = kID;

  ServiceProtocol() : Side(Protocol::RegisterWithBroker) { this->SetProtocolID(kID); }
};

}  // namespace Dideze
