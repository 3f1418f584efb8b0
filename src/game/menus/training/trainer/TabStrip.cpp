#include "game/menus/training/trainer/TabStrip.h"

#include <algorithm>

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/UIPanel.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr int kNumPads = 4;
/// A gem this far outside the window is taken to be on its edge.
constexpr int kSlackTicks = 4;

}  // namespace

TabStrip::TabStrip(const UIPanel& panel) {
  mKick = panel.FindInScene<RndGroup>("tabs_kick.grp", false);
  mNote = panel.FindInScene<RndGroup>("tabs_note.grp", false);
  mKickTime = panel.FindInScene<RndAnimatable>("tab_kick_time.tnm", false);
  mNoteTime = panel.FindInScene<RndAnimatable>("tab_note_time.tnm", false);
  mNoteLane = panel.FindInScene<RndAnimatable>("tab_note_lane.tnm", false);
  mColor = panel.FindInScene<RndAnimatable>("tab_color.mnm", false);
  mInfo = panel.FindInScene<RndAnimatable>("tab_info.mnm", false);
  mCrash = panel.FindInScene<RndAnimatable>("tab_crash.anim", false);
}

TabStrip::~TabStrip() = default;

void TabStrip::Populate(std::span<const GameGem> gems, int startTick, int endTick) {
  mMarks.clear();
  if (endTick <= startTick) return;
  for (const GameGem& gem : gems) {
    const int tick = std::clamp(gem.tick, startTick, endTick);
    if (std::abs(gem.tick - tick) > kSlackTicks) continue;
    const float position = static_cast<float>(tick - startTick) / (endTick - startTick);
    for (int slot = 0; slot <= kNumPads; ++slot) {
      if (gem.HasSlot(slot)) mMarks.push_back({position, slot - 1});
    }
  }
}

void TabStrip::SetLefty(bool lefty) {
  mLefty = lefty;
  ShowFrame(mCrash, lefty ? 0 : 1);
}

void TabStrip::Draw() const {
  if (!mKick || !mNote) return;
  DrawKicks();
  DrawNotes();
}

void TabStrip::DrawKicks() const {
  mKick->SetShowing(true);
  for (const TabData& mark : mMarks) {
    if (!mark.IsKick()) continue;
    ShowFrame(mKickTime, mark.position);
    mKick->Draw();
  }
  mKick->SetShowing(false);
}

void TabStrip::DrawNotes() const {
  mNote->SetShowing(true);
  for (const TabData& mark : mMarks) {
    if (mark.IsKick()) continue;
    const auto lane = static_cast<float>(mLefty ? kNumPads - 1 - mark.lane : mark.lane);
    ShowFrame(mNoteTime, mark.position);
    ShowFrame(mColor, lane);
    ShowFrame(mNoteLane, lane);
    ShowFrame(mInfo, 0);
    mNote->Draw();
  }
  mNote->SetShowing(false);
}
