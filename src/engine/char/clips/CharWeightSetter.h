#pragma once

#include <cstdint>

#include "engine/char/skeleton/CharPollable.h"
#include "engine/char/skeleton/CharWeightable.h"

class CharDriver;

/// A weight that follows the flags of a driver's clips, or another weight, for other parts of the
/// character to take as their weight owner. Lives in the character's scene.
class CharWeightSetter : public CharWeightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharWeightSetter")

  CharWeightSetter();
  ~CharWeightSetter() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

 private:
  float TargetWeight() const;

  ObjPtr<CharDriver> mDriver{this};
  int mFlags = 0;
  ObjPtr<CharWeightable> mBase{this};  ///< Followed when there is no driver.
  float mBaseWeight = 1;               ///< Followed when there is neither.
  float mOffset = 0;
  float mScale = 1;
  float mMinWeight = 0;
  float mBeatsPerWeight = 0;  ///< How long a change from 0 to 1 takes.
};
