#include "game/menus/training/trainer/DrumTrainerPanel.h"

#include <algorithm>

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemManager.h"
#include "game/track/gems/GemTrack.h"

namespace {

constexpr int kPlayedTrack = 0;
constexpr int kLibraryTrack = 1;
constexpr int kRepetitionsAhead = 4;

constexpr int kRestingBPM = 80;
constexpr int kSlowestBPM = 40;
constexpr int kFastestBPM = 200;

/// The song starts again after this many patterns or ticks, while its times are still exact.
constexpr int kMaxPatterns = 150;
constexpr int kMaxTick = 3'840'000;
/// The end of the song is kept this far off.
constexpr float kSongLeftMs = 60'000;

int CurrentTick() { return TruncateToInt(TheTaskMgr->GetSongPos().totalTick); }

int TicksPerBar(int tick) { return TheSongDB->GetBeatsPerMeasure(tick) * kTicksPerBeat; }

FillInfo& Fills() { return *TheSongDB->GetData()->GetDrumFillInfo(kPlayedTrack); }

std::span<const GameGem> PlayedGems() { return TheSongDB->GetGems(kPlayedTrack); }

std::span<const GameGem> LibraryGems() {
  if (TheSongDB->GetNumTracks() <= kLibraryTrack) return {};
  return TheSongDB->GetGems(kLibraryTrack);
}

int LastGemBefore(int tick) {
  const std::span<const GameGem> gems = PlayedGems();
  return std::ranges::lower_bound(gems, tick, {}, &GameGem::tick) - gems.begin() - 1;
}

void InsertDrumFill(int start, int end) {
  const int beats = (end - start + kTicksPerBeat - 1) / kTicksPerBeat;
  Fills().AddFill(start, beats * kTicksPerBeat);
}

int BPMToTempo(int bpm) {
  constexpr int kMicrosecondsPerMinute = 60'000'000;
  return kMicrosecondsPerMinute / bpm;
}

/// From tick 0, the tempo replaces all others.
void SetTempoFrom(int tick, int bpm) {
  auto* map = dynamic_cast<MultiTempoTempoMap*>(TheTempoMap);
  if (!map || bpm < 1) return;
  if (tick <= 0) map->WipeTempoInfoPoints(-1);
  map->AddTempoInfoPoint(std::max(tick, 0), BPMToTempo(bpm));
}

}  // namespace

DrumTrainerPanel::DrumTrainerPanel() = default;

DrumTrainerPanel::~DrumTrainerPanel() = default;

