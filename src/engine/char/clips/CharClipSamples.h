#pragma once

#include <vector>

#include "engine/char/clips/CharClip.h"
#include "engine/char/skeleton/CharBones.h"

/// A clip that is stored as poses, evenly spaced from its first frame to its last.
class CharClipSamples : public CharClip {
 public:
  OBJ_CLASS_NAME("CharClipSamples")

  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void StuffBones(CharBones& bones) const override;
  void ScaleDown(CharBones& bones, float factor) const override;
  void ScaleAdd(CharBones& bones, float weight, float frame, float dframe = 0) const override;
  void RotateTo(CharBones& bones, float weight, float frame) const override;

  int NumSamples() const { return mNumSamples; }
  /// Drops the samples, and takes a new span of frames for those that follow.
  void ClearSamples(float startFrame, float endFrame);
  /// A channel of the clip that the pose lacks is stored as zero.
  void AddSample(CharBones& pose);

 private:
  /// Two neighbouring samples, as offsets into mValues, and how far a frame is between them.
  struct Between {
    size_t before = 0;
    size_t after = 0;
    float fraction = 0;
  };

  Between Locate(float frame) const;
  CharBones::Value ValueAt(const Between& at, size_t channel) const;
  void LoadChannels(BinStream& in);

  CharBones mChannels;
  std::vector<CharBones::Bone> mBones;  ///< The same, as StuffBones passes them on.
  int mNumSamples = 0;
  std::vector<CharBones::Value> mValues;  ///< For each sample, one for each channel.
};
