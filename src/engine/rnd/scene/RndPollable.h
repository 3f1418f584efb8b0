#pragma once

#include <vector>

#include "engine/obj/Object.h"

/// The mix-in of objects that work in every frame. Their scene polls them, and tells them when it
/// becomes active and inactive.
class RndPollable : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Poll")

  DataNode Handle(DataArray* msg, bool warn) override;

  virtual void Poll() {}
  /// These two run the script type's "enter" and "exit".
  virtual void Enter();
  virtual void Exit();
  /// Appends the objects that this one polls, which their scene then leaves to it.
  virtual void ListPollChildren(std::vector<RndPollable*>&) const {}
};
