// Tambourine sections, which count as solos.

#include <algorithm>

#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/SongTime.h"
#include "engine/obj/Message.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/vocals/lane/VocalTrack.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

constexpr int kFullPercentage = 100;
/// A singer who lets this many gems pass is told what they are.
constexpr int kPassedGemsForHelp = 8;

SoloAward AwardFor(int percentage) { return TheScoring->GetSoloAward(percentage, "tambourine"); }

}  // namespace

// The chart

std::span<const int> VocalPlayer::TambourineGems() const {
  return mOwnGems.empty() ? mNoteList->GetTambourineGems() : mOwnGems;
}

int VocalPlayer::CountGems(int startTick, int endTick) const {
  const std::span<const int> gems = TambourineGems();
  return static_cast<int>(std::ranges::lower_bound(gems, endTick) -
                          std::ranges::lower_bound(gems, startTick));
}

void VocalPlayer::ComputeTambourinePoints() {
  mBaseTambourinePoints = mBaseTambourineBonus = 0;
  int run = 0;
  const auto endRun = [&] {
    mBaseTambourinePoints += static_cast<int>(static_cast<float>(run) * mRules.tambourine.points);
    mBaseTambourineBonus += std::exchange(run, 0) * AwardFor(kFullPercentage).pointsPerGem;
  };
  for (const VocalPhrase& phrase : mNoteList->GetPhrases()) {
    if (phrase.tambourine && Plays(phrase)) {
      run += CountGems(phrase.tick, phrase.EndTick());
    } else {
      endRun();
    }
  }
  endRun();
}

// Sections

void VocalPlayer::SetTambourine(bool on) {
  if (on != InTambourinePhrase()) on ? OpenSection() : CloseSection();
}

void VocalPlayer::OpenSection() {
  int endTick = mPhrase->tick;
  for (auto* phrase = mPhrase; phrase && phrase->tambourine; phrase = GetNextPhraseMarker(phrase)) {
    endTick += phrase->durationTicks;
  }
  mNextGem = CountGems(0, mPhrase->tick);
  mSection = {.gems = CountGems(mPhrase->tick, endTick)};
  if (DuviTrack* track = GetDuviTrack(); track && InTambourinePhrase()) {
    track->SetTambourine(true);
    track->SoloStart();
  }
}

/// The section of a remote singer stays open until that console tells its result.
void VocalPlayer::CloseSection() {
  PopupHelp("tambourine", false);
  if (!IsNet()) {
    const int percentage = TambourinePercentage();
    LocalTambourineSoloEnd(percentage, mSection.gems);
    Handle(Message("send_solo_end", percentage, mSection.hits), false);
  }
  mSection.hits = 0;
  if (DuviTrack* track = GetDuviTrack()) track->SetTambourine(false);
}

/// A section that is cut short earns no bonus.
void VocalPlayer::ResetTambourine() {
  if (DuviTrack* track = GetDuviTrack(); track && InTambourinePhrase()) {
    track->SetTambourine(false);
    track->SoloHide();
  }
  EndMissedRun();
  mSection = {};
  mNextGem = 0;
  mSucceeding = true;
}

int VocalPlayer::TambourinePercentage() const {
  return kFullPercentage * mSection.hits / std::max(mSection.gems, 1);
}

void VocalPlayer::LocalTambourineSoloEnd(int percentage, int gems) {
  const SoloAward award = AwardFor(percentage);
  const int bonus = award.pointsPerGem * gems;
  AddBonusPoints(bonus);
  DuviTrack* track = GetDuviTrack();
  if (auto* panel = track ? track->MyTrackPanelDir() : nullptr) {
    panel->SoloEnd(track, bonus, award.name);
  }
  mSection.gems = 0;
}

// Judging

bool VocalPlayer::HasGemToJudge() const {
  return InTambourinePhrase() && mNextGem < std::ssize(TambourineGems());
}

