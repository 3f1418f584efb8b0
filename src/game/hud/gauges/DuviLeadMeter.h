#pragma once

#include "game/hud/gauges/Gauge.h"

class RndMat;
class RndMesh;

/// A needle that shows which of two sides leads, and by how much. It lives in a scene whose scripts
/// set "score_diff", which is positive while side 1 leads.
class DuviLeadMeter : public Gauge {
 public:
  OBJ_CLASS_NAME("DuviLeadMeter")

  /// Also the frames of the logo's glow.
  enum Leader : int { kTied, kSide1, kSide2 };

  static Leader GetColor(int difference);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Enter() override;
  void Poll() override;

 private:
  void LoadObjects(BinStream& in);
  void SyncScores();

  int mScoreDiff = 0;
  ObjPtr<RndAnimatable> mNeedleAnim{this};  ///< Frame 0 is side 1's end, and 100 is side 2's.
  ObjPtr<RndAnimatable> mLogoGlowAnim{this};
  ObjPtr<RndMesh> mGlowMesh1{this};
  ObjPtr<RndMesh> mGlowMesh2{this};
  ObjPtr<RndAnimatable> mPeggedAnim1{this};  ///< Runs while the lead is off the scale.
  ObjPtr<RndAnimatable> mPeggedAnim2{this};
  ObjPtr<RndMesh> mLensMesh{this};
  ObjPtr<RndMat> mLensMatNeutral{this};
  ObjPtr<RndMat> mLensMat1{this};  ///< Shows while side 1 is behind, unlike its glow.
  ObjPtr<RndMat> mLensMat2{this};
  int mLoadRev = 0;
};
