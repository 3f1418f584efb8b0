#include "game/menus/overlays/NetworkBusyPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndGroup.h"
#include "game/menus/shell/InputMgr.h"

DataNode NetworkBusyPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<NetworkBusyPanel> kMessages{{"set_busy", &NetworkBusyPanel::SetBusy}};
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void NetworkBusyPanel::SetTypeDef(DataArray* def) {
  UIPanel::SetTypeDef(def);
  if (def) def->FindData("min_duration", mMinDurationMs);
}

void NetworkBusyPanel::Enter() {
  UIPanel::Enter();
  mHeightGroup = FindInScene<RndGroup>("height.grp");
}

void NetworkBusyPanel::Poll() {
  UIPanel::Poll();
  if (mBusy || !mShown.Running() || mShown.Ms() <= mMinDurationMs) return;
  TheInputMgr->SetNetworkBusy(false);
  mShown.Stop();
  Exit();
}

void NetworkBusyPanel::SetBusy(bool busy) {
  mBusy = busy;
  if (!busy) return;
  if (!IsUp()) {
    TheInputMgr->SetNetworkBusy(true);
    Enter();
  }
  mShown.Restart();
}

void NetworkBusyPanel::SetHeightFrame(int frame) {
  if (mHeightGroup) mHeightGroup->SetFrame(frame, 1);
}
