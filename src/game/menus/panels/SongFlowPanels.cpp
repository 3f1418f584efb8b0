#include "game/menus/panels/SongFlowPanels.h"

#include "engine/obj/ObjDirItr.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/widgets/UILabel.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUserMgr.h"

void NextSongPanel::Enter() {
  UIPanel::Enter();
  mEnterTime = TheTaskMgr->UISeconds();
}

bool NextSongPanel::Exiting() {
  return UIPanel::Exiting() || Property("min_time").Float() > TheTaskMgr->UISeconds() - mEnterTime;
}

void LoadingPanel::Load() {
  UIPanel::Load();
  if (!TheCharCache || !TypeDef() || !TypeDef()->FindArray("file", false)) return;
  TheCharCache->Loaded();  // Takes over the characters that have finished loading.
  const bool isBand = ModeHas("is_duvi_arrangement");
  for (const DuviUser* user : TheDuviUserMgr->GetDuviUsers(isBand ? 0 : kUserParticipating)) {
    const Symbol track = TheCharCache->GetTrack(user->UserNum());
    const String place = isBand ? track.Str() : MakeString("%s%i", track, user->GetSlot());
    TheCharCache->SetWorldNames(user->UserNum(), place.c_str(), nullptr);
  }
}

void LoadingPanel::Enter() {
  if (TheCharCache) TheCharCache->LightCharacters(LoadedDir());
  UIPanel::Enter();
  if (LoadedDir()) TheRnd->SetProcAndLock(true);
  if (auto* venue = dynamic_cast<WorldDir*>(LoadedDir())) {
    if (const ObjDirItr<CamShot> shot{venue, true})
      venue->GetCameraManager().ForceCameraShot(*shot);
  }
  if (auto* name = FindInScene<UILabel>("bandname.lbl", false)) {
    name->SetLocalized(TheGameMode->Property("duvi_name").Str());
  }
}

void LoadingPanel::Poll() {
  if (IsUp()) UIPanel::Poll();
}

void LoadingPanel::Unload() {
  TheRnd->SetProcAndLock(false);
  UIPanel::Unload();
}
