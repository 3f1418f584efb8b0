#include "game/menus/panels/GameTimePanel.h"

#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/load/LoadMgr.h"
#include "game/play/session/GamePanel.h"

namespace {

constexpr float kNarrowLoaderPeriodMs = 1;
constexpr float kUsualLoaderPeriodMs = 10;

/// What the song's maps give for the second that follows.
float BeatsPerSecondAt(float seconds) {
  return SecondsToBeat(seconds + 1) - SecondsToBeat(seconds);
}

}  // namespace

void GameTimePanel::Load() {
  UIPanel::Load();
  TheLoadMgr->SetLoaderPeriod(kNarrowLoaderPeriodMs);
}

void GameTimePanel::Unload() {
  UIPanel::Unload();
  TheLoadMgr->SetLoaderPeriod(kUsualLoaderPeriodMs);
  if (TheGamePanel) TheGamePanel->SetDrivesClock(true);
}

void GameTimePanel::Enter() {
  UIPanel::Enter();
  if (TheGamePanel) TheGamePanel->SetDrivesClock(false);
  const float seconds = TheTaskMgr->DeltaSeconds();
  mBeatsPerSecond = seconds == 0 ? BeatsPerSecondAt(TheTaskMgr->VideoSeconds())
                                 : TheTaskMgr->DeltaBeat() / seconds;
  mFrameTimer.Restart();
}

void GameTimePanel::Poll() {
  if (TheGamePanel && !TheGamePanel->DrivesClock()) AdvanceClock(mFrameTimer.Ms() / kMsPerSecond);
  mFrameTimer.Restart();
}

void GameTimePanel::AdvanceClock(float seconds) const {
  const float target = TheTaskMgr->VideoSeconds() + seconds;
  TheTaskMgr->SetSecondsAndBeat(TheGamePanel->DeJitter(target * kMsPerSecond) / kMsPerSecond,
                                TheTaskMgr->Beat() + mBeatsPerSecond * seconds, false);
}