void VocalPlayer::CheckWiiTambourine(float ms) {
  const VocalRules::Tambourine& rules = mRules.tambourine;
  const int shake = GetAccelerationByUser(UserNum());
  const bool shaken =
      mMotionStrikes.Feed(shake > rules.minAcceleration ? static_cast<float>(shake) : 0);
  const int micTick = MsToTickI(ms - rules.micLagMs);
  if (mMicStrikes.Feed(mFrame.energy)) {
    TambourineSwing(micTick);
  } else if (shaken) {
    TambourineSwing(MsToTickI(ms - rules.motionLagMs));
  }
  if (!HasGemToJudge()) return;

  const int late = micTick - TambourineGems()[mNextGem];
  if (late > rules.windowTicks) {
    TambourineFail(false);
    if (++mMissedInARow == kPassedGemsForHelp) PopupHelp("tambourine", true);
  } else if (late > 0 && mAutoplay) {
    TambourineSucceed();
  }
}

void VocalPlayer::CheckRemoteTambourine(float ms) {
  if (MsToTickI(ms) > TambourineGems()[mNextGem]) ShowGemResult(mSucceeding, false);
}

void VocalPlayer::TambourineSwing(int tick) {
  EndMissedRun();
  const int late = tick - TambourineGems()[mNextGem];
  if (late < -TambourineWindowTicks()) {
    LoseTambourineBeat();
  } else if (late <= TambourineWindowTicks()) {
    TambourineSucceed();
  } else {
    TambourineFail(true);
  }
}

void VocalPlayer::TambourineSucceed() {
  ShowGemResult(true, true);
  AddPoints(mRules.tambourine.points, true, false, true);
  mSucceeding = true;
  ++mSection.hits;
  if (DuviTrack* track = GetDuviTrack()) track->SoloHit(TambourinePercentage());
  HandleType(Message("send_tambourine_succeeding", true, TambourinePercentage()));
  Handle(Message("tambourine_hit"), false);
  EndMissedRun();
}

void VocalPlayer::TambourineFail(bool struck) {
  ShowGemResult(false, struck);
  LoseTambourineBeat();
  Handle(Message("tambourine_miss"), false);
}

void VocalPlayer::LoseTambourineBeat() {
  mTambourineFader->SetVal(kSilentDb);
  mSucceeding = false;
  HandleType(Message("send_tambourine_succeeding", false, TambourinePercentage()));
  CheckCrowdFailure();
}

void VocalPlayer::ShowGemResult(bool hit, bool struck) {
  const int gem = mNextGem++;
  mTambourineFader->SetVal(hit ? 0 : kSilentDb);
  if (mTrack) hit ? mTrack->HitTambourineGem(gem) : mTrack->MissTambourineGem(gem, struck);
}

void VocalPlayer::EndMissedRun() {
  if (std::exchange(mMissedInARow, 0) >= kPassedGemsForHelp) PopupHelp("tambourine", false);
}

void VocalPlayer::OnRemoteTambourineSucceeding(bool succeeding, int percentage) {
  mSucceeding = succeeding;
  DuviTrack* track = GetDuviTrack();
  if (track && succeeding) track->SoloHit(std::clamp(percentage, 0, kFullPercentage));
}

// The chart's cues

void VocalPlayer::OnMidiParser(DataArray* msg) {
  const bool isGem =
      msg->Size() > Message::kFirstArg && Message(msg)[0] == Symbol("tambourine_gem");
  if (isGem && Lane() && TheGameMode->Rules().hasTrack) Lane()->TambourineNote();
}

/// The tambourine plays by the chart, and is heard for as long as the singer keeps up with it.
void VocalPlayer::OnPlayTambourine(Symbol kind) {
  mPercussion.reset();
  const bool struck = kind == Symbol("tambourine_gem");
  if (!struck && kind != Symbol("tambourine_implicit")) return;
  const Sequence* cue = TheSynth->Find<Sequence>(struck ? "percussion.cue" : "percussion1.cue");
  if (!cue) return;
  mPercussion.reset(dynamic_cast<Sequence*>(NewObject(cue->ClassName()).release()));
  mPercussion->Copy(cue, kCopyDeep);
  mPercussion->Faders().Add(mTambourineFader.get());
  mPercussion->Play();
}
