#pragma once

#include <vector>

#include "engine/ui/UIComponent.h"
#include "engine/ui/list/ListProvider.h"

class DuviLabel;
class RndMat;
class RndMesh;

/// Shows how many players something is for and at which difficulty, by dressing its resource's
/// scene before each draw. It lives in a panel's scene, or in a list's row and fades with that.
class PlayerDiffIcon : public UIComponent, public ListAlphable {
 public:
  OBJ_CLASS_NAME("PlayerDiffIcon")

  static void Init();

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Update() override;

  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;

  /// A difficulty that has no label shows none.
  void SetNumPlayersDiff(int numPlayers, int diff);
  void SetAlpha(float alpha) override { mAlpha = alpha; }

 private:
  /// The objects of the resource's scene that the type names under `key`; null for a missing one.
  template <class T>
  std::vector<T*> FindLinked(Symbol key) const;
  RndMat* FindLinkedMat(Symbol key) const;

  int mNumPlayers = 1;
  int mDiff = 0;
  float mAlpha = 1;

  // In the resource's scene.
  std::vector<RndMesh*> mPlayerMeshes;
  RndMat* mPlayerMat = nullptr;
  RndMat* mNoPlayerMat = nullptr;
  std::vector<DuviLabel*> mDiffLabels;
};
