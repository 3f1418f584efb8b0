#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/math/Geometry.h"
#include "engine/system/data/DataArray.h"

class ListElement;
class ListState;
class ObjectDir;
class RndMesh;
class RndTransformable;
class UIList;

/// Lays out and draws the rows, highlight and arrows of the list that owns it. It has only as many
/// rows as there are slots, and a spare: a step fills the spare and moves it to the other end.
class ListDisplay {
 public:
  /// When the arrows or the highlight show. Scene records and scripts use these numbers.
  enum ListShowing : int { kShowAlways = 0, kShowWhenFocused = 1, kShowNever = 2 };

  struct Settings {
    bool vertical = true;
    float spacing = 20;      ///< From one row's origin to the next.
    float arrowOffset = 30;  ///< Beyond the row that an arrow is next to.
    ListShowing arrowShowing = kShowAlways;
    bool arrowOnlyScroll = false;  ///< An arrow shows only if there is more that way.
    bool arrowsOnHighlight = false;
    ListShowing highlightShowing = kShowAlways;
    int fadeOffset = 0;  ///< How many rows fade at each end.
  };

  ListDisplay(UIList& list, const ListState& state);
  ~ListDisplay();

  const Settings& GetSettings() const { return mSettings; }
  Settings& EditSettings() { return mSettings; }

  /// Makes the rows and decorations anew. Without a type or a scene there are none.
  void UpdateObjects(DataArray* typeDef, ObjectDir* dir);
  bool IsDirty() const { return mDirty; }
  void MakeDirty() { mDirty = true; }
  /// Fills the rows if they are dirty, and places them.
  void Poll();
  void StartScroll();
  void CompleteScroll();

  /// `state` is the list's draw state.
  void Draw(Symbol state);
  void PreDraw();

  /// How many slots have to be drawn.
  int NumDisplay() const;
  /// Null when the slot has no row.
  ListElement* Element(int slot) const;
  UIList* ChildList(int slot) const;

  RndMesh* HighlightMesh() const { return mHighlight.get(); }

  void CalcBoundingBox(Box& box) const;
  bool Collide(const Segment& segment, float& distance, Plane& plane) const;
  int CollidePlane(const Plane& plane) const;

 private:
  void CopyTypeMesh(RndMesh& mesh, ObjectDir* dir, const DataArray* entry);
  /// Whether the spare is among the rows.
  bool InStep() const { return !mSpareRow && !mRows.empty(); }
  /// The slot of the first row, which is above the window during a step back.
  int FirstSlot() const { return InStep() && mStepDirection < 0 ? -1 : 0; }
  void FillAll();
  void FillElement(int slot);
  void PollElements();
  float Fade(float position) const;
  void SetTransPos(RndTransformable& trans, float position) const;
  void SetListPos(RndTransformable& trans, int slot, float base) const;

  /// Calls `visit(row, showing, data)` for each row in view.
  template <class Visit>
  void ForEachRowInView(Visit visit) const;
  void PlaceDecorations();
  void DrawRows(Symbol state, bool highlighted);
  void DrawHighlight(Symbol state);
  void DrawArrow(RndMesh& arrow);
  /// Posed as the list poses the selected row.
  void DrawWithSelection(RndMesh& mesh);
  std::array<RndMesh*, 3> Decorations() const;

  UIList& mList;
  const ListState& mState;
  Settings mSettings;
  bool mDirty = true;

  DataArrayPtr mElementDef;
  DataArrayPtr mHighlightColors;
  bool mDrawHighlightFirst = true;
  std::unique_ptr<RndMesh> mBackArrow;
  std::unique_ptr<RndMesh> mNextArrow;
  std::unique_ptr<RndMesh> mHighlight;

  std::vector<std::unique_ptr<ListElement>> mRows;  ///< In display order.
  std::unique_ptr<ListElement> mSpareRow;           ///< Is among mRows during a step.
  int mStepDirection = 0;
  float mGapTotal = 0;     ///< The provider's gaps after the rows in view,
  float mSelectedGap = 0;  ///< and after those above the selection.
};
