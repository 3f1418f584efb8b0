#pragma once

#include <list>
#include <memory>

#include "engine/math/Transform.h"

class RndMesh;
class RndMultiMesh;

/// Where a TrackWidget, which owns it, keeps its instances, and how it draws them.
class TrackWidgetImp {
 public:
  virtual ~TrackWidgetImp() = default;

  virtual std::list<Transform>& Instances() = 0;
  /// Draws the mesh at every instance.
  virtual void DrawInstances(RndMesh& mesh) = 0;
};

/// Moves the mesh to each instance in turn, so constraints, bones and further passes all work.
class ImmediateWidgetImp : public TrackWidgetImp {
 public:
  explicit ImmediateWidgetImp(bool allowRotation) : mAllowRotation(allowRotation) {}

  std::list<Transform>& Instances() override { return mInstances; }
  void DrawInstances(RndMesh& mesh) override;

 private:
  void Place(RndMesh& mesh, const Transform& instance) const;

  std::list<Transform> mInstances;
  bool mAllowRotation;
};

/// Draws through a multimesh, which selects the material only once.
class MultiMeshWidgetImp : public TrackWidgetImp {
 public:
  MultiMeshWidgetImp();
  ~MultiMeshWidgetImp() override;

  std::list<Transform>& Instances() override;
  void DrawInstances(RndMesh& mesh) override;

 private:
  std::unique_ptr<RndMultiMesh> mMultiMesh;
};
