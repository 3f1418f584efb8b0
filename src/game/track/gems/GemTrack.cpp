// The set-up and the events of play. GemTrackLayout.cpp lays out bar lines, fills and solos.

#include "game/track/gems/GemTrack.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/Debug.h"
#include "game/band/profile/GameplayOptions.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/SongClock.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemManager.h"

GemTrack::GemTrack(int player, Symbol type) : Track(player, type) {}

GemTrack::~GemTrack() = default;

DataNode GemTrack::Handle(DataArray* msg, bool warn) {
  static const MessageTable<GemTrack> kMessages{
      {"on_miss_phrase", &GemTrack::OnMissPhrase},
      {"set_bonus_gems", &GemTrack::SetBonusGems},
      {"get_smasher", &GemTrack::GetSmasher},
      {"enable_slot", &GemTrack::EnableSlot},
      {"disable_slot", &GemTrack::DisableSlot},
      {"update_gems", &GemTrack::UpdateGems},
      {"set_gems_enabled", &GemTrack::SetGemsEnabled},
      {"handle_new_song", &GemTrack::HandleNewSong},
      {"lefty", &GemTrack::Lefty},
      {"next_kick_ms", &GemTrack::NextKickNoteMs},
  };
  return kMessages.Dispatch<Track>(*this, msg, warn);
}

// Set-up

RndDir* GemTrack::GetDir() const { return mDir; }

DuviTrack* GemTrack::GetDuviTrack() const { return mDir; }

void GemTrack::SetDir(RndDir* dir) {
  auto* scene = dynamic_cast<GemTrackDir*>(dir);
  if (dir && !scene) Warn("%s is not the scene of a gem track", PathName(dir));
  if (!scene || scene != mDir) mGemManager.reset();
  mDir = scene;
  if (!scene) return;
  scene->Enter();
  scene->SetShowing(true);
  Init();
}

void GemTrack::Init() {
  if (!mDir) return;
  ReadLefty();
  GetTrackConfig().SetTrackNum(TheGameConfig->GetTrackNum(GetPlayerNum()));
  mDir->SetPanelTrackCount(GetTrackConfig().NumTracks());
  HandleNewSong();
}

void GemTrack::HandleNewSong() {
  if (HasScene()) {
    mGemManager->SetupGems(0);
  } else if (mDir) {
    mGemManager = std::make_unique<GemManager>(GetTrackConfig(), mDir);
  }
}

void GemTrack::ReadLefty() {
  DuviUser* user = GetDuviUser();
  GetTrackConfig().SetLefty(user && user->GetGameplayOptions()->GetLefty());
}

void GemTrack::UpdateLeftyFlip() {
  ReadLefty();
  if (HasScene()) mGemManager->UpdateLeftyFlip();
  mResetFills = true;
}

void GemTrack::Poll(float ms) {
  Track::Poll(ms);
  if (!HasScene()) return;
  mGemManager->Poll(ms, mPlayerState);
  LayOutTo(MsToTickI(ms + kMsPerSecond * mDir->TopSeconds()));
}

void GemTrack::Jump(float ms) {
  if (!HasScene()) return;
  mGemManager->Jump(ms);
  RebuildBeatsAt(ms);
  if (ms > 0) return;
  mDir->ClearAllWidgets();
  mGemManager->SetGemsEnabled(0);
}

// What the player does

bool GemTrack::IsKick(int gem) const {
  return GetTrackConfig().IsDrumTrack() && mGemManager->GetSlotsForGem(gem) & SlotBit(kKickSlot);
}

void GemTrack::See(float, int gem) {
  if (HasScene() && IsKick(gem)) mDir->SeeKick();
}

void GemTrack::Hit(float ms, int gem, int flags) {
  if (!HasScene()) return;
  mGemManager->Hit(ms, gem, flags);
  if (IsKick(gem)) mDir->KickHit();
}

void GemTrack::Miss(float ms, int gem, int slot) {
  if (HasScene()) mGemManager->Miss(ms, gem, slot);
}

void GemTrack::Pass(int gem) {
  if (!HasScene()) return;
  mGemManager->Pass(gem);
  mDir->GemPass(gem, mGemManager->GetSlotsForGem(gem));
}

void GemTrack::Ignore(int gem) {
  if (HasScene()) mGemManager->Ignore(gem);
}

void GemTrack::ReleaseGem(float ms, int gem) {
  if (HasScene()) mGemManager->Released(ms, gem);
}

void GemTrack::SetInCoda(bool inCoda) {
  if (HasScene()) mGemManager->SetInCoda(inCoda);
}

void GemTrack::OnMissPhrase(int phrase) {
  if (!HasScene()) return;
  mGemManager->OnMissPhrase(phrase);
  mDir->SpotlightFail(true);
}

void GemTrack::UpdateEffects(int effect) {
  if (mDir) mDir->OnUpdateFx(effect);
}

// Gems and lanes

void GemTrack::SetGemsEnabled(float ms) {
  if (HasScene()) mGemManager->SetGemsEnabled(ms);
}

void GemTrack::SetGemsEnabledByPlayer() {
  if (const Player* player = GetPlayer()) SetGemsEnabled(player->GetEnableMs());
}

void GemTrack::SetBonusGems(bool on) {
  if (!HasScene()) return;
  auto* mask = mDir->GetObj<TrackWidget>("unison_mask.wid");
  if (on && mask) mask->Clear();
  mGemManager->UpdateGemStates();
}

void GemTrack::UpdateGems() {
  if (!HasScene()) return;
  mGemManager->UpdateGemStates();
  UpdateFills();
}

void GemTrack::SetSlotEnabled(int slot, bool enabled) {
  if (!HasScene()) return;
  if (enabled) {
    mGemManager->EnableSlot(slot);
  } else {
    mGemManager->DisableSlot(slot);
  }
  for (GameGem& note : TheSongDB->GetGemList(GetTrackConfig().TrackNum())->Gems()) {
    if (note.LowestSlot() == slot) note.players = enabled ? 0 : GameGem::kNoPlayers;
  }
}

float GemTrack::NextKickNoteMs() const {
  if (!GetTrackConfig().IsDrumTrack()) return kNoKickNote;
  const float now = SongClockMs();
  const std::span<const GameGem> notes = TheSongDB->GetGems(GetTrackConfig().TrackNum());
  const auto kick =
      std::find_if(std::ranges::lower_bound(notes, now, {}, &GameGem::ms), notes.end(),
                   [](const GameGem& note) { return note.HasSlot(kKickSlot); });
  return kick == notes.end() ? kNoKickNote : kick->ms - now;
}

Vtn::Object* GemTrack::GetSmasher(int slot) const {
  return HasScene() ? mGemManager->GetSmasherObj(slot) : nullptr;
}

void GemTrack::SetSmasherGlowing(int slot, bool glowing) {
  if (HasScene()) mGemManager->SetSmasherGlowing(slot, glowing);
}

void GemTrack::PopSmasher(int slot) {
  if (HasScene()) mGemManager->PopSmasher(slot);
}
