#pragma once

#include <memory>
#include <vector>

#include "engine/rnd/anim/PropKeys.h"
#include "engine/rnd/scene/RndAnimatable.h"

/// Animates properties of any objects, each by a track of keys, and fires the triggers on its event
/// tracks as the frame passes them. Lives in a scene. A track goes when its target dies.
class RndPropAnim : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("PropAnim")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  void SetKey(float frame) override;

  /// The track of that property, whatever its type, or else a new one. Null for an unknown type.
  PropKeys* AddKeys(Vtn::Object* target, DataArray* path, PropKeys::AnimKeysType type);
  /// Null when the property has no track.
  PropKeys* GetKeys(const Vtn::Object* target, const DataArray* path) const;
  void RemoveKeys();

 private:
  /// Shared only with a SetFrame in progress, whose triggers and setters may remove any track.
  std::vector<std::shared_ptr<PropKeys>> mTracks;
  float mLastFrame = 0;
};
