#pragma once

#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/char/skeleton/CharPollable.h"

class Waypoint;

/// The channels that a character's drivers write. In each frame it poses the skeleton from them and
/// keeps the character near its waypoint. Lives in the character's scene.
class CharServoBone : public CharPollable, public CharBonesMeshes {
 public:
  OBJ_CLASS_NAME("CharServoBone")

  CharServoBone();
  ~CharServoBone() override;

  void Load(BinStream& in) override;

  /// Lets go of the waypoint: the scene that it enters places the character anew.
  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// Null leaves the character free.
  void SetRegulate(Waypoint* waypoint);

 private:
  void Regulate();

  ObjPtr<Waypoint> mRegulate{this};
};
