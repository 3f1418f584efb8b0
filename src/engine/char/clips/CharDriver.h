#pragma once

#include <vector>

#include "engine/char/clips/CharClipDriver.h"
#include "engine/char/clips/CharClipSet.h"
#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"
#include "engine/obj/ObjDirPtr.h"

class CharBonesMeshes;

/// Plays clips one after another, blending from each to the next, and mixes them into a servo by
/// its weight. Lives in a character's scene, and has a clip set of its own.
class CharDriver : public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharDriver")

  /// As a start frame: wherever the clip would start by itself.
  static constexpr float kNoFrame = 1e30f;

  CharDriver();
  ~CharDriver() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  /// Starts afresh, with nothing playing.
  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  /// May be empty.
  const ObjDirPtr<CharClipSet>& Clips() const { return mClips; }
  /// Another set stops what is playing.
  void SetClips(const ObjDirPtr<CharClipSet>& clips);
  /// The servo that it writes, or null.
  CharBonesMeshes* Bones() const { return mBones; }

  /// Takes CharPlayFlags; the clip begins `offset` frames after `startFrame`. The result is null
  /// for a null clip, and is valid until the next Play, Poll or Clear.
  CharClipDriver* Play(CharClip* clip, int playFlags, float startFrame = kNoFrame,
                       float offset = 0);
  /// The same by the clip's name; one that the set lacks is reported.
  CharClipDriver* Play(const DataNode& clipName, int playFlags, float startFrame = kNoFrame,
                       float offset = 0);
  /// The same for the next clip of a group.
  CharClipDriver* PlayGroup(Symbol group, int playFlags);
  void Clear() { mChain.clear(); }

  /// The newest clip that has any weight, or null.
  CharClip* FirstPlayingClip() const;
  /// The oldest clip that still plays, or null.
  CharClip* LastClip() const;
  /// Whether it wants another clip: it has none, or only one that goes round and round.
  bool Starved() const;
  /// How much of the pose comes from clips that have all these flags.
  float EvaluateFlags(uint32_t flags) const;

 private:
  void AdvanceChain();
  void DropHiddenClips();
  void SetIdleGroup(Symbol group);

  ObjPtr<CharBonesMeshes> mBones{this};
  ObjDirPtr<CharClipSet> mClips;
  Symbol mIdleGroup;                   ///< Where it helps itself when starved; may be empty.
  std::vector<CharClipDriver> mChain;  ///< The oldest first; those that wait come last.
};
