#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/obj/ObjPtr.h"

class CharBones;

/// How a driver plays a clip: one of each kind, or-ed. A kind that is left at 0 is the clip's own.
enum CharPlayFlags : int {
  // When it starts. All but kPlayLast drop the clips that are still waiting.
  kPlayNow = 0x1,
  kPlayNextBeat = 0x2,
  kPlayLast = 0x4,     ///< Once the clips before it have each played through.
  kPlayRestart = 0x8,  ///< Now, and from its first frame wherever the beat is.
  kPlayStartMask = 0xF,

  kPlayNoLoop = 0x10,  ///< Holds its last frame.
  kPlayLoop = 0x20,
  kPlayLoopMask = 0xF0,

  kPlayBeatTime = 0x100,  ///< A frame passes in each beat of the song.
  kPlayRealTime = 0x200,  ///< Frames pass at the clip's own rate.
  kPlayTimeMask = 0xF00,
};

/// A movement of some of a skeleton's channels. Its frames are beats. Lives in a clip set.
class CharClip : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("CharClip")

  struct FrameEvent {
    Symbol name;
    float frame = 0;
  };

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  float StartFrame() const { return mStartFrame; }
  float EndFrame() const { return mEndFrame; }
  float Length() const { return mEndFrame - mStartFrame; }
  float FramesPerSecond() const { return mFramesPerSecond; }
  /// The states that it suits, by which groups choose.
  uint32_t Flags() const { return mFlags; }
  /// Its own CharPlayFlags.
  int PlayFlags() const { return mPlayFlags; }
  /// The frames over which it takes over from the clip before it.
  float BlendWidth() const { return mBlendWidth; }
  /// In beat time it keeps step with every so many beats of the song; with 0 it does not.
  int BeatAlign() const { return mBeatAlign; }
  std::optional<float> EventFrame(Symbol name) const;
  /// The clip against whose first pose this one is stored, or null.
  CharClip* Relative() const { return mRelative; }

  /// Makes it the last that any group hands out.
  void MakeMRU();
  /// Higher for a clip that was used later; 0 for one that never was.
  uint64_t LastUse() const { return mLastUse; }
  void ForgetUse() { mLastUse = 0; }

  /// Adds the channels that it animates.
  virtual void StuffBones(CharBones& bones) const = 0;
  /// Multiplies those channels.
  virtual void ScaleDown(CharBones& bones, float factor) const = 0;
  /// Adds its pose at a frame, multiplied. Clips stay on the spot, so `dframe`, the frames that
  /// have passed since the last pose, makes no difference.
  virtual void ScaleAdd(CharBones& bones, float weight, float frame, float dframe = 0) const = 0;
  /// Turns and moves the channels further, by so much of its pose at a frame.
  virtual void RotateTo(CharBones& bones, float weight, float frame) const = 0;
  /// Takes the channels so much of the way to its pose at a frame.
  void BlendInto(CharBones& bones, float weight, float frame) const;

 protected:
  void SetFrames(float start, float end);

 private:
  float mStartFrame = 0;
  float mEndFrame = 0;
  float mFramesPerSecond = 2;
  uint32_t mFlags = 0;
  int mPlayFlags = kPlayLoop;
  float mBlendWidth = 0.5f;
  int mBeatAlign = 0;
  std::vector<FrameEvent> mEvents;
  ObjPtr<CharClip> mRelative{this};
  uint64_t mLastUse = 0;
};
