#pragma once

#include "engine/obj/Object.h"

/// A scene object that an event trigger can play. The audio engine's sequences implement it.
class TriggerSound : public virtual Vtn::Object {
 public:
  /// Starts a new instance, with no change of volume, pan or pitch. Instances overlap.
  virtual void PlayTriggered() = 0;
};
