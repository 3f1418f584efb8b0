#pragma once

#include "game/hud/gauges/Gauge.h"

class RndMat;
class RndMesh;

/// Shows a number on a row of meshes, by giving each the material of its digit. It lives in a scene
/// whose scripts set "score".
class DuviScoreDisplay : public Gauge {
 public:
  OBJ_CLASS_NAME("DuviScoreDisplay")

  DuviScoreDisplay();

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Enter() override;

 private:
  void LoadObjects(BinStream& in);
  void SyncScore();
  void SetDigitMat(int position, RndMat* mat);

  int mScore = 0;
  ObjVector<ObjPtr<RndMesh>> mDisplayMeshes{this};  ///< The last shows the units.
  ObjVector<ObjPtr<RndMat>> mDigitMats{this};
  ObjPtr<RndMat> mBlankMat{this};
  int mPlayer = -1;  ///< For scripts.
  int mLoadRev = 0;
};
