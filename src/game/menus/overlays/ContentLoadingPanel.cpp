#include "game/menus/overlays/ContentLoadingPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/scene/RndGroup.h"

namespace {

constexpr float kFullFrame = 100;
/// The bar trails its target, so the target runs ahead.
constexpr float kLead = 1.1f;

}  // namespace

ContentLoadingPanel::ContentLoadingPanel() {
  SetShowing(false);
  TheContentMgr->RegisterCallback(this);
}

ContentLoadingPanel::~ContentLoadingPanel() { TheContentMgr->UnregisterCallback(this); }

DataNode ContentLoadingPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ContentLoadingPanel> kMessages{
      {"allowed_to_show", &ContentLoadingPanel::AllowedToShow},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

RndGroup* ContentLoadingPanel::Bar() const { return FindInScene<RndGroup>("progress.grp", false); }

void ContentLoadingPanel::Poll() {
  UIPanel::Poll();
  RndGroup* bar = Bar();
  if (!bar) return;
  if (mDone == mTotal) return bar->SetFrame(kFullFrame, 1);
  const float share = mTotal > 0 ? std::min(kLead * mDone / mTotal, 1.0f) : 1.0f;
  const float step = std::clamp(TheTaskMgr->DeltaSeconds(), 0.0f, 1.0f);
  bar->SetFrame(bar->Frame() + step * (kFullFrame * share - bar->Frame()), 1);
}

void ContentLoadingPanel::AllowedToShow(bool allowed) {
  mAllowed = allowed;
  ShowIfPossible();
}

void ContentLoadingPanel::ShowIfPossible() {
  if (Showing() || !mAllowed || !HasDataToShow()) return;
  CheckIsLoaded();
  Enter();
  SetShowing(true);
}

void ContentLoadingPanel::ContentMountBegun(int packs) {
  mTotal = packs;
  mDone = 0;
  if (RndGroup* bar = Bar()) bar->SetFrame(0, 1);
  ShowIfPossible();
}

void ContentLoadingPanel::CountPack() {
  ++mDone;
  ShowIfPossible();
}

void ContentLoadingPanel::ContentDone() {
  mTotal = mDone = 0;
  mAllowed = false;
  if (!IsUp() || !Showing()) return;
  Exit();
  SetShowing(false);
}
