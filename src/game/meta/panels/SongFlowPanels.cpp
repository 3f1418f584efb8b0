#include "game/meta/panels/SongFlowPanels.h"

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/play/setup/GameMode.h"

void NextSongPanel::Enter() {
  UIPanel::Enter();
  mEnterTime = TheTaskMgr->UISeconds();
}

bool NextSongPanel::Exiting() {
  return UIPanel::Exiting() || Property("min_time").Float() > TheTaskMgr->UISeconds() - mEnterTime;
}

void LoadingPanel::Enter() {
  UIPanel::Enter();
  if (LoadedDir()) TheRnd->SetProcAndLock(true);
  if (auto* name = FindInScene<UILabel>("bandname.lbl", false)) {
    name->SetLocalized(TheGameMode->Property("duvi_name").Str());
  }
}

void LoadingPanel::Poll() {
  if (IsUp()) UIPanel::Poll();
}

void LoadingPanel::Unload() {
  if (LoadedDir()) TheRnd->SetProcAndLock(false);
  UIPanel::Unload();
}
