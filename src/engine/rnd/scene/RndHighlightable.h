#pragma once

#include "engine/obj/Object.h"

/// An object that can show a developer where it is. A class that is both drawable and transformable
/// must say which of the two highlights it has.
class RndHighlightable : public virtual Vtn::Object {
 public:
  virtual void Highlight() = 0;
};
