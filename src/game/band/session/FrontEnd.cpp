#include "game/band/session/FrontEnd.h"

namespace {
constinit FrontEnd sStandIn;
}

FrontEnd* TheFrontEnd = &sStandIn;

FrontEnd::~FrontEnd() {
  if (TheFrontEnd == this) TheFrontEnd = &sStandIn;
}
