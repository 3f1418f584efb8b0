#pragma once

#include "engine/math/Quat.h"
#include "engine/ui/PanelDir.h"

class RndGroup;
class RndPostProc;

/// A panel's scene with a globe, "world_all.trans", which turns the selected town to the viewer.
/// For each town of the tour it may have the group "TOWN.grp", hidden while it is behind
/// "new_world_ocean.mesh"; the markers "marker_TOWN.mesh" and "marker_TOWN_close.mesh"; and the
/// highlights "TOWN_anims.grp" and "TOWN_DETAIL.grp". Its type answers "zoom_in_impl" and
/// "zoom_out_impl" by playing "zoom.grp". Its panel owns it.
class WorldMapDir : public PanelDir {
 public:
  OBJ_CLASS_NAME("WorldMapDir")

  static void Init();
  static void Terminate() { sTownList = nullptr; }
  static DataArray* GetTownList() { return sTownList; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Enter() override;
  void Exit() override;
  void Poll() override;
  void DrawShowing() override;

  /// Selects a town and, while zoomed in, a detail of it. Before the first poll nothing is eased.
  void Sync(Symbol town, Symbol detail, bool zoom);
  void SetDoCulling(bool cull);

 private:
  template <class T>
  T* FindOwn(std::string_view name) {
    return dynamic_cast<T*>(FindObject(name));
  }
  void SelectTown(Symbol town) { Sync(town, {}, false); }
  void SetTown(Symbol town, bool snap, bool close);
  void SetZoom(bool zoom);
  void CullTowns();
  /// Moves a highlight to another group, which may be null.
  static void MoveHighlight(ObjPtr<RndGroup>& highlighted, RndGroup* to);
  static void HighlightGroup(RndGroup* group, bool on);

  static inline DataArrayPtr sTownList;

  ObjPtrList<RndDrawable> mCullable{this};
  ObjPtr<RndDrawable> mOccluder{this};
  bool mDoCulling = true;

  // Kept for the scene's scripts.
  float mFocusScale = 1;
  ObjPtr<RndPostProc> mPostProc{this};
  float mFocalDistance = 10;
  float mBlurDepth = 2;
  float mMinBlur = 0;
  float mMaxBlur = 1;

  Vtn::Quat mTargetRotation;
  ObjPtr<RndGroup> mDetailGroup{this};
  ObjPtr<RndGroup> mTownGroup{this};
  Symbol mTown;
  Symbol mDetail;
  bool mFirstSync = true;
  bool mZoomed = false;

  int mLoadRev = 0;
};
