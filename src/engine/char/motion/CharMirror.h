#pragma once

#include <vector>

#include "engine/char/skeleton/CharBones.h"
#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"

class CharServoBone;

/// Blends the mirror image of one servo's channels into another's. Lives in a character's scene.
///
/// Its type says how: (mappings (channel source_channel [op]) ...). The op of a position is x;
/// those of a quaternion are zw, xy and mirror_x. Any other copies the value.
class CharMirror : public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharMirror")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  void SetServo(CharServoBone* servo);
  void SetMirrorServo(CharServoBone* servo);

 private:
  struct MirrorOp {
    Symbol source;  ///< By name, since a servo's channels move whenever it gains one.
    Symbol op;
  };

  /// Reads the mappings.
  void SyncBones();

  ObjPtr<CharServoBone> mServo{this};
  ObjPtr<CharServoBone> mMirrorServo{this};
  CharBonesAlloc mBones;
  std::vector<MirrorOp> mOps;  ///< One for each channel of mBones.
};
