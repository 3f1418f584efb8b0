#pragma once

#include "engine/math/Rect.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

/// A glare on the lens: a flat picture over a point of the scene, which fades out while something
/// hides that point. It lives in a scene, or belongs to a spotlight.
class RndFlare : public RndTransformable, public RndDrawable {
 public:
  OBJ_CLASS_NAME("Flare")

  RndFlare();
  ~RndFlare() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Highlight() override { RndDrawable::Highlight(); }
  void DrawShowing() override;
  void Mats(std::vector<RndMat*>& mats) override;

  RndMat* Mat() const { return mMat; }
  void SetMat(RndMat* mat);
  /// Widths in fractions of the screen: seen from the side, and seen from the front.
  const Vector2& Sizes() const { return mSizes; }
  void SetSizes(const Vector2& sizes) { mSizes = sizes; }
  /// The depths at which it is at its brightest, and has faded away.
  const Vector2& Range() const { return mRange; }
  void SetRange(const Vector2& range) { mRange = range; }
  /// The draws that a fade takes.
  int Steps() const { return mSteps; }
  void SetSteps(int steps);
  /// Without the test, the flare counts as visible whenever it is on the screen.
  bool PointTest() const { return mPointTest; }
  void SetPointTest(bool test);
  /// Goes straight to the end of the fade in, or of the fade out.
  void SkipFade(bool visible) { mStep = visible ? mSteps : 0; }
  /// The answer to a point test.
  void SetTestResult(bool visible) {
    mVisible = visible;
    mResultReady = true;
  }

  /// The pixels that it covers when its centre is at these fractions of the screen.
  Vtn::Rect CalcRect(const Vector2& screenPosition);
  bool RectOffscreen(const Vtn::Rect& rect) const;

 private:
  void ForgetResults() { mResultReady = mLastResultReady = false; }
  /// Returns how far it has faded in, from 0 to 1.
  float StepFade();
  void SetUpMat(float brightness, float screenX);

  ObjPtr<RndMat> mMat{this};
  Vector2 mSizes{0.1f, 0.1f};
  Vector2 mRange;
  int mSteps = 1;
  int mStep = 0;
  bool mPointTest = true;
  bool mVisible = false;
  bool mResultReady = false;      ///< An answer has come since the last draw.
  bool mLastResultReady = false;  ///< The same at the draw before.
};
