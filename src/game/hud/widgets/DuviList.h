#pragma once

#include <optional>
#include <vector>

#include "engine/ui/list/UIList.h"

class RndTransAnim;

/// A list whose rows move, one after another, as its panel enters and exits and on request. Its
/// type names the animations, which are in its resource's scene: "enter_anim", "exit_anim" and
/// "element_anim". It lives in a panel's scene.
class DuviList : public UIList {
 public:
  OBJ_CLASS_NAME("DuviList")

  static void Init();

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void Update() override;

  void Enter() override;
  void Exit() override;
  bool Exiting() override;
  void AdjustTrans(RndTransformable* trans, int slot) override;

  /// Plays "element_anim" on the rows in view; with `skipActive`, on the inactive ones only.
  void AnimateElements(bool skipActive);
  /// Leaves the rows on that animation's last frame.
  void SkipAnimateElements();
  bool IsAnimatingElements() const;

 private:
  /// Null when the type names none.
  RndTransAnim* FindAnim(Symbol name) const;
  float AnimFps() const;
  /// Seconds that one row takes.
  float AnimDuration(Symbol name) const;
  /// Seconds from the first row's start to the last row's end.
  float ElementAnimDuration(Symbol name) const;
  bool IsPlaying(Symbol name, std::optional<float> start) const;
  void AdjustElement(RndTransformable* trans, Symbol name, int slot, float start) const;

  /// From one row's start to the next one's, as a fraction of the animation's length.
  float mDelayFraction = 0;
  // In UI seconds. A start stays set after its animation has ended, which holds the last frame.
  std::optional<float> mEnterStart;
  std::optional<float> mExitStart;
  std::optional<float> mElementStart;
  std::vector<int> mAnimatedSlots;
};
