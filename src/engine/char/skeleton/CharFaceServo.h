#pragma once

#include "engine/char/skeleton/CharBonesMeshes.h"
#include "engine/char/skeleton/CharPollable.h"

/// The channels that a character's face driver writes, from which it poses the face in each frame.
/// Lives in the character's scene.
class CharFaceServo : public CharPollable, public CharBonesMeshes {
 public:
  OBJ_CLASS_NAME("CharFaceServo")

  void Load(BinStream& in) override;

  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  void ClipsBlended(float weight) override { mClipWeight += weight; }
  /// The weight of the clips that have been mixed in since its last poll.
  float ClipWeight() const { return mClipWeight; }

 private:
  float mClipWeight = 0;
};
