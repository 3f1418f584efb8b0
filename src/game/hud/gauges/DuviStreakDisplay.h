#pragma once

#include <array>

#include "game/hud/gauges/Gauge.h"

class RndMat;
class RndMatAnim;
class RndMesh;
class RndText;

/// Shows a streak as a row of lamps beside the multiplier, with two more that light when a streak
/// is lost. It lives in a scene whose scripts set its properties and broadcast "blow_streak".
class DuviStreakDisplay : public Gauge {
 public:
  OBJ_CLASS_NAME("DuviStreakDisplay")

  /// An index of the lamps' materials, and a frame of the animation that holds the palette.
  enum StreakColor : int { kUnlit = 0, kHighestStreakColor = 3, kStarColor = 4 };

  static StreakColor GetOnColor(int level, bool starMode);

  DuviStreakDisplay();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// A change of the star mode alone is ignored.
  void SetInfo(int multiplier, int partialStreak, bool starMode);
  void Reset();

 private:
  static constexpr int kNumIndicators = 2;

  void LoadObjects(BinStream& in);
  void CopyFields(const DuviStreakDisplay& from);
  void SyncState();
  void SyncLeds();
  void SyncDigits();
  void SyncFrames();
  void SetColor(RndMat* mat, StreakColor color);
  void OnBlownStreak(int index);
  void SetIndicator(int index, bool blown);
  void ClearIndicators();

  int mMultiplier = 1;
  int mPartialStreak = 0;  ///< How many lamps are lit.
  bool mStarMode = false;

  ObjVector<ObjPtr<RndMat>> mLedMats{this};
  ObjVector<ObjPtr<RndMesh>> mLedMeshes{this};
  ObjPtr<RndMat> mFrameMat{this};
  ObjPtr<RndMat> mMultFrameMat{this};
  ObjPtr<RndMesh> mMultGlowMesh{this};
  ObjPtr<RndMatAnim> mColorAnim{this};
  ObjVector<ObjPtr<RndMat>> mDigitMats{this};
  ObjPtr<RndMesh> mMultDigitMesh{this};
  ObjPtr<RndMesh> mXDigitMesh{this};
  ObjPtr<RndMat> mBlankDigitMat{this};
  ObjPtr<RndMat> mXDigitMat{this};
  ObjPtr<RndText> mXText{this};
  ObjPtr<RndText> mMultiplierText{this};

  ObjPtr<RndMesh> mBlownMesh1{this};
  ObjPtr<RndMesh> mBlownMesh2{this};
  ObjPtr<RndMat> mBlownMat{this};
  float mBlownDisplayTime = 1;                                   ///< Seconds.
  std::array<std::optional<float>, kNumIndicators> mBlownUntil;  ///< Song seconds.

  // For scripts.
  ObjPtr<RndAnimatable> mShakeAnim{this};
  int mPlayer = -1;

  int mLoadRev = 0;
};
