#pragma once

#include <tuple>

#include "middleware/base/Containers.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

/// One way of opening a secure connection to a principal.
struct ConnectionData {
  StationURL url;
  uint32_t connectionID = 0;

  static constexpr std::tuple kFields{&ConnectionData::url, &ConnectionData::connectionID};
};

/// Where a principal that has logged in finds the secure connection service.
struct BackEndConnectionData {
  StationURL regularProtocolsURL;  ///< Empty leaves the choice to the client.
  qList<uint8_t> specialProtocols;
  StationURL specialProtocolsURL;  ///< Empty when there is no second connection.

  static constexpr std::tuple kFields{&BackEndConnectionData::regularProtocolsURL,
                                      &BackEndConnectionData::specialProtocols,
                                      &BackEndConnectionData::specialProtocolsURL};
};

}  // namespace Dideze
