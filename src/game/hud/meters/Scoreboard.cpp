#include "game/hud/meters/Scoreboard.h"

#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/system/Locale.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr char kStarCue[] = "achieve_star.cue";
constexpr float kGoldStars = 6;
/// A star fills no further than this until it is earned, so that it never looks full too soon.
constexpr float kMaxPartialFill = 0.95f;
constexpr float kOffsetFramesPerStar = 10;

String ScoreText(float score, bool asStars) {
  if (asStars) return MakeString("%.2f", std::trunc(score * 100) / 100);
  return LocalizeSeparatedInt(static_cast<int>(score));
}

}  // namespace

DataNode Scoreboard::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Scoreboard> kMessages{
      {"reset", &Scoreboard::Reset},
      {"set_score", [](Scoreboard& self, float score) { self.SetScore(score, false); }},
      {"set_num_stars", &Scoreboard::SetNumStars},
      {"set_opponent_score",
       [](Scoreboard& self, float score) { self.SetOpponentScore(score, false, false); }},
      {"set_config", &Scoreboard::SetConfig},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool Scoreboard::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Scoreboard> kProperties{
      {"test_score", &Scoreboard::mTestScore},
      {"test_stars", &Scoreboard::mTestStars},
      {"test_opponent_score", &Scoreboard::mTestOpponentScore},
      {"config", &Scoreboard::mConfig},
      {"sound", &Scoreboard::mStarsShown},
      {"stars", &Scoreboard::mStars},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void Scoreboard::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* board = dynamic_cast<const Scoreboard*>(from);
  if (!board || type == kCopyMerge) return;
  mFullStars = board->mFullStars;
  mTestScore = board->mTestScore;
  mTestStars = board->mTestStars;
  mTestOpponentScore = board->mTestOpponentScore;
  mScore = board->mScore;
  mSpare = board->mSpare;
  mOpponentScore = board->mOpponentScore;
  mStarFraction = board->mStarFraction;
  mGoldShown = board->mGoldShown;
  mStars = board->mStars;
  mStarsShown = board->mStarsShown;
  mConfig = board->mConfig;
}

void Scoreboard::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  in >> mFullStars >> mTestScore >> mTestStars >> mTestOpponentScore;
  in >> mScore >> mSpare >> mOpponentScore >> mStarFraction >> mGoldShown;
  in >> mStars >> mStarsShown >> mConfig;
  RndDir::PreLoad(in);
}

void Scoreboard::SyncObjects() {
  RndDir::SyncObjects();
  mParts.BindOptional(mStarsOffset, "stars_offset.tnm");
  mParts.BindOptional(mGoldAnim, "gold_stars.anim");
  mParts.BindOptional(mScoreText, "score.txt");
  mParts.BindOptional(mOpponentText, "score_opponent.txt");
  mParts.BindOptional(mStarBattleTrig, "star_battle.trig");
  mParts.BindOptional(mStarBattleOffTrig, "star_battle_off.trig");
  mParts.BindOptional(mGoldTrig, "gold_stars.trig");
  mParts.BindOptional(mStarSound, kStarCue);
  if (!mStarSound && TheSynth) mStarSound = TheSynth->Find<Sfx>(kStarCue);
  mParts.BindOptional(mNormalConfigTrig, "config_normal.trig");
  mParts.BindOptional(mBattleConfigTrig, "config_dazi.trig");
  mParts.BindOptional(mStarsGroup, "stars.grp");
}

void Scoreboard::Reset() {
  mFullStars = 0;
  mGoldShown = false;
  for (RndDir* star : mStars) {
    if (!star) continue;
    star->SetShowing(false);
    star->SetFrame(0, 1);
    FireRequired(*star, "reset.trig");
  }
  if (mStarsOffset) mStarsOffset->SetFrame(0, 1);
  SetScore(0, false);
  SetNumStars(0);
  mTestScore = 0;
  if (mGoldAnim) mGoldAnim->SetFrame(0, 1);
}

void Scoreboard::SetConfig(Symbol config) {
  const bool normal = config.View() == "normal";
  const bool starBattle = config.View() == "dazi_star";
  if (!normal && !starBattle && config.View() != "dazi") return;
  Fire(normal ? mNormalConfigTrig : mBattleConfigTrig);
  ShowStars(normal);
  SetStarBattle(starBattle);
}

void Scoreboard::ShowStars(bool show) {
  if (mStarsGroup) mStarsGroup->SetShowing(show);
  mStarsShown = show;
}

void Scoreboard::SetStarBattle(bool on) {
  Fire(on && mStarBattleTrig ? mStarBattleTrig : mStarBattleOffTrig);
}

// Scores

void Scoreboard::SetScore(float score, bool asStars) {
  if (std::exchange(mScore, score) == score || !mScoreText) return;
  mScoreText->SetText(ScoreText(score, asStars));
}

void Scoreboard::SetOpponentScore(float score, bool asStars, bool hidden) {
  if (std::exchange(mOpponentScore, score) == score || !mOpponentText) return;
  mOpponentText->SetText(hidden ? "-" : ScoreText(score, asStars));
}

// Stars

RndDir* Scoreboard::Star(int index) const {
  return static_cast<size_t>(index) < mStars.size() ? mStars[index].Get() : nullptr;
}

bool Scoreboard::IsBehind(float stars) const {
  return !mStars.empty() && mFullStars < kNumStars && stars >= mFullStars + 1;
}

void Scoreboard::SetNumStars(float stars) {
  if (mStars.empty()) return;
  if (stars == 0 && Star(0)) Star(0)->SetShowing(true);
  if (stars >= kGoldStars) {
    ShowGold();
  } else if (IsBehind(stars)) {
    CompleteStar();
  } else if (mFullStars < kNumStars) {
    mStarFraction = stars - mFullStars;
    if (mStarFraction <= kMaxPartialFill) SetSweep(mFullStars, mStarFraction);
  }
}

void Scoreboard::CompleteStar() {
  SetSweep(mFullStars, 1);
  if (RndDir* star = Star(mFullStars)) FireRequired(*star, "full.trig");
  PlayStarSound();
  if (++mFullStars == kNumStars) return;
  if (RndDir* next = Star(mFullStars)) next->SetShowing(true);
  if (mStarsOffset) {
    const float end = kOffsetFramesPerStar * mFullStars;
    mStarsOffset->Animate(0, false, 0, mStarsOffset->GetRate(), 0, end, 0, 1, "dest");
  }
  SetSweep(mFullStars, mStarFraction - 1);
}

void Scoreboard::SetSweep(int star, float frame) {
  if (Star(star)) mParts.SetFrame(Star(star)->Name() + "/sweep.mnm", frame);
}

void Scoreboard::ShowGold() {
  if (std::exchange(mGoldShown, true)) return;
  Fire(mGoldTrig);
  PlayStarSound();
}

void Scoreboard::PlayStarSound() {
  if (mStarsShown && mPlayStarSfx && mStarSound) mStarSound->Play();
}
