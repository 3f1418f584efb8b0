#pragma once

#include "engine/obj/MsgSource.h"

struct ModeChangedMsg : Message {
  static constexpr char kType[] = "mode_changed";
  using Message::Message;
  ModeChangedMsg() : Message(kType) {}
};

/// The mode's most used properties, under their own names.
struct ModeRules {
  bool enableStarPower = false;
  bool separateParts = false;
  bool isDuviArrangement = false;
  bool isH2HArrangement = false;
  bool isPractice = false;
  bool canLose = false;
  bool maxDelta = false;
  bool crowdReacts = false;
  bool isSolo = false;
  bool practiceModeFx = false;
  bool disableGuitarFx = false;
  bool isDrumTrainer = false;
  bool hasTrack = false;
  bool enableStreak = false;
  bool isJukebox = false;
  bool dontShowGemsInFills = false;
  bool isTutorial = false;
  bool loadChars = false;
  bool showStars = false;
  bool renderPracticeLoop = false;
};

/// The way that songs are being played: an entry of the configuration's "modes", whose properties
/// become this object's. Scripts know it as "gamemode".
class GameMode : public MsgSource {
 public:
  OBJ_CLASS_NAME("GameMode")
  GameMode();

  Symbol GetMode() const { return mMode; }
  /// Who chose the mode, or -1.
  int PlayerNum() const { return mPlayerNum; }
  /// Runs the old mode's "exit" and the new one's "enter", and sends ModeChangedMsg. Setting the
  /// current mode does nothing.
  void SetMode(Symbol mode, int playerNum = -1);
  /// These follow the mode only after ModeChangedMsg has gone out; Property is right at once.
  const ModeRules& Rules() const { return mRules; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  void RunModeScript(Symbol script);
  void ReadRules();

  Symbol mMode;
  int mPlayerNum = -1;
  ModeRules mRules;
};

extern GameMode* TheGameMode;

void GameModeInit();
void GameModeTerminate();

/// Whether the current mode sets the flag `property`.
bool ModeHas(Symbol property);
