#include "game/menus/panels/MultiSelectListPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"

DataNode MultiSelectListPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MultiSelectListPanel> kMessages{
      {"un_choose", &MultiSelectListPanel::UnChoose},
      {UIComponentSelectMsg::kType, &MultiSelectListPanel::OnSelect},
      {UIComponentScrollMsg::kType, &MultiSelectListPanel::OnScroll},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void MultiSelectListPanel::FinishLoad() {
  UIPanel::FinishLoad();
  mRect = FindInScene<RndMesh>("full_selection.mesh");
  mList = FindInScene<UIList>("sel_section.lst");
  ClearRun();
  if (!CanMakeRun()) return;
  mRowHeight = mList->GetListDisplay().GetSettings().spacing;
  mHeightScale = 1 / mRect->LocalXfm().m.z.z;
  mRestPos = mRect->LocalXfm().v;
}

void MultiSelectListPanel::Unload() {
  UIPanel::Unload();
  mRect = nullptr;
  mList = nullptr;
}

void MultiSelectListPanel::UnChoose() {
  if (mList && mFirstRow != kNone) {
    mList->SetSelected(mFirstRow, std::min(mList->FirstShowing(), mFirstRow));
  }
  ClearRun();
}

void MultiSelectListPanel::ClearRun() {
  mFirstRow = kNone;
  if (mRect) mRect->SetShowing(false);
}

void MultiSelectListPanel::PlaceRect() {
  const int lastSlot = mList->SelectedDisplay();
  const int firstSlot = std::max(lastSlot - (mList->SelectedPos() - mFirstRow), 0);
  mRect->SetLocalPos(mRestPos - Vector3{0, 0, mRowHeight * static_cast<float>(firstSlot)});
  ResetSelectRect(mRowHeight * static_cast<float>(lastSlot - firstSlot + 1));
}

void MultiSelectListPanel::ResetSelectRect(float height) {
  RndMesh::VertVector& corners = mRect->Verts();
  if (corners.size() < 4) return;
  corners[1].pos.z = corners[3].pos.z = corners[0].pos.z - height * mHeightScale;
  mRect->Sync(RndMesh::kSyncAll);
}

DataNode MultiSelectListPanel::OnSelect() {
  if (!CanMakeRun() || mFirstRow != kNone) return DataNode::Unhandled();
  mFirstRow = mList->SelectedPos();
  mRect->SetShowing(mFirstRow > 0);
  PlaceRect();
  return DataNode::Unhandled();
}

DataNode MultiSelectListPanel::OnScroll() {
  if (!CanMakeRun() || mFirstRow == kNone) return DataNode::Unhandled();
  if (mList->SelectedPos() < mFirstRow) {
    ClearRun();
    return 0;
  }
  PlaceRect();
  return DataNode::Unhandled();
}
