// Held notes, the whammy bar and the tilt switch.

#include <cmath>

#include "game/band/setup/GameMode.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemTrack.h"

namespace {

/// How long the bar and the frets must have rested for a whammy to be over.
constexpr float kWhammyRestMs = 500;
/// The least travel of the bar that other consoles are told of.
constexpr float kWhammySendStep = 0.16f;

}  // namespace

void GemPlayer::CheckHeldNote(float ms) {
  if (!mHeldNote) return;
  AddPoints(mHeldNote->SetHoldTime(ms), true, true, true);
  if (mHeldNote && mHeldNote->IsDone()) FinishHeldNote();
}

void GemPlayer::FinishHeldNote() {
  const std::optional<HeldNote> note = std::exchange(mHeldNote, std::nullopt);
  if (!note) return;
  mWhammy.active = false;
  Export(Message("held_note_released_callback", note->GetPointFraction()), false);
  UpdateCrowdMeter(note->GetPointFraction(), note->GemIndex());
}

void GemPlayer::ReleaseGem(int, float ms, int gem, float) {
  mLastHitMs = ms;
  if (mTrack) mTrack->ReleaseGem(ms, gem);
  if (mHeldNote && mHeldNote->GemIndex() != gem) mHeldNote.reset();
  CheckHeldNote(ms);
  FinishHeldNote();
}

void GemPlayer::FilteredWhammyBar(float value) {
  if (IsNet() || TheGameMode->Rules().isJukebox) return;
  if (CanEarnWhammyEnergy()) {
    UpdateWhammyActive(value);
  } else {
    mWhammy.active = false;
  }
  SendWhammyBar(value);
  mWhammy.value = value;
  mWhammy.valueMs = PollMs();
}

bool GemPlayer::CanEarnWhammyEnergy() const {
  if (!mHeldNote || !mWhammy.enabled) return false;
  const int phrase = TheSongDB->GetPhraseIDs(GetTrackNum())[mHeldNote->GemIndex()];
  return phrase != -1 && !PhraseCapturer().DidTrackFail(phrase, GetTrackNum());
}

void GemPlayer::UpdateWhammyActive(float value) {
  const float now = PollMs();
  const bool moving =
      std::abs(value - mWhammy.value) > mSettings.whammySpeed * std::abs(now - mWhammy.valueMs);
  if (moving) mWhammy.movedMs = now;
  mWhammy.active = moving || now - mWhammy.movedMs < mSettings.whammyTimeoutMs;

  const bool rested = now - std::max(mLastHitMs, mWhammy.movedMs) >= kWhammyRestMs;
  if (!mWhammy.active && !rested) return;
  const Message msg(mWhammy.active ? "whammy_start" : "whammy_end");
  if (TheGameMode->Rules().isTutorial) {
    Handle(msg, false);
  } else {
    HandleType(msg);
  }
}

void GemPlayer::SendWhammyBar(float value) {
  const bool restChanged = (value == 0) != (mWhammy.sentValue == 0);
  if (!restChanged && std::abs(value - mWhammy.sentValue) < kWhammySendStep) return;
  HandleType(Message("send_whammy", value));
  mWhammy.sentValue = value;
}

void GemPlayer::MercurySwitch(bool on, float) {
  if (on && mMercurySwitchEnabled && !mJustUnpaused && Behavior().tiltDeploysDuviEnergy) {
    DeployDuviEnergyIfPossible();
  }
}
