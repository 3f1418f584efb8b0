#include "game/track/gems/GemManager.h"

#include <algorithm>
#include <bit>

#include "engine/beatmatch/chart/FillInfo.h"
#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/math/Rotation.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/hud/widgets/SceneEvents.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/PlayerState.h"

namespace {

constexpr float kBonusBlendStep = 0.1f;

int CountGemTracks() {
  const auto isGemPlayer = [](const PlayerTrackConfig& config) {
    return config.active && config.instrument.View() != "vocals";
  };
  return static_cast<int>(
      std::ranges::count_if(TheGameConfig->GetConfigList().Configs(), isGemPlayer));
}

}  // namespace

GemManager::GemManager(const TrackConfig& config, TrackDir* dir)
    : mDir(dir),
      mConfig(config),
      mTemplate(config),
      mNowBar(NowBarDir(), config),
      mTails(nullptr, dir->Find<RndGroup>("tails.grp")),
      mTailClip(SystemConfig("track_graphics")->Find<float>("nowbar_tail_clip")) {
  mTemplate.Init(dir->Find<ObjectDir>("gem_tail"), CountGemTracks());
  SetupGems(0);
  UpdateLeftyFlip();
}

GemManager::~GemManager() = default;

Player* GemManager::GetPlayer() const { return TheGameConfig->GetPlayer(mConfig.Player()); }

// Building the gems

void GemManager::SetupGems(int startTick) {
  const bool practice = TheGameMode->Rules().isPractice;
  const float fromMs = practice ? TickToMs(TheGameConfig->PracticeRange().start) : 0;
  const float toMs = practice ? TickToMs(TheGameConfig->PracticeRange().end) : 0;
  if (practice) ClearGems();
  mHitGems.clear();
  mMissedPhrases.clear();
  mNowBar.StopBurning();
  mGems.clear();
  mBegin = mEnd = 0;

  const int bandSlot = TheDuviUserMgr->GetDuviUser(mConfig.Player())->GetSlot();
  const bool shared = !TheGameMode->Rules().separateParts;
  const std::span<const GameGem> notes = TheSongDB->GetGems(mConfig.TrackNum());
  mGems.reserve(notes.size());
  bool followsOwnNote = false;
  for (const GameGem& note : notes) {
    const float endMs = note.ignoreDuration ? note.ms : note.EndMs();
    const bool own = shared || note.PlayableBy(bandSlot);
    const bool inRange = !practice || (note.ms >= fromMs && endMs < toMs);
    const bool shows = own && inRange && note.tick >= startTick && !IsReplacedByFill(note);
    mGems.emplace_back(*this, note, shows ? note.slots : 0, note.ms / kMsPerSecond,
                       endMs / kMsPerSecond, note.noStrum && followsOwnNote);
    followsOwnNote = own;
  }
  if (practice) TheSongDB->EnableGems(mConfig.TrackNum(), fromMs, toMs);
}

/// A drummer's fills before the coda come and go with the player's energy, so their notes stay.
bool GemManager::IsReplacedByFill(const GameGem& note) const {
  if (mConfig.IsDrumTrack() && !TheSongDB->IsInCoda(note.tick)) return false;
  const FillInfo* fills = TheSongDB->GetFillInfo(mConfig.TrackNum(), note.tick);
  return fills && fills->FillAt(note.tick, false);
}

// Each frame

void GemManager::Poll(float ms, const PlayerState& state) {
  MoveWindow(ms);
  const float step = state.bonus ? kBonusBlendStep : -kBonusBlendStep;
  mBonusBlend = std::clamp(mBonusBlend + step, 0.0f, 1.0f);
  PollHitGems(ms);
  for (Gem& gem : Window()) gem.Poll(ms, state.whammy, mBonusBlend);
}

void GemManager::MoveWindow(float ms) {
  while (IsGem(mBegin) && !mGems[mBegin].OnScreen(ms)) mGems[mBegin++].RemoveRep();
  mEnd = std::max(mEnd, mBegin);
  const float top = ms / kMsPerSecond + mDir->TopSeconds();
  for (; IsGem(mEnd) && mGems[mEnd].Start() < top; ++mEnd) {
    mGems[mEnd].AddRep(mTemplate, mTails, GetTypeForGem(mEnd));
  }
}

