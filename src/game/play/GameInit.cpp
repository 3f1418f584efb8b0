#include "game/play/GameInit.h"

#include "game/band/songs/SongMgr.h"
#include "game/play/session/CrowdAudio.h"
#include "game/play/session/GamePanel.h"
#include "game/track/panel/TrackPanel.h"

void GameInit() {
  Vtn::Object::Register<CrowdAudio, GamePanel, TrackPanel>();
  SongMgr::Init();
}

void GameTerminate() { SongMgr::Terminate(); }
