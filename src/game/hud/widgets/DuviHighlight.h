#pragma once

#include <vector>

#include "engine/ui/UIComponent.h"

class DuviLabel;
class RndMat;
struct UIComponentFocusChangeMsg;

/// The frame that marks a panel's focus. It draws its resource's scene, gliding to each component
/// that takes the focus, and can follow the width and the colour of that component's text. It lives
/// in a panel's scene.
class DuviHighlight : public UIComponent {
 public:
  OBJ_CLASS_NAME("DuviHighlight")

  static void Init();

  DataNode Handle(DataArray* msg, bool warn) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Update() override;

  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;

  /// With no target, it stays where it is.
  void SetTarget(UIComponent* target, bool immediate);

 private:
  /// Between two local positions.
  struct Glide {
    Vector3 from;
    Vector3 to;
  };

  DataNode OnMsg(const UIComponentFocusChangeMsg& msg);
  void OnRegisterFocus();
  void OnUnregisterFocus();
  void UpdateTargetEdge(RndTransformable* target);
  /// Moves the resource's scene to where this highlight is.
  void SyncDir();
  bool IsInFocusPanel() const;
  /// From 0 to 1.
  float GlideProgress() const;

  float mMoveStartSeconds = 0;
  float mMoveSeconds = 0;
  Glide mMove;
  Glide mEdgeMove;
  int mFocusRegistrations = 0;

  // In the resource's scene.
  DuviLabel* mHelpText = nullptr;
  RndTransformable* mTextEdge = nullptr;
  std::vector<RndMat*> mMirrorMats;
};
