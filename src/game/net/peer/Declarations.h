#pragma once

#include "middleware/objects/RootDO.h"

namespace Dideze {

/// The handles under which every machine of a session holds the game's two objects.
extern WKHandle gMessageBroker;
extern WKHandle gVoiceChannel;

/// The game's replicated class, and those handles.
struct VeltranoGameDDLDeclarations {
  static void Register();
  static void Withdraw();
};

/// For the start of each of the middleware's facades. It fixes the ids of all classes, on which the
/// machines of a session must agree.
void InitDOClasses();

}  // namespace Dideze
