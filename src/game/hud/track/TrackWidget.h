#pragma once

#include <list>
#include <memory>

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"

class RndEnviron;
class RndMesh;
class TrackDir;
class TrackWidgetImp;

/// Draws its meshes at many places along a note track: gems of one kind, bar lines, a fill. It
/// lives in a track's scene, and drops each instance that has scrolled off the near end.
class TrackWidget : public RndDrawable, public RndPollable {
 public:
  OBJ_CLASS_NAME("TrackWidget")

  /// In order of y.
  using InstanceList = std::list<Transform>;

  TrackWidget();
  ~TrackWidget() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;

  void Mats(std::vector<RndMat*>& mats) override;
  void DrawShowing() override;
  /// Finds its track, and starts without instances.
  void Enter() override;
  void Poll() override;

  /// A `duration` other than 0 stretches the instance over so many seconds of the track.
  void AddInstance(const Transform& xfm, float duration);
  void RemoveAt(float seconds);
  void RemoveAt(float seconds, int slot);
  void Clear() { Instances().clear(); }
  InstanceList& Instances();
  /// Whether the instance's far end is below `cutoff`.
  bool Prunable(const Transform& instance, float cutoff) const;

  /// How many of the meshes are drawn; negative for all.
  void SetMaxMeshes(int count) { mMaxMeshes = count; }

 private:
  /// Drops the instances.
  void SyncImp();
  void CheckScales() const;

  ObjPtrList<RndMesh> mMeshes{this};
  ObjPtr<RndEnviron> mEnviron{this};
  float mBaseLength = 1;  ///< Of the meshes along y, before any stretch.
  bool mMultiMesh = false;
  bool mAllowRotation = false;  ///< Instances place the meshes and do not turn them.
  int mMaxMeshes = -1;
  TrackDir* mTrackDir = nullptr;
  std::unique_ptr<TrackWidgetImp> mImp;
};
