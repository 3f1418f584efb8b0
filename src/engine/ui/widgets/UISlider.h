#pragma once

#include "engine/ui/UIComponent.h"
#include "engine/ui/widgets/ScrollSelect.h"

struct ButtonDownMsg;

/// A widget that holds one of a number of steps. It draws its resource's scene, whose animation
/// runs from frame 0 at the first step to frame 1 at the last.
class UISlider : public UIComponent, public ScrollSelect {
 public:
  OBJ_CLASS_NAME("UISlider")

  static void Init();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Enter() override;
  void Update() override;
  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;

  int Current() const { return mCurrent; }
  /// Ignores a step that the slider does not have.
  virtual void SetCurrent(int step);
  /// Ignores a count below 1, and leaves the current step alone.
  void SetNumSteps(int count);
  float Frame() const;
  void SetFrame(float frame);

 protected:
  int SelectedAux() const override { return Current(); }
  void SetSelectedAux(int value) override { SetCurrent(value); }

 private:
  DataNode OnMsg(const ButtonDownMsg& msg);
  bool TakeScrollPress(const ButtonDownMsg& msg);
  /// Poses the scene that all sliders share as this one, and returns it. Null when there is none.
  RndDir* SyncSlider();

  int mCurrent = 0;
  int mNumSteps = 10;
  bool mVertical = false;
  int mLoadRev = 0;
};
