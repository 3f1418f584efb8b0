// What a singer hears from scripts, buttons and other consoles, and tells the last.

#include <algorithm>
#include <cmath>

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/SongClock.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/session/Game.h"
#include "game/vocals/player/VocalPlayer.h"

namespace {

constexpr JoypadButton kStrikeButton = kPadGreen;

// The recorded voice stands in for a remote singer's, and sinks with that singer's crowd meter.
constexpr float kDuckBelowCrowd = 0.33f;
constexpr float kLeastDuckDb = -6;
constexpr float kMostDuckDb = -12;

}  // namespace

DataNode VocalPlayer::Handle(DataArray* msg, bool warn) {
  constexpr auto kZero = [](VocalPlayer&) { return 0; };
  static const MessageTable<VocalPlayer> kMessages{
      {"phrase_rating_total", &VocalPlayer::mRatingSum},
      {"set_spoofed", [](VocalPlayer& self, bool on) { self.mSpoofed = on; }},
      {"auto_play", &VocalPlayer::IsAutoplay},
      {"set_auto_play", &VocalPlayer::SetAutoplay},
      {"set_tutorial_arrow", [](VocalPlayer& self, bool on) { self.mTutorialArrow = on; }},
      {"set_scream_thresholds", &VocalPlayer::SetScreamThresholds},
      {"on_new_track", &VocalPlayer::HookupTrack},
      {"on_game_over", &VocalPlayer::OnGameOver},
      {"disable_controller", &VocalPlayer::DisableController},
      {"tambourine_succeeding", [](VocalPlayer& self) { return self.mTambourine.IsSucceeding(); }},
      {"in_tambourine_phrase", &VocalPlayer::InTambourinePhrase},
      {"midi_parser",
       [](VocalPlayer& self, DataArray* cue) { self.mTambourine.OnMidiParser(cue); }},
      {"play_tambourine", [](VocalPlayer& self, Symbol kind) { self.mTambourine.Play(kind); }},
      {ButtonDownMsg::kType, &VocalPlayer::OnButtonDown},
      {ButtonUpMsg::kType, &VocalPlayer::OnButtonUp},
      // Scripts send these to every player, though only those with gems have a use for them.
      {"in_star_mode", kZero},
      {"percent_hit", kZero},
      {"fill_star_power", kZero},
      {"empty_star_power", kZero},
      {"set_star_power", kZero},
      {"set_star_power_deploy_rate", kZero},
      {"set_star_power_phrase_boost", kZero},
      {"on_downbeat", kZero},
      {"set_auto_solo", kZero},
      {"toggle_solo_quantize", kZero},
      {"on_start_starpower", kZero},
      {"on_stop_starpower", kZero},
      {"refresh_track_buttons", kZero},
  };
  const DataNode result = IsRemote() ? HandleRemote(msg) : DataNode::Unhandled();
  return result.IsUnhandled() ? kMessages.Dispatch<Player>(*this, msg, warn) : result;
}

// Buttons

void VocalPlayer::OnButtonDown(const ButtonDownMsg& msg) {
  if (msg.UserNum() != UserNum()) return;
  if (msg.Button() != kStrikeButton) {
    if (VocalTrackDir* lane = Lane()) lane->OnMsg(msg);
  } else if (mButtonsEnabled && mTambourine.HasGemToJudge()) {
    const float ms = SongClockMs();
    mTambourine.Swing(MsToTickI(ms + TheGame->GetSyncOffset(PadNum())));
  }
}

void VocalPlayer::OnButtonUp(const ButtonUpMsg& msg) {
  if (VocalTrackDir* lane = Lane()) lane->OnMsg(msg);
}

// Other consoles

DataNode VocalPlayer::HandleRemote(DataArray* msg) {
  static const MessageTable<VocalPlayer> kMessages{
      {"remote_vocal_state", &VocalPlayer::RemoteVocalState},
      {"remote_phrase_over", [](VocalPlayer& self) { self.mRemote.meter = 0; }},
      {"remote_hit", [](VocalPlayer& self) { self.SetAutoplay(true); }},
      {"remote_penalize", [](VocalPlayer& self) { self.SetAutoplay(false); }},
      {"remote_tambourine_succeeding",
       [](VocalPlayer& self, bool succeeding, int percentage) {
         self.mTambourine.OnRemoteSucceeding(succeeding, percentage);
       }},
      {"remote_solo_end", [](VocalPlayer& self, int percentage,
                             int gems) { self.mTambourine.OnRemoteSectionEnd(percentage, gems); }},
      {"remote_score_phrase",
       [](VocalPlayer& self, int rating, bool unison) {
         self.LocalScorePhrase(std::clamp(rating, kUnrated, VocalRules::kBestRating), unison);
       }},
      {"remote_hit_last_coda_gem", &VocalPlayer::LocalHitCoda},
      {"remote_blow_coda",
       [](VocalPlayer& self) { self.GetDuvi()->LocalBlowCoda(self.UserNum()); }},
      {"remote_vocal_energy", &VocalPlayer::LocalEndgameEnergy},
  };
  return kMessages.Dispatch(*this, msg, false);
}

void VocalPlayer::SendVocalState(float ms) {
  const float meter = FramePhraseMeterFrac();
  if (IsNet() || (ms < mNextSendMs && meter < 1)) return;
  const float detune =
      std::clamp(mFrame.pitch - mFrame.targetPitch, -mRules.maxDetune, mRules.maxDetune);
  const bool speaking = mFrame.style == kDisplayUnpitched && mFrame.IsAudible();
  HandleType(Message("send_vocal_state", detune, mFrame.pitch != 0 || speaking, meter));
  mNextSendMs = ms + mRules.packetPeriodMs;
}

void VocalPlayer::RemoteVocalState(float detune, bool singing, float meter) {
  if (!std::isfinite(detune) || !std::isfinite(meter)) return;
  mRemote = {.singing = singing,
             .detune = singing ? std::clamp(detune, -mRules.maxDetune, mRules.maxDetune) : 0,
             .meter = std::clamp(meter, 0.0f, 1.0f)};
  // A rescue or another attempt moves the crowd without a word of it from there.
  if (!TheGameMode->Rules().isH2HArrangement) Audio().SetVocalDuckFader(RemoteVocalVolume());
}

float VocalPlayer::RemoteVocalVolume() const {
  const float crowd = Crowd().GetDisplayValue();
  if (crowd > kDuckBelowCrowd) return 0;
  return crowd > 0 ? Interp(kMostDuckDb, kLeastDuckDb, crowd / kDuckBelowCrowd) : kSilentDb;
}
