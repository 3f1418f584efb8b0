#pragma once

#include "middleware/objects/classes/ReplicatedClass.h"

namespace Dideze {

/// The root of the replicated classes: the actions by which stations get and give up duplicas.
class RootDO : public ReplicatedClass<RootDO, DuplicatedObject> {
 public:
  static void Declare(DOClass& root);

  /// Gives the station a duplica; with `force`, even if it has one. A duplica passes the request on
  /// to its master, as the relay.
  bool AddDuplicaLocation(DOHandle origin, DOHandle station, bool force, DOHandle relay);
  /// Takes the station out of the master's duplication set.
  void DeleteDuplica(DOHandle station);
  /// Gives up this duplica. May destroy it.
  void DeleteLocalDuplica();

  bool AddDuplicaLocation_OnMaster(DOHandle origin, DOHandle station, bool force, DOHandle relay);
  bool RemoveFromCachedDuplicationSet_OnDuplicas(DOHandle station);

 private:
  void OnDeleteDuplica(DOHandle station);
};

}  // namespace Dideze
