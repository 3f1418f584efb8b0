// All that scrolls besides the gems. It is laid out at the far end, half a beat at a time.

#include "engine/beatmatch/chart/FillInfo.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/SongClock.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/hud/widgets/SceneEvents.h"
#include "game/play/player/Player.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemManager.h"
#include "game/track/gems/GemTrack.h"

namespace {

constexpr int kStepTicks = kTicksPerBeat / 2;

float SecondsAt(int tick) { return TickToSeconds(static_cast<float>(tick)); }

}  // namespace

void GemTrack::RebuildBeats() {
  if (mDir) RebuildBeatsAt(SongClockMs());
}

void GemTrack::RebuildBeatsAt(float ms) {
  mLastBeatTick = std::max(MsToTickI(ms + kMsPerSecond * mDir->BottomSeconds()), -1);
}

void GemTrack::LayOutTo(int topTick) {
  if (topTick < mLastBeatTick) RebuildBeats();
  if (topTick <= mLastBeatTick) return;
  const int first = (mLastBeatTick + kStepTicks) / kStepTicks * kStepTicks;
  for (int tick = first; tick <= topTick; tick += kStepTicks) LayOutStep(tick);
  mLastBeatTick = topTick;
}

void GemTrack::LayOutStep(int tick) {
  const FillInfo* fills = TheSongDB->GetFillInfo(GetTrackConfig().TrackNum(), tick);
  const bool codaFill = fills && TheSongDB->IsInCoda(tick) && fills->FillAt(tick, true);
  if (!codaFill) DrawBarLine(tick);
  DrawFill(fills, tick, kStepTicks);
  DrawSolo(tick);
  DrawFinishLines(tick);
}

void GemTrack::AddMarker(std::string_view widgetName, float seconds) {
  auto* widget = mDir->Parts().Find<TrackWidget>(widgetName);
  if (widget) widget->AddInstance(mDir->MakeSecondsXfm(seconds), 0);
}

void GemTrack::DrawBarLine(int tick) {
  const MBT position = TheSongDB->GetMBT(tick);
  const char* onBeat = position.beat != 0 ? "bar_beat.wid" : "bar_measure.wid";
  AddMarker(position.tick != 0 ? "bar_half_beat.wid" : onBeat, SecondsAt(tick));
}

void GemTrack::DrawSolo(int tick) {
  int start = 0;
  int end = 0;
  const int track = GetTrackConfig().TrackNum();
  if (!TheSongDB->GetPhraseExtents(kSoloPhrase, track, tick, start, end)) return;
  auto* mask = mDir->Parts().Find<TrackWidget>("guitar_solo_mask.wid");
  if (!mask || (tick - kStepTicks >= start && !mask->Instances().empty())) return;
  const float seconds = SecondsAt(end) - SecondsAt(start);
  Transform xfm = mDir->MakeSecondsXfm(SecondsAt(start));
  xfm.m.y.y = mDir->SecondsToY(seconds);
  mask->AddInstance(xfm, seconds);
}

void GemTrack::DrawFinishLines(int tick) {
  const int next = tick + kStepTicks;
  const int coda = TheSongDB->GetCodaStartTick();
  if (tick <= coda && coda < next) AddMarker("finish_line.wid", SecondsAt(coda));
  if (!TheGameMode->Rules().renderPracticeLoop) return;
  const Extent range = TheGameConfig->PracticeRange();
  for (const int edge : {range.start, range.end}) {
    if (tick <= edge && edge < next) AddMarker("finish_line.wid", SecondsAt(edge));
  }
}

// Fills

void GemTrack::DrawFill(const FillInfo* fills, int tick, int step) {
  const int next = tick + step;
  FillExtent fill;
  if (!fills || !(fills->FillAt(tick, fill, true) || fills->FillAt(next, fill, true))) return;
  const Player* player = GetPlayer();
  if (!player || !player->FillsEnabled(fill.start)) return;

  const bool drumFill = GetTrackConfig().IsDrumTrack() && !TheSongDB->IsInCoda(next);
  if (fill.start < next && (fill.start >= tick || mResetFills)) {
    RestartFillEffects(drumFill);
    DrawFillLanes(fill, fills->LanesAt(fill.start));
    mResetFills = false;
  }
  if (!drumFill || fill.end <= tick || fill.end > next) return;
  if (TrackWidget* crash = mGemManager->FindWidget(kCrashSlot, "crash")) {
    crash->AddInstance(mDir->MakeWidgetXfm(kCrashSlot, SecondsAt(fill.end)), 0);
  }
}

void GemTrack::RestartFillEffects(bool drumFill) {
  if (!drumFill) return mDir->ResetCoda();
  mDir->ResetDrumFill();
  if (TheGameMode->Rules().isDrumTrainer) {
    Fire(mDir->GetObj<EventTrigger>("set_drum_fill_complete.trig"));
  }
}

void GemTrack::DrawFillLanes(const FillExtent& fill, int lanes) {
  const float start = SecondsAt(fill.start);
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    TrackWidget* lane = lanes & SlotBit(slot) ? mGemManager->FindWidget(slot, "mash") : nullptr;
    if (!lane) continue;
    lane->RemoveAt(start);  // It may have been laid already, and an earlier fill may still show.
    lane->AddInstance(mGemManager->MakeLaneXfm(slot, start), SecondsAt(fill.end) - start);
  }
}

void GemTrack::RemoveCrash(int tick) {
  TrackWidget* crash = HasScene() ? mGemManager->FindWidget(kCrashSlot, "crash") : nullptr;
  if (crash) crash->RemoveAt(SecondsAt(tick));
}

void GemTrack::UpdateFills() {
  if (!HasScene() || !IsDeployingOverdrive()) return;
  for (int slot = 0; slot < kNumTrackSlots; ++slot) {
    if (TrackWidget* lane = mGemManager->FindWidget(slot, "mash")) lane->Clear();
  }
  if (TrackWidget* crash = mGemManager->FindWidget(kCrashSlot, "crash")) crash->Clear();

  // The free ending needs no energy, and may be on the screen already.
  const int laidOut = mLastBeatTick + kStepTicks;
  const FillInfo* fills = TheSongDB->GetFillInfo(GetTrackConfig().TrackNum(), laidOut);
  FillExtent ending;
  if (fills && fills->FillExtentAtOrBefore(laidOut, ending) && TheSongDB->IsInCoda(ending.start)) {
    DrawFillLanes(ending, fills->LanesAt(ending.start));
  }
}
