#pragma once

#include "engine/math/Vector.h"
#include "engine/ui/UIPanel.h"

class RndMesh;
class UIList;

/// Lets the player choose a run of the rows of "sel_section.lst": confirm marks the first, and
/// scrolling on stretches "full_selection.mesh" over the rest. Row 0 is a choice without a run.
/// The mesh's vertex 0 is a top corner, and its vertices 1 and 3 are the bottom ones.
class MultiSelectListPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("MultiSelectListPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void FinishLoad() override;
  void Unload() override;

  /// Goes back to the first row of the run, and ends it.
  void UnChoose();

 private:
  static constexpr int kNone = -1;

  bool CanMakeRun() const { return mRect && mList; }
  void ClearRun();
  /// Lays the rectangle over those rows of the run that are in the list's window.
  void PlaceRect();
  void ResetSelectRect(float height);
  DataNode OnSelect();
  DataNode OnScroll();

  ObjPtr<RndMesh> mRect{this};
  ObjPtr<UIList> mList{this};
  int mFirstRow = kNone;
  float mRowHeight = 0;
  float mHeightScale = 0;
  Vector3 mRestPos;
};
