#pragma once

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"

class EventTrigger;
class RndGroup;
class RndPropAnim;
class RndText;
class RndTransAnim;
class Sfx;

/// Shows a band's score, its rival's in a battle, and the row of stars that fill one by one and at
/// last turn gold. It lives in the track panel's scene.
class Scoreboard : public RndDir {
 public:
  OBJ_CLASS_NAME("ScoreboardDir")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void SyncObjects() override;

  void Reset();
  /// "normal", or for a battle "dazi" or "dazi_star".
  void SetConfig(Symbol config);
  void SetPlayStarSfx(bool play) { mPlayStarSfx = play; }

  // A score `asStars` shows with two decimals. A text changes only when its score does.
  void SetScore(float score, bool asStars);
  void SetOpponentScore(float score, bool asStars, bool hidden);
  /// 3.4 while the fourth star fills, and 6 for gold. A call completes one star at most.
  void SetNumStars(float stars);
  /// Whether the row has yet to complete a star that this count has earned.
  bool IsBehind(float stars) const;

 private:
  static constexpr int kNumStars = 5;

  /// Null when the scene has no such star.
  RndDir* Star(int index) const;
  void SetSweep(int star, float frame);
  void CompleteStar();
  void ShowGold();
  void ShowStars(bool show);
  void SetStarBattle(bool on);
  void PlayStarSound();

  SceneParts mParts{*this};
  int mFullStars = 0;
  float mScore = 0;
  float mOpponentScore = 0;
  float mStarFraction = 0;
  bool mGoldShown = false;
  bool mPlayStarSfx = true;
  bool mStarsShown = false;
  ObjVector<ObjPtr<RndDir>> mStars{this};

  // Scenes carry these, but they have no effect.
  float mTestScore = 0;
  float mTestStars = 0;
  float mTestOpponentScore = 0;
  float mSpare = 0;
  Symbol mConfig = "normal";

  ObjPtr<RndTransAnim> mStarsOffset{this};
  ObjPtr<RndPropAnim> mGoldAnim{this};
  ObjPtr<RndText> mScoreText{this};
  ObjPtr<RndText> mOpponentText{this};
  ObjPtr<EventTrigger> mStarBattleTrig{this};
  ObjPtr<EventTrigger> mStarBattleOffTrig{this};
  ObjPtr<EventTrigger> mGoldTrig{this};
  ObjPtr<Sfx> mStarSound{this};
  ObjPtr<EventTrigger> mNormalConfigTrig{this};
  ObjPtr<EventTrigger> mBattleConfigTrig{this};
  ObjPtr<RndGroup> mStarsGroup{this};
};
