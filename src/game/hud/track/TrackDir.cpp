#include "game/hud/track/TrackDir.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/scene/RndUtl.h"
#include "game/hud/track/TrackWidget.h"

namespace {

void LoadSlots(BinStream& in, std::vector<SlotPosition>& slots) {
  slots.resize(in.ReadCount(2 * sizeof(float)));
  for (SlotPosition& slot : slots) in >> slot.x >> slot.z;
}

}  // namespace

bool SlotPosition::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<SlotPosition> kProperties{
      {"x", &SlotPosition::x},
      {"z", &SlotPosition::z},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

TrackDir::TrackDir() = default;

TrackDir::~TrackDir() = default;

DataNode TrackDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TrackDir> kMessages{
      {"toggle_running", &TrackDir::ToggleRunning},
      {"add_test_widget", &TrackDir::AddTestWidget},
      {"clear_all", &TrackDir::ClearAllWidgets},
  };
  return kMessages.Dispatch<PanelDir>(*this, msg, warn);
}

bool TrackDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TrackDir> kProperties{
      {"draw_group", &TrackDir::mDrawGroup},
      {"anim_group", &TrackDir::mAnimGroup},
      {"y_per_second", &TrackDir::mYPerSecond},
      {"top_y", &TrackDir::mTopY},
      {"bottom_y", &TrackDir::mBottomY},
      {"slots", &TrackDir::mSlots},
      {"warn_on_resort", &TrackDir::mWarnOnResort},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void TrackDir::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  const auto* source = dynamic_cast<const TrackDir*>(from);
  if (!source) return;
  mDrawGroup = source->mDrawGroup;
  mAnimGroup = source->mAnimGroup;
  mYPerSecond = source->mYPerSecond;
  mTopY = source->mTopY;
  mBottomY = source->mBottomY;
  mSlots = source->mSlots;
  mWarnOnResort = source->mWarnOnResort;
}

void TrackDir::PreLoad(BinStream& in) {
  mLoadRev = in.Get<int32_t>();
  PanelDir::PreLoad(in);
}

void TrackDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  PanelDir::PostLoad(in);
  if (IsProxy()) return;
  if (rev >= 1) in >> mDrawGroup;
  if (rev >= 2) in >> mAnimGroup;
  if (rev >= 1) in >> mYPerSecond >> mTopY >> mBottomY;
  if (rev >= 3) LoadSlots(in, mSlots);
  if (rev >= 5) in >> mWarnOnResort;
  if (rev >= 4) {
    in.Get<String>();
    in.Get<int32_t>();
  }
}

void TrackDir::SyncObjects() {
  PanelDir::SyncObjects();
  ClearAllWidgets();
}

void TrackDir::Poll() {
  RndDir::Poll();
  if (mAnimGroup && mRunning) mAnimGroup->SetFrame(SecondsToY(TheTaskMgr->VideoSeconds()), 1);
}

void TrackDir::DrawShowing() {
  if (!mDrawGroup || (!mRunning && !IsProxy())) return PanelDir::DrawShowing();
  RndCam* const outerCam = Cam() ? RndCam::sCurrent : nullptr;
  if (Cam()) Cam()->Select();
  if (mDrawGroup->Showing()) {
    PreDraw();
    mDrawGroup->DrawShowing();
    PostDraw();
  }
  if (outerCam) outerCam->Select();
}

void TrackDir::ToggleRunning() {
  if (mRunning && mAnimGroup) mAnimGroup->SetFrame(0, 1);
  mRunning = !mRunning;
}

// Time and space

float TrackDir::CutOffY() const { return mBottomY + SecondsToY(TheTaskMgr->VideoSeconds()); }

Transform TrackDir::MakeSecondsXfm(float seconds) const {
  return {.v = {0, SecondsToY(seconds), 0}};
}

Transform TrackDir::MakeWidgetXfm(int slot, float seconds) const {
  const SlotPosition lane = GetSlotPosition(slot);
  return {.v = {lane.x, SecondsToY(seconds), lane.z}};
}

void TrackDir::SetScrollSpeed(float seconds) {
  if (seconds > 0) mYPerSecond = mTopY / seconds;
}

SlotPosition TrackDir::GetSlotPosition(int slot) const {
  return slot >= 0 && slot < std::ssize(mSlots) ? mSlots[slot] : SlotPosition{};
}

void TrackDir::SetSlotPosition(int slot, SlotPosition position) {
  if (slot >= std::ssize(mSlots)) mSlots.resize(slot + 1);
  mSlots[slot] = position;
}

// Widgets

void TrackDir::ClearAllWidgets() {
  for (TrackWidget* widget : ObjDirItr<TrackWidget>(this, true)) widget->Clear();
}

void TrackDir::ClearAllFillWidgets() {
  for (TrackWidget* widget : ObjDirItr<TrackWidget>(this, true)) {
    const String& name = widget->Name();
    if (name.starts_with("gem_mash") || name.starts_with("drum_mash")) widget->Clear();
  }
}

void TrackDir::ClearWidgets(float seconds, Symbol keep) {
  for (TrackWidget* widget : ObjDirItr<TrackWidget>(this, true)) {
    if (widget->Name() != keep.View()) widget->RemoveAt(seconds);
  }
}

void TrackDir::AddTestWidget(TrackWidget* widget, int slot) {
  if (!mRunning || !widget || slot < 0 || slot >= std::ssize(mSlots)) return;
  Transform xfm = MakeWidgetXfm(slot, TheTaskMgr->VideoSeconds());
  xfm.v.y += mTopY;
  widget->AddInstance(xfm, 0);
}

void UnhookGroupParents(Vtn::Object* object) {
  while (RndGroup* group = GroupOwner(object)) group->RemoveObject(object);
}

void UnhookAllParents(Vtn::Object* object) {
  UnhookGroupParents(object);
  if (auto* placed = dynamic_cast<RndTransformable*>(object)) placed->SetTransParent(nullptr);
}
