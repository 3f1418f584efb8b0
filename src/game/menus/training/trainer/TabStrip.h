#pragma once

#include <span>
#include <vector>

#include "engine/obj/ObjPtr.h"

class RndAnimatable;
class RndGroup;
class UIPanel;
struct GameGem;

/// A pattern in drum notation. The scene has one group for a kick and one for a pad's note, which
/// its animations move to each mark in turn. The drum trainer's panel owns it.
class TabStrip {
 public:
  struct TabData {
    static constexpr int kKickLane = -1;

    bool IsKick() const { return lane == kKickLane; }

    float position = 0;  ///< From 0 to 1.
    int lane = kKickLane;
  };

  /// Any of the objects may be missing.
  explicit TabStrip(const UIPanel& panel);
  ~TabStrip();

  /// Marks the gems of those ticks. A window without length leaves the strip empty.
  void Populate(std::span<const GameGem> gems, int startTick, int endTick);
  std::span<const TabData> Marks() const { return mMarks; }

  /// Before the scene is drawn.
  void SetLefty(bool lefty);
  void Draw() const;

 private:
  void DrawKicks() const;
  void DrawNotes() const;

  ObjPtr<RndGroup> mKick;
  ObjPtr<RndGroup> mNote;
  ObjPtr<RndAnimatable> mKickTime;
  ObjPtr<RndAnimatable> mNoteTime;
  ObjPtr<RndAnimatable> mNoteLane;
  ObjPtr<RndAnimatable> mColor;
  ObjPtr<RndAnimatable> mInfo;
  ObjPtr<RndAnimatable> mCrash;
  std::vector<TabData> mMarks;
  bool mLefty = false;
};
