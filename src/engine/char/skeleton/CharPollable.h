#pragma once

#include <list>
#include <vector>

#include "engine/rnd/scene/RndPollable.h"

/// A part of a character that works on its skeleton in every frame. The character polls each after
/// those that change what it reads.
class CharPollable : public RndPollable {
 public:
  /// Appends the objects that it reads to `changedBy` and those that it writes to `change`. Either
  /// may be null. To read a transform is to read its ancestors too.
  virtual void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) = 0;
};

/// The same objects, each CharPollable after those that change what it reads. Where that leaves a
/// choice, or two wait for each other, the given order holds.
std::vector<RndPollable*> SortByPollDeps(const std::vector<RndPollable*>& polls);
