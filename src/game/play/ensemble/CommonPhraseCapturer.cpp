#include "game/play/ensemble/CommonPhraseCapturer.h"

#include <bit>
#include <utility>

#include "engine/beatmatch/chart/GameGem.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"

namespace {

constexpr int kNoPhraseID = -1;

CommonPhraseCapturer::TrackMask TrackBit(int track) { return SlotBit(track); }

bool IsPhrase(int phrase) {
  return phrase >= 0 && phrase < std::ssize(TheSongDB->GetSpotlightPhraseInfo());
}

/// kNoPhraseID also beyond the ends of the track.
int PhraseOfGem(int track, int gem) {
  const auto& phrases = TheSongDB->GetPhraseIDs(track);
  return gem >= 0 && gem < std::ssize(phrases) ? phrases[gem] : kNoPhraseID;
}

}  // namespace

void CommonPhraseCapturer::Reset() {
  *this = {};
  for (const Player* player : TheGame->GetActivePlayers()) {
    if (player->HasLeft()) mExcludedTracks |= TrackBit(player->GetTrackNum());
  }
}

CommonPhraseCapturer::PhraseState& CommonPhraseCapturer::StateOf(int phrase) {
  if (phrase >= std::ssize(mPhrases)) mPhrases.resize(phrase + 1);
  return mPhrases[phrase];
}

CommonPhraseCapturer::TrackMask CommonPhraseCapturer::PlayingTracks(int phrase) const {
  return IsPhrase(phrase) ? TheSongDB->GetSpotlightPhraseInfo()[phrase] & ~mExcludedTracks : 0;
}

CommonPhraseCapturer::TrackMask CommonPhraseCapturer::ComputeTracks(int phrase, int track) const {
  return TheGameMode->Rules().isDuviArrangement ? PlayingTracks(phrase) : TrackBit(track);
}

bool CommonPhraseCapturer::IsUnisonPhrase(int phrase) const {
  return TheGameMode->Rules().isDuviArrangement && TheDuviUserMgr->IsMultiplayerGame() &&
         std::popcount(PlayingTracks(phrase)) >= 2;
}

bool CommonPhraseCapturer::DidTrackFail(int phrase, int track) const {
  return phrase >= 0 && phrase < std::ssize(mPhrases) &&
         (mPhrases[phrase].failedTracks & TrackBit(track));
}

void CommonPhraseCapturer::HandlePhraseNote(GemPlayer* player, int track, int gem, bool hit) {
  const int phrase = PhraseOfGem(track, gem);
  if (phrase == kNoPhraseID) return;
  if (IsUnisonPhrase(phrase)) FollowUnison(*player, track, gem, phrase);
  if (!hit) {
    Fail(player, phrase, track);
  } else if (HasPlayedWholePhrase(player, phrase, track, gem)) {
    HitLastGem(player, phrase, track);
  }
}

void CommonPhraseCapturer::FollowUnison(const GemPlayer& player, int track, int gem, int phrase) {
  // A phrase that runs straight into the next may still hear of its last gem after that has begun.
  if (PhraseOfGem(track, gem - 1) != phrase && phrase > mUnison) StartUnison(phrase);
  // Another console has yet to say how it ended there.
  if (!player.IsNet() && PhraseOfGem(track, gem + 1) != phrase) EndTrack(phrase, track);
}

void CommonPhraseCapturer::StartUnison(int phrase) {
  EndUnison();
  mUnison = phrase;
  // Other consoles may be ahead of this one. Whoever is out may be back, but too late for it.
  mEndedTracks = StateOf(phrase).hitTracks | StateOf(phrase).failedTracks | mExcludedTracks;
  mUnisonOpen = (PlayingTracks(phrase) & ~mEndedTracks) != 0;
  auto* display = GetTrackPanelDir();
  if (mUnisonOpen && display) display->UnisonStart();
}

void CommonPhraseCapturer::EndTrack(int phrase, int track) {
  if (phrase != mUnison) return;
  mEndedTracks |= TrackBit(track);
  EndUnisonIfOver();
}

