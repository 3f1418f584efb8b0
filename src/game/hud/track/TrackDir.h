#pragma once

#include <vector>

#include "engine/ui/PanelDir.h"
#include "game/hud/meters/SceneParts.h"

class RndGroup;
class TrackWidget;

/// Where a lane lies across the track.
struct SlotPosition {
  float x = 0;
  float z = 0;

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
};

/// The scene of a scrolling note track. Its y axis is the song's time: what belongs to a moment
/// stays at that moment's y, and the animation group carries the view along, a frame for each unit.
/// It lives in the track panel's scene.
class TrackDir : public PanelDir {
 public:
  OBJ_CLASS_NAME("TrackDir")

  TrackDir();
  ~TrackDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;
  /// Only the draw group, through the scene's own camera.
  void DrawShowing() override;
  void Poll() override;

  /// Reports a missing object only once, however often a song asks for it.
  SceneParts& Parts() { return mParts; }

  // Time and space

  float SecondsToY(float seconds) const { return seconds * mYPerSecond; }
  float YToSeconds(float y) const { return y / mYPerSecond; }
  /// How far ahead of now the far end is.
  float TopSeconds() const { return YToSeconds(mTopY); }
  /// The same for the near end, and so negative.
  float BottomSeconds() const { return YToSeconds(mBottomY); }
  /// The y of the near end now.
  float CutOffY() const;
  Transform MakeSecondsXfm(float seconds) const;
  Transform MakeSlotXfm(int slot) const { return MakeWidgetXfm(slot, 0); }
  Transform MakeWidgetXfm(int slot, float seconds) const;

  void SetYPerSecond(float yPerSecond) { mYPerSecond = yPerSecond; }
  /// The time that a gem takes from the far end to the now bar. Ignored unless it is positive.
  void SetScrollSpeed(float seconds);
  /// The middle of the track for a lane that has not been set.
  SlotPosition GetSlotPosition(int slot) const;
  void SetSlotPosition(int slot, SlotPosition position);

  // Widgets, those of the subdirectories too

  void ClearAllWidgets();
  void ClearAllFillWidgets();
  /// Removes what stands at that time, except from the widget named `keep`.
  void ClearWidgets(float seconds, Symbol keep);
  /// Adds an instance at the far end.
  void AddTestWidget(TrackWidget* widget, int slot);
  /// Stops or starts the scrolling.
  void ToggleRunning();

 protected:
  /// These two surround the drawing of the draw group.
  virtual void PreDraw() {}
  virtual void PostDraw() {}

 private:
  bool mRunning = true;
  ObjPtr<RndGroup> mDrawGroup{this};
  ObjPtr<RndGroup> mAnimGroup{this};
  float mYPerSecond = 10;
  float mTopY = 10;     ///< From the now bar to the far end.
  float mBottomY = -3;  ///< From the now bar to the near end.
  std::vector<SlotPosition> mSlots;
  bool mWarnOnResort = false;  ///< Scenes carry it, but it has no effect.
  SceneParts mParts{*this};
  int mLoadRev = 0;
};

/// Takes the object out of every group.
void UnhookGroupParents(Vtn::Object* object);
/// Also takes it from its transform parent.
void UnhookAllParents(Vtn::Object* object);
