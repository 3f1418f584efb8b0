#include "game/vocals/player/Tambourine.h"

#include <algorithm>
#include <utility>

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

constexpr float kLoudest = 1;
constexpr float kHardestShake = 256;

constexpr int kFullPercentage = 100;
/// A singer who lets this many gems pass is told what they are.
constexpr int kPassedGemsForHelp = 8;

SoloAward AwardFor(int percentage) { return TheScoring->GetSoloAward(percentage, "tambourine"); }

}  // namespace

Tambourine::Tambourine(VocalPlayer& player, const VocalRules::Tambourine& rules)
    : mPlayer(player),
      mRules(rules),
      mMicStrikes(rules.energy, kLoudest),
      mMotionStrikes(rules.motion, kHardestShake),
      mFader(Vtn::Object::New<Fader>()) {}

Tambourine::~Tambourine() = default;

// The chart

void Tambourine::PostLoad() {
  if (TheGameMode->Rules().separateParts) {
    mPlayer.NoteList().GetPlayerTambourineGems(mPlayer.GetSlot(), mGems);
  } else {
    mGems = mPlayer.NoteList().GetTambourineGems();
  }
  ComputeBasePoints();
  Silence();
}

int Tambourine::CountGems(int startTick, int endTick) const {
  return static_cast<int>(std::ranges::lower_bound(mGems, endTick) -
                          std::ranges::lower_bound(mGems, startTick));
}

void Tambourine::ComputeBasePoints() {
  mBasePoints = mBaseBonus = 0;
  int run = 0;
  const auto endRun = [&] {
    mBasePoints += static_cast<int>(static_cast<float>(run) * mRules.points);
    mBaseBonus += std::exchange(run, 0) * AwardFor(kFullPercentage).pointsPerGem;
  };
  for (const VocalPhrase& phrase : mPlayer.NoteList().GetPhrases()) {
    if (phrase.tambourine && mPlayer.Plays(phrase)) {
      run += CountGems(phrase.tick, phrase.EndTick());
    } else {
      endRun();
    }
  }
  endRun();
}

// Sections

void Tambourine::BeginPhrase(const VocalPhrase* phrase) {
  const bool on = phrase && phrase->tambourine;
  if (on != InSection()) on ? OpenSection(phrase) : CloseSection();
}

void Tambourine::OpenSection(const VocalPhrase* first) {
  int endTick = first->tick;
  for (auto* phrase = first; phrase && phrase->tambourine;
       phrase = mPlayer.GetNextPhraseMarker(phrase)) {
    endTick += phrase->durationTicks;
  }
  mNextGem = CountGems(0, first->tick);
  mSection = {.gems = CountGems(first->tick, endTick)};
  if (DuviTrack* track = mPlayer.GetDuviTrack(); track && InSection()) {
    track->SetTambourine(true);
    ShowSolo();
  }
}

void Tambourine::ShowSolo() const {
  DuviTrack* track = mPlayer.GetDuviTrack();
  if (!track || !InSection() || !IsPlaying()) return;
  track->SoloStart();
  track->SoloHit(Percentage());
}

/// The section of a remote singer stays open until that console tells its result.
void Tambourine::CloseSection() {
  EndMissedRun();
  if (!mPlayer.IsNet()) {
    const Message result("send_solo_end", Percentage(), mSection.gems);
    EndSection(Percentage(), mSection.gems);
    mPlayer.Handle(result, false);
  }
  mSection.hits = 0;
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->SetTambourine(false);
}

void Tambourine::Reset() {
  if (DuviTrack* track = mPlayer.GetDuviTrack(); track && InSection()) {
    track->SetTambourine(false);
    track->SoloHide();
  }
  EndMissedRun();
  mSection = {};
  mNextGem = 0;
  mSucceeding = true;
}

int Tambourine::Percentage() const {
  return kFullPercentage * mSection.hits / std::max(mSection.gems, 1);
}

void Tambourine::EndSection(int percentage, int gems) {
  const SoloAward award = AwardFor(percentage);
  const int bonus = award.pointsPerGem * gems;
  mPlayer.AddBonusPoints(bonus);
  mPlayer.RecordSolo(percentage);
  DuviTrack* track = mPlayer.GetDuviTrack();
  const bool isNews = bonus > 0 || IsPlaying();
  if (auto* panel = track && isNews ? track->MyTrackPanelDir() : nullptr) {
    panel->SoloEnd(track, bonus, award.name);
  }
  mSection.gems = 0;
}

// Judging

bool Tambourine::HasGemToJudge() const { return InSection() && mNextGem < std::ssize(Gems()); }

