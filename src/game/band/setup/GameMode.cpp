#include "game/band/setup/GameMode.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"

GameMode* TheGameMode = nullptr;

void GameModeInit() { TheGameMode = new GameMode; }

void GameModeTerminate() { delete std::exchange(TheGameMode, nullptr); }

bool ModeHas(Symbol property) { return TheGameMode->Property(property).Bool(); }

GameMode::GameMode() {
  SetName("gamemode", ObjectDir::sMainDir);
  SetMode("init");
}

void GameMode::SetMode(Symbol mode, int playerNum) {
  if (mode == mMode) return;
  const DataArrayPtr definition = SystemConfig("modes", mode)->Clone();
  DataMergeTags(definition, SystemConfig("modes", "defaults"));

  RunModeScript("exit");
  mMode = mode;
  mPlayerNum = playerNum;
  SetTypeDef(definition);
  RunModeScript("enter");
  Export(ModeChangedMsg(), false);
  ThePlatformMgr->SetOnlinePlayRequired(Property("online_play_required").Bool());
  ReadRules();
}

void GameMode::RunModeScript(Symbol script) {
  if (DataArray* commands = FindSystemConfig("modes", mMode, script))
    commands->ExecuteScript(1, this);
}

void GameMode::ReadRules() {
  const auto is = [this](Symbol property) { return Property(property).Bool(); };
  mRules = {.enableStarPower = is("enable_star_power"),
            .separateParts = is("separate_parts"),
            .isDuviArrangement = is("is_duvi_arrangement"),
            .isH2HArrangement = is("is_h2h_arrangement"),
            .isPractice = is("is_practice"),
            .canLose = is("can_lose"),
            .maxDelta = is("max_delta"),
            .crowdReacts = is("crowd_reacts"),
            .isSolo = is("is_solo"),
            .practiceModeFx = is("practice_mode_fx"),
            .disableGuitarFx = is("disable_guitar_fx"),
            .isDrumTrainer = is("is_drum_trainer"),
            .hasTrack = is("has_track"),
            .enableStreak = is("enable_streak"),
            .isJukebox = is("is_jukebox"),
            .dontShowGemsInFills = is("dont_show_gems_in_fills"),
            .isTutorial = is("is_tutorial"),
            .loadChars = is("load_chars"),
            .showStars = is("show_stars"),
            .renderPracticeLoop = is("render_practice_loop")};
}

DataNode GameMode::Handle(DataArray* msg, bool warn) {
  static const MessageTable<GameMode> kMessages{
      {"set_mode",
       [](GameMode& self, Symbol mode, std::optional<int> playerNum) {
         self.SetMode(mode, playerNum.value_or(-1));
       }},
  };
  return kMessages.Dispatch<Vtn::Object, MsgSource>(*this, msg, warn);
}

bool GameMode::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GameMode> kProperties{
      {"game_mode", &GameMode::mMode},
      {"player_num", &GameMode::mPlayerNum},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}