void CommonPhraseCapturer::EndUnisonIfOver() {
  if (!IsUnisonPhrase(mUnison) || (PlayingTracks(mUnison) & ~mEndedTracks) == 0) EndUnison();
}

void CommonPhraseCapturer::EndUnison() {
  if (!std::exchange(mUnisonOpen, false)) return;
  if (auto* display = GetTrackPanelDir()) display->UnisonEnd();
}

bool CommonPhraseCapturer::HasPlayedWholePhrase(const GemPlayer* player, int phrase, int track,
                                                int gem) const {
  if (DidTrackFail(phrase, track)) return false;
  while (PhraseOfGem(track, gem + 1) == phrase) ++gem;
  for (; PhraseOfGem(track, gem) == phrase; --gem) {
    const bool playable = TheSongDB->GetGem(track, gem).PlayableBy(player->GetSlot());
    if (playable && !player->HasDealtWithGem(gem)) return false;
  }
  return true;
}

void CommonPhraseCapturer::HandleVocalPhrase(Player* player, int track, int phrase, bool hit) {
  if (!IsPhrase(phrase) || !StateOf(phrase).open) return;
  if (hit) {
    HitLastGem(player, phrase, track);
  } else {
    Fail(player, phrase, track);
  }
}

void CommonPhraseCapturer::Miss(Player* player, int track, int tick) {
  const int phrase = TheSongDB->GetCommonPhraseID(track, tick);
  if (phrase != kNoPhraseID && StateOf(phrase).open) Fail(player, phrase, track);
}

void CommonPhraseCapturer::Enabled(Player* player, int track, int tick, bool enabled) {
  if (enabled) {
    mExcludedTracks &= ~TrackBit(track);
    return;
  }
  const int phrase = TheSongDB->GetCommonPhraseID(track, tick);
  if (phrase != kNoPhraseID) Fail(player, phrase, track);
  mExcludedTracks |= TrackBit(track);
  EndTrack(mUnison, track);
}

void CommonPhraseCapturer::HitLastGem(Player* player, int phrase, int track) {
  if (player->IsNet()) return;
  LocalHitLastGem(player, phrase, track);
  player->SendHitLastUnisonGemMsg(phrase, track);
}

void CommonPhraseCapturer::Fail(Player* player, int phrase, int track) {
  if (player->IsNet()) return;
  LocalFail(player, phrase, track);
  player->SendFailUnisonPhraseMsg(phrase, track);
}

void CommonPhraseCapturer::LocalHitLastGem(Player* player, int phrase, int track) {
  if (!IsPhrase(phrase) || track != player->GetTrackNum()) return;
  player->CompleteCommonPhrase(false);
  player->UnisonHit();
  if (!IsUnisonPhrase(phrase)) return;

  const TrackMask hitTracks = StateOf(phrase).hitTracks |= TrackBit(track);
  if ((PlayingTracks(phrase) & ~hitTracks) == 0) AllTracksCompletedPhrase(phrase);
  if (GetTrackPanel()) GetTrackPanel()->UnisonPlayerSuccess(player);
  if (player->IsNet()) EndTrack(phrase, track);
}

void CommonPhraseCapturer::AllTracksCompletedPhrase(int phrase) {
  for (Player* player : TheGame->GetActivePlayers()) {
    if (PlayingTracks(phrase) & TrackBit(player->GetTrackNum())) player->CompleteCommonPhrase(true);
  }
  if (GetTrackPanelDir()) GetTrackPanelDir()->UnisonSucceed();
  StateOf(phrase).open = false;
}

void CommonPhraseCapturer::LocalFail(Player* player, int phrase, int track) {
  if (!IsPhrase(phrase) || track != player->GetTrackNum()) return;
  if (ComputeTracks(phrase, track) & TrackBit(track)) player->UnisonMiss(phrase);
  StateOf(phrase).open = false;
  StateOf(phrase).failedTracks |= TrackBit(track);
  if (player->IsNet()) EndTrack(phrase, track);
}