void Tambourine::Poll(float ms) {
  if (!HasGemToJudge()) return;
  if (!mPlayer.IsNet()) return Listen(ms);
  if (MsToTickI(ms) > Gems()[mNextGem]) ShowGemResult(mSucceeding, false);
}

void Tambourine::Listen(float ms) {
  const int shake = GetAccelerationByUser(mPlayer.UserNum());
  const bool shaken =
      mMotionStrikes.Feed(shake > mRules.minAcceleration ? static_cast<float>(shake) : 0);
  const int micTick = MsToTickI(ms - mRules.micLagMs);
  if (mMicStrikes.Feed(mPlayer.LastFrame().energy)) {
    Swing(micTick);
  } else if (shaken) {
    Swing(MsToTickI(ms - mRules.motionLagMs));
  }
  if (!HasGemToJudge()) return;

  const int late = micTick - Gems()[mNextGem];
  if (late > mRules.windowTicks) {
    Fail(false);
    if (IsPlaying() && ++mMissedInARow == kPassedGemsForHelp) {
      mPlayer.PopupHelp("tambourine", true);
    }
  } else if (late > 0 && IsPlaying() && mPlayer.IsAutoplay()) {
    Succeed();
  }
}

bool Tambourine::IsPlaying() const { return mPlayer.GetEnabledState() == kPlayerEnabled; }

void Tambourine::Swing(int tick) {
  if (!IsPlaying()) return;
  EndMissedRun();
  const int late = tick - Gems()[mNextGem];
  if (late < -WindowTicks()) {
    LoseBeat();
  } else if (late <= WindowTicks()) {
    Succeed();
  } else {
    Fail(true);
  }
}

void Tambourine::Succeed() {
  ShowGemResult(true, true);
  mPlayer.AddPoints(mRules.points, true, false, true);
  mSucceeding = true;
  ++mSection.hits;
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->SoloHit(Percentage());
  mPlayer.HandleType(Message("send_tambourine_succeeding", true, Percentage()));
  mPlayer.Handle(Message("tambourine_hit"), false);
  EndMissedRun();
}

void Tambourine::Fail(bool struck) {
  ShowGemResult(false, struck);
  LoseBeat();
  mPlayer.Handle(Message("tambourine_miss"), false);
}

void Tambourine::LoseBeat() {
  Silence();
  mSucceeding = false;
  mPlayer.HandleType(Message("send_tambourine_succeeding", false, Percentage()));
  mPlayer.CheckCrowdFailure();
}

void Tambourine::ShowGemResult(bool hit, bool struck) {
  const int gem = mNextGem++;
  mFader->SetVal(hit ? 0 : kSilentDb);
  if (VocalTrack* track = mPlayer.GetVocalTrack()) {
    hit ? track->HitTambourineGem(gem) : track->MissTambourineGem(gem, struck);
  }
}

void Tambourine::EndMissedRun() {
  if (std::exchange(mMissedInARow, 0) >= kPassedGemsForHelp) mPlayer.PopupHelp("tambourine", false);
}

void Tambourine::OnRemoteSucceeding(bool succeeding, int percentage) {
  mSucceeding = succeeding;
  DuviTrack* track = mPlayer.GetDuviTrack();
  if (track && succeeding) track->SoloHit(std::clamp(percentage, 0, kFullPercentage));
}

void Tambourine::OnRemoteSectionEnd(int percentage, int gems) {
  EndSection(std::clamp(percentage, 0, kFullPercentage), std::clamp(gems, 0, mSection.gems));
  // It may have come before the phrase ended here.
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->SetTambourine(false);
}

// The chart's cues

void Tambourine::OnMidiParser(DataArray* msg) {
  const bool isGem =
      msg->Size() > Message::kFirstArg && Message(msg)[0] == Symbol("tambourine_gem");
  VocalTrackDir* lane = mPlayer.Lane();
  if (isGem && lane && TheGameMode->Rules().hasTrack) lane->TambourineNote();
}

void Tambourine::Play(Symbol kind) {
  mPercussion.reset();
  const bool struck = kind == Symbol("tambourine_gem");
  if (!struck && kind != Symbol("tambourine_implicit")) return;
  const Sequence* cue = TheSynth->Find<Sequence>(struck ? "percussion.cue" : "percussion1.cue");
  if (!cue) return;
  mPercussion.reset(dynamic_cast<Sequence*>(Vtn::Object::NewObject(cue->ClassName()).release()));
  mPercussion->Copy(cue, Vtn::Object::kCopyDeep);
  mPercussion->Faders().Add(mFader.get());
  mPercussion->Play();
}

void Tambourine::Silence() { mFader->SetVal(kSilentDb); }
