#pragma once

#include <cstdint>

#include "engine/obj/ObjPtr.h"

class CharClip;

/// Clips that can stand in for one another, handed out in turn. Lives in a clip set.
class CharClipGroup : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("CharClipGroup")

  /// The group's clips come in a file for each attitude.
  static constexpr int kPerAttitude = 0x1;

  CharClipGroup();
  ~CharClipGroup() override;

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  /// A merge adds the source's clips to its own.
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  /// Of the clips that have all these flags, the one that has rested longest; null when none has.
  CharClip* GetClip(uint32_t flags);
  /// Shuffles the order in which the clips come up.
  void Randomize();

  const ObjPtrList<CharClip>& Clips() const { return mClips; }
  int Flags() const { return mFlags; }

 private:
  ObjPtrList<CharClip> mClips{this};
  int mFlags = 0;
};