DataNode DrumTrainerPanel::Handle(DataArray* msg, bool warn) {
  using Self = DrumTrainerPanel;
  static constexpr auto kField = []<class T>(const BeatData* beat, T BeatData::*field) {
    return beat ? beat->*field : T{};
  };
  static const MessageTable<Self> kMessages{
      {"get_num_beats", [](Self& self) { return static_cast<int>(self.mBeats.size()); }},
      {"get_beat_name",
       [](Self& self, int i) { return kField(self.FindBeat(i), &BeatData::name); }},
      {"get_num_notes",
       [](Self& self, int i) { return kField(self.FindBeat(i), &BeatData::numNotes); }},
      {"get_num_fill_notes",
       [](Self& self, int i) { return kField(self.FindBeat(i), &BeatData::numFillNotes); }},
      {"slot_to_sample",
       [](Self& self, int slot) {
         return self.FindBeat(self.mCurrentBeat) ? self.CurrentBeat().SlotToSample(slot) : slot;
       }},

      {"set_has_beats", &Self::SetHasBeats},
      {"start_beat", &Self::StartBeat},
      {"encounter_gem", &Self::EncounterGem},
      {"set_bpm", &Self::SetBPM},
      {"get_tick", [](Self&) { return CurrentTick(); }},
      {"is_in_fill",
       [](Self& self, int tick) { return self.HasTrack() && Fills().FillAt(tick, false); }},
      {"set_metronome", [](Self& self, bool on) { self.mMetronome = on; }},
      {"get_metronome", &Self::mMetronome},
      {"set_drum_kit",
       [](Self& self, const DataNode& samples) {
         if (self.mPlayer) self.mPlayer->OverrideDrumSamples(samples.Array());
       }},

      {"get_track", [](Self& self) -> Vtn::Object* { return self.mTrack; }},
      {"clear_gems", &Self::ClearGems},
      {"update_track_speed", &Self::UpdateTrackSpeed},
      {"set_track_speed_0", [](Self& self, float speed) { self.mTrackSpeed0 = speed; }},
      {"set_track_speed_1", [](Self& self, float speed) { self.mTrackSpeed1 = speed; }},
      {"set_render_beat_mask", [](Self& self, bool on) { self.mRenderBeatMask = on; }},
      {"populate_tab_data", &Self::PopulateTabData},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

// The panel's life

void DrumTrainerPanel::Enter() {
  mCurrentBeat = -1;
  mTabs.emplace(*this);
  if (TheGame) {
    FindDrummer();
    SetTempoFrom(0, kRestingBPM);
    TheTaskMgr->SetSongPos({});
    mBeats =
        InitBeatData(*TheGame->GetBeatMaster()->GetMidiParserMgr()->GetEventsList(), LibraryGems());
  }
  UIPanel::Enter();
}

void DrumTrainerPanel::FindDrummer() {
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    if (user->GetTrackType() != kTrackDrum || user->GetControllerType() != kControllerDrum)
      continue;
    mPlayer = dynamic_cast<GemPlayer*>(user->GetPlayer());
    mTrack = dynamic_cast<GemTrack*>(user->GetTrack());
    UpdateFreestyle();
    return;
  }
}

void DrumTrainerPanel::Exit() {
  if (mPlayer) {
    mPlayer->ResetDrumSamples();
    mPlayer->SetFreestyleEnd(std::nullopt);
  }
  mPlayer = nullptr;
  mTrack = nullptr;
  mBeats.clear();
  mTabs.reset();
  UIPanel::Exit();
}

void DrumTrainerPanel::Poll() {
  UIPanel::Poll();
  if (!HasTrack()) return;
  TheSongDB->SetSongDurationMs(TickToMs(CurrentTick()) + kSongLeftMs);
  PollWrapping(CurrentTick());
  PollMetronome(CurrentTick());
  if (mRenderBeatMask && IsLooping()) PollBeatMask();
  if (TrackScene().GetCrashAppeared()) PollCrash(CurrentTick());
}

void DrumTrainerPanel::Draw() {
  if (mTabs) mTabs->SetLefty(mTrack && mTrack->Lefty());
  UIPanel::Draw();
  if (mTabs) mTabs->Draw();
}

const BeatData* DrumTrainerPanel::FindBeat(int beat) const {
  return beat >= 0 && beat < std::ssize(mBeats) ? &mBeats[beat] : nullptr;
}

bool DrumTrainerPanel::HasTrack() const {
  return mPlayer && mTrack && mTrack->GetTrackDir() && mTrack->GetGemManager();
}

GemTrackDir& DrumTrainerPanel::TrackScene() const { return *mTrack->GetTrackDir(); }

void DrumTrainerPanel::UpdateFreestyle() {
  if (!mPlayer) return;
  mPlayer->SetFreestyleEnd(mHasBeats ? std::optional(mPatternStartTick - kTicksPerBeat)
                                     : std::nullopt);
}

// Time

void DrumTrainerPanel::SetBPM(int bpm) {
  if (IsUp()) SetTempoFrom(CurrentTick(), bpm);
}

void DrumTrainerPanel::UpdateTrackSpeed(int beat, int bpm) {
  if (!HasTrack() || !FindBeat(beat)) return;
  const float along = static_cast<float>(bpm - kSlowestBPM) / (kFastestBPM - kSlowestBPM);
  TrackScene().SetYPerSecond(Interp(mTrackSpeed0, mTrackSpeed1, along) + mBeats[beat].trackSpeed);
}

int DrumTrainerPanel::GetHorizonBeatTick() const {
  const float topMs = TickToMs(CurrentTick()) + TrackScene().TopSeconds() * kMsPerSecond;
  return BeatToTickI(TruncateToInt(MsToBeat(topMs)) + 1);
}

int DrumTrainerPanel::BottomTick() const {
  return CurrentTick() + MsToTickI(TrackScene().BottomSeconds() * kMsPerSecond);
}

/// The first bar line that is out of sight, and leaves a bar for the count-in.
int DrumTrainerPanel::FirstFreeBarTick() const {
  const int horizon = GetHorizonBeatTick();
  const int bar = TicksPerBar(horizon);
  const MBT place = TheSongDB->GetMBT(horizon);
  int tick = horizon + bar - place.beat * kTicksPerBeat - place.tick;
  while (tick < BottomTick() + bar) tick += bar;
  return tick;
}

int DrumTrainerPanel::LoopJumpTick() const {
  const int length = CurrentBeat().Length();
  return mPatternStartTick + std::max(1, kMaxPatterns - mPatternStartTick / length) * length;
}

void DrumTrainerPanel::PollWrapping(int tick) {
  // A fill is given a beat for its crash.
  if (mHasBeats && IsLooping() &&
      tick > LoopJumpTick() + (CurrentBeat().HasFill() ? kTicksPerBeat : 0)) {
    JumpToStart();
    Handle(Message("change_bpm", 0), false);
  } else if (tick > kMaxTick) {
    JumpToStart();
  }
}

void DrumTrainerPanel::JumpToStart() {
  mLastMetronomeBeat = -1;
  const bool fillsForced = mPlayer->AreFillsForced();
  TheGame->Jump(0, true);
  TheTaskMgr->ResetTaskTime(0);
  if (mHasBeats) SetTempoFrom(0, mBPM);
  TheTaskMgr->SetSongPos({});
  mPlayer->Handle(Message("force_fill", fillsForced), true);
  mPlayer->EnableController();
}

// The loop

void DrumTrainerPanel::StartBeat(int bpm, int beat) {
  if (!HasTrack() || !FindBeat(beat) || bpm < 1) return;
  // A pattern that begins late would soon be broken off.
  if (CurrentTick() > kMaxPatterns / 2 * FindBeat(beat)->Length()) JumpToStart();
  mBPM = bpm;
  mCurrentBeat = beat;
  UpdateTrackSpeed(beat, bpm);
  SetBPM(bpm);
  TrackScene().ClearAllFillWidgets();

  mPatternStartTick = mCopyTick = FirstFreeBarTick();
  UpdateFreestyle();
  mRunEndTick = mPatternStartTick + CurrentBeat().Length();
  if (mRenderBeatMask) mPendingMaskTick = mRunEndTick;
  LoopBeat();
  mLastGemOfRun = LastGemBefore(mRunEndTick);
}

void DrumTrainerPanel::SetHasBeats(bool hasBeats) {
  mHasBeats = hasBeats;
  UpdateFreestyle();
  if (!hasBeats && HasTrack()) Fills().WipeFills(0);
}

void DrumTrainerPanel::LoopBeat() {
  CopyBeat();
  RebuildGems();
}

void DrumTrainerPanel::CopyBeat() {
  const BeatData& beat = CurrentBeat();
  if (!LibraryGems().empty()) {
    TheSongDB->GetData()->CopyGems(beat.startTick, beat.endTick, mCopyTick, 0, kRepetitionsAhead,
                                   kDifficultyEasy, kPlayedTrack, kLibraryTrack,
                                   mPlayer->UserNum());
  }
  FillExtent current;
  const bool inFill =
      mCopyTick != mPatternStartTick && Fills().FillAt(CurrentTick(), current, true);
  Fills().WipeFills(0);
  if (inFill) Fills().AddFill(current.start, current.end - current.start);
  if (!beat.HasFill()) return;
  for (int i = 0; i < kRepetitionsAhead; ++i) {
    const int start = mCopyTick + i * beat.Length();
    if (inFill && start + beat.fillStart == current.start) continue;
    InsertDrumFill(start + beat.fillStart, start + beat.fillEnd);
  }
}

void DrumTrainerPanel::RebuildGems() {
  constexpr int kJustPlayedTicks = 10;
  GemManager& track = *mTrack->GetGemManager();
  track.ClearGems();
  TheSongDB->RecalculateGemTimes();
  mPlayer->ResetGemStates(TickToMs(CurrentTick()));
  track.SetupGems(CurrentTick() + kJustPlayedTicks);

  const std::span<const GameGem> gems = PlayedGems();
  for (int gem = 0; gem < std::ssize(gems); ++gem) {
    const int tick = gems[gem].tick;
    FillExtent fill;
    const bool endsFill = Fills().FillAt(tick, fill, true) && fill.end == tick;
    if (endsFill || tick >= LoopJumpTick()) mPlayer->IgnoreGem(gem);
  }
}

void DrumTrainerPanel::EncounterGem(int gem) {
  if (!IsLooping() || gem == GemPlayer::kNoGem) return;
  if (gem <= mLastGemOfRun && !IsRunDealtWith()) return;
  if (Fills().FillAt(CurrentTick(), false)) PlayRestOfFill();
  mCopyTick += CurrentBeat().Length();
  LoopBeat();
  UpdateScore();
}

bool DrumTrainerPanel::IsRunDealtWith() const {
  if (mLastGemOfRun < 0) return false;
  const std::span<const GameGem> gems = PlayedGems();
  for (int gem = mLastGemOfRun; gem >= 0 && gems[gem].tick == gems[mLastGemOfRun].tick; --gem) {
    if (mPlayer->IsGemOpen(gem)) return false;
  }
  return true;
}

/// These gems are about to be overwritten, before the song has reached them.
void DrumTrainerPanel::PlayRestOfFill() {
  const std::span<const GameGem> gems = PlayedGems();
  for (int gem = mLastGemOfRun; gem >= 0 && gems[gem].tick >= CurrentTick(); --gem) {
    Handle(Message("drum_trainer_play_fill", gems[gem].LowestSlot()), false);
  }
}

void DrumTrainerPanel::UpdateScore() {
  // The script's answer may be to start another pattern, or to leave.
  mRunEndTick += CurrentBeat().Length();
  mLastGemOfRun = LastGemBefore(mRunEndTick);
  Handle(Message("beat_pattern_complete"), false);
}

// What goes with it

void DrumTrainerPanel::PollMetronome(int tick) {
  const int beat = TheTaskMgr->GetSongPos().beat;
  if (std::exchange(mLastMetronomeBeat, beat) == beat || !mMetronome) return;
  Handle(Message("play_metronome", beat), false);
  if (tick >= mCopyTick - TicksPerBar(tick) && tick < mCopyTick) {
    Handle(Message("play_count_in", beat), false);
  }
}

void DrumTrainerPanel::PollBeatMask() {
  if (const std::optional<int> tick = std::exchange(mPendingMaskTick, {})) AddBeatMask(*tick);
  if (BottomTick() > mLastMaskTick) AddBeatMask(mLastMaskTick + CurrentBeat().Length());
}

void DrumTrainerPanel::AddBeatMask(int tick) {
  mLastMaskTick = tick + CurrentBeat().Length();
  auto* mask = TrackScene().Parts().Find<TrackWidget>("beat_mask.wid");
  if (!mask) return;
  const float start = TickToSeconds(static_cast<float>(tick));
  const float end = TickToSeconds(static_cast<float>(mLastMaskTick));
  mask->AddInstance(TrackScene().MakeSecondsXfm(start), end - start);
}

void DrumTrainerPanel::PollCrash(int tick) {
  for (const FillExtent& fill : Fills().Fills()) {
    if (tick < fill.start || tick > fill.end || fill.end >= GetHorizonBeatTick()) continue;
    TrackScene().ClearWidgets(TickToSeconds(static_cast<float>(fill.end)), "dynamic_crash_gem.wid");
    TrackScene().ClearCrashAppeared();
  }
}

void DrumTrainerPanel::ClearGems() {
  if (!HasTrack()) return;
  mTrack->GetGemManager()->HideGems();
  TrackScene().ClearAllWidgets();
  mTrack->RebuildBeats();
}

void DrumTrainerPanel::PopulateTabData(int index, bool fill) {
  const BeatData* beat = FindBeat(index);
  if (!beat) return;
  const int start = beat->startTick;
  mTabs->Populate(LibraryGems(), fill ? start + beat->fillStart : start,
                  fill ? start + beat->fillEnd : beat->endTick);
}