void GemManager::PollHitGems(float ms) {
  while (!mHitGems.empty() && !mGems[mHitGems.front()].OnScreen(ms)) mHitGems.pop_front();
  const float clip = ms / kMsPerSecond + mDir->YToSeconds(mTailClip);
  for (const int index : mHitGems) {
    Gem& gem = mGems[index];
    if (!gem.OnScreen(ms) || !gem.CanBurn()) continue;
    if (gem.End() > clip) {
      gem.BurnTo(clip);
    } else {
      gem.KillDuration();
      mNowBar.StopBurning();
      gem.Release();
    }
  }
}

void GemManager::Jump(float ms) {
  for (Gem& gem : Window()) gem.RemoveRep();
  mHitGems.clear();
  mMissedPhrases.clear();
  mNowBar.Reset();

  const float bottom = ms / kMsPerSecond + mDir->BottomSeconds();
  const std::span<Gem> reached = std::span(mGems).first(mEnd);
  const auto first = std::ranges::lower_bound(reached, bottom, {}, &Gem::Start);
  std::for_each(first, reached.end(), [](Gem& gem) { gem.Reset(); });
  mBegin = mEnd = first == reached.end() ? 0 : static_cast<int>(first - reached.begin());
  Poll(ms, {});
}

// Play

void GemManager::Hit(float, int gem, int flags) {
  if (!IsGem(gem)) return;
  ReleaseHitGems();
  mGems[gem].Hit();
  mHitGems.push_back(gem);
  bool unison = false;
  if (IsSpotlightGem(gem, unison)) {
    flags |= NowBar::kSpotlightHit;
    if (!IsSpotlightGem(gem + 1, unison)) flags |= NowBar::kPhraseEndHit;
  }
  mNowBar.Hit(gem, mGems[gem].Note(), IsTom(gem), mInCoda, flags);
}

void GemManager::Miss(float ms, int, int slot) {
  if (slot == -1) return;
  Released(ms, mNowBar.BurningGem());
  mNowBar.Miss(slot);
}

void GemManager::Pass(int gem) {
  if (IsGem(gem)) mGems[gem].Miss();
}

void GemManager::Ignore(int gem) {
  if (IsGem(gem) && mGems[gem].Note().slots) mGems[gem].Miss();
}

void GemManager::Released(float ms, int index) {
  if (!IsGem(index) || !mGems[index].CanBurn()) return;
  Gem& gem = mGems[index];
  const float seconds = ms / kMsPerSecond;
  gem.Release();
  if (gem.End() > seconds) {
    gem.BurnTo(seconds);
  } else {
    gem.KillDuration();
  }
  mNowBar.StopBurning();
}

void GemManager::ReleaseHitGems() {
  for (const int index : mHitGems) {
    if (!mGems[index].CanBurn()) continue;
    mGems[index].KillDuration();
    mGems[index].Release();
  }
  mNowBar.StopBurning();
}

void GemManager::OnMissPhrase(int phrase) {
  Extent extent;
  if (TheSongDB->GetCommonPhraseExtent(mConfig.TrackNum(), phrase, extent)) {
    mMissedPhrases.push_back({extent.start, extent.end});
  }
  UpdateGemStates();
}

// The look of the gems

void GemManager::SetGemsEnabled(float ms) {
  mGemsEnabledMs = ms;
  UpdateGemStates();
}

void GemManager::UpdateGemStates() {
  for (int gem = mBegin; gem < mEnd; ++gem) {
    if (mGems[gem].IsPending()) mGems[gem].SetType(GetTypeForGem(gem));
  }
}

void GemManager::ClearGems() {
  for (Gem& gem : Window()) {
    if (gem.IsPending()) gem.RemoveAllInstances();
  }
}

void GemManager::HideGems() {
  for (Gem& gem : mGems) gem.SetType(gem_type::Invisible());
}

Symbol GemManager::GetTypeForGem(int gem) const {
  if (!IsGem(gem) || IsInvisible(gem)) return gem_type::Invisible();
  bool unison = false;
  if (!InMissedPhrase(gem) && IsSpotlightGem(gem, unison)) {
    return unison ? gem_type::Unison() : gem_type::Star();
  }
  return IsTom(gem) ? gem_type::Tom() : gem_type::Normal();
}

bool GemManager::IsInvisible(int gem) const {
  const GameGem& note = mGems[gem].Note();
  const auto* player = dynamic_cast<const GemPlayer*>(GetPlayer());
  if (player && player->IsGemIgnored(gem)) return true;
  if (TheGameMode->Rules().dontShowGemsInFills && IsInFill(note.tick)) return true;
  return mGemsEnabledMs < 0 || mGemsEnabledMs > note.ms;
}

bool GemManager::IsTom(int gem) const {
  const GameGem& note = mGems[gem].Note();
  return mConfig.IsDrumTrack() &&
         TheSongDB->IsAlternateGem(mConfig.TrackNum(), note.tick, note.LowestSlot());
}

bool GemManager::IsSpotlightGem(int gem, bool& unison) const {
  const int track = mConfig.TrackNum();
  const std::vector<int>& phrases = TheSongDB->GetPhraseIDs(track);
  if (gem < 0 || gem >= std::ssize(phrases) || phrases[gem] == -1) return false;
  const Player* player = GetPlayer();
  if (player && player->GetDuvi()->GetCommonPhraseCapturer().DidTrackFail(phrases[gem], track)) {
    return false;
  }
  const unsigned tracks = TheSongDB->GetSpotlightPhraseInfo()[phrases[gem]];
  unison = !std::has_single_bit(tracks);
  return true;
}

bool GemManager::IsInFill(int tick) const {
  const Player* player = GetPlayer();
  if (!player) return false;
  if (player->AreFillsForced()) return true;
  const FillInfo* fills = TheSongDB->GetFillInfo(mConfig.TrackNum(), tick);
  return fills && player->FillsEnabled(tick) && fills->FillAt(tick, true);
}

bool GemManager::InMissedPhrase(int gem) const {
  if (!IsGem(gem)) return false;
  const int tick = mGems[gem].Note().tick;
  return std::ranges::any_of(
      mMissedPhrases, [&](TickRange phrase) { return phrase.start <= tick && tick <= phrase.end; });
}

int GemManager::GetSlotsForGem(int gem) const { return IsGem(gem) ? mGems[gem].Slots() : 0; }

// Lanes

bool GemManager::GetGemWidget(Symbol& name, int slot, Symbol type) const {
  const DataArray* lane = mGemTypes ? mGemTypes->FindArray(slot, false) : nullptr;
  return lane && lane->FindData(type, name, false);
}

TrackWidget* GemManager::FindWidget(int slot, Symbol type) const {
  Symbol name;
  return GetGemWidget(name, slot, type) ? mDir->Parts().Find<TrackWidget>(name.View()) : nullptr;
}

Transform GemManager::MakeLaneXfm(int slot, float seconds) const {
  return {MakeRotMatrix({0, SlotRoll(slot), 0}, true), mDir->MakeWidgetXfm(slot, seconds).v};
}

void GemManager::SetSlotEnabled(int slot, bool enabled) {
  if (IsTrackSlot(slot)) mDisabledSlots[slot] = !enabled;
}

void GemManager::SetSlotRoll(int slot, float roll) {
  if (IsTrackSlot(slot)) mSlotRolls[slot] = roll;
}

void GemManager::UpdateSlotPositions() {
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    RndDir* smasher = mNowBar.FindSmasher(slot)->GetDir();
    const Transform xfm = smasher ? smasher->WorldXfm() : Transform{};
    mDir->SetSlotPosition(slot, {xfm.v.x, xfm.v.z});
    SetSlotRoll(slot, MakeEuler(xfm.m).y);
  }
}

void GemManager::UpdateLeftyFlip() {
  ClearGems();
  const std::optional<float> crashY = TakeCrash();
  Send(NowBarDir(), Message("set_lefty", mConfig.UseLeftyGems()));
  UpdateSlotPositions();
  const bool leftyDrums = mConfig.IsDrumTrack() && mConfig.UseLeftyGems();
  mGemTypes =
      SystemConfig("track_graphics", "gem", "gems", leftyDrums ? "drum_lefty" : mConfig.Type());
  if (TrackWidget* crash = crashY ? FindWidget(kCrashSlot, "crash") : nullptr) {
    Transform xfm = mDir->MakeSlotXfm(kCrashSlot);
    xfm.v.y = *crashY;
    crash->AddInstance(xfm, 0);
  }
  UpdateGemStates();
}

/// Takes the mark of a drum fill's end off the track, and tells where it was.
std::optional<float> GemManager::TakeCrash() {
  TrackWidget* crash = mConfig.IsDrumTrack() ? FindWidget(kCrashSlot, "crash") : nullptr;
  if (!crash || crash->Instances().empty()) return std::nullopt;
  const float y = crash->Instances().front().v.y;
  crash->Clear();
  return y;
}

RndDir* GemManager::NowBarDir() const {
  return mDir->Parts().Find<RndDir>(GemTrackDir::PlateName(mConfig.IsDrumTrack()));
}

Vtn::Object* GemManager::GetSmasherObj(int slot) const {
  const GemSmasher* smasher = mNowBar.FindSmasher(slot);
  return smasher ? smasher->GetDir() : nullptr;
}
