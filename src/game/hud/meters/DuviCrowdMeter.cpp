#include "game/hud/meters/DuviCrowdMeter.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr float kStartFrame = 0.5f;
constexpr float kFirstQueueFrame = 2;
/// The share of its way that a queued icon goes in a poll, and the least that it moves.
constexpr float kQueueStep = 0.1f;

float StepTowards(float frame, float target) {
  const float step = kQueueStep * std::max(std::abs(target - frame), 1.0f);
  return frame < target ? std::min(frame + step, target) : std::max(frame - step, target);
}

}  // namespace

DuviCrowdMeter::DuviCrowdMeter() { mSlotAnims.resize(kNumTrackInstruments); }

DataNode DuviCrowdMeter::Handle(DataArray* msg, bool warn) {
  using Meter = DuviCrowdMeter;
  static const MessageTable<Meter> kMessages{
      {"reset", &Meter::Reset},
      {"reset_crowd_meter", &Meter::Reset},
      {"is_enabled", [](Meter& self) { return !self.mDisabled; }},
      {"set_crowd", &Meter::SetCrowd},
      {"update_excitement", &Meter::UpdateExcitement},
      {"set_maxed", &Meter::SetMaxed},
      {"get_peak_value", &Meter::GetPeakValue},
      {"show_peak_arrow", [](Meter& self) { self.ShowPeakArrow(true); }},
      {"hide_peak_arrow", [](Meter& self) { self.ShowPeakArrow(false); }},
      {"set_val", &Meter::OnSetVal},
      {"set_player_icon_state",
       [](Meter& self, Symbol instrument, CrowdMeterState state) {
         self.SetPlayerIconState(GetTrackInstrument(instrument), state);
       }},
      {"deploy", &Meter::OnPlayer<&Meter::Deploy>},
      {"stop_deploy", &Meter::OnPlayer<&Meter::StopDeploy>},
      {"enable_player", &Meter::OnPlayer<&Meter::EnablePlayer>},
      {"disable_player", &Meter::OnPlayer<&Meter::DisablePlayer>},
      {"worst_case", &Meter::OnShowWorstCase},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool DuviCrowdMeter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Meter = DuviCrowdMeter;
  static const PropertyTable<Meter> kProperties{
      {"guitar_slot_anim", &Meter::SlotAnim<kInstGuitar>},
      {"drum_slot_anim", &Meter::SlotAnim<kInstDrum>},
      {"bass_slot_anim", &Meter::SlotAnim<kInstBass>},
      {"vocals_slot_anim", &Meter::SlotAnim<kInstVocals>},
      {"guitar", &Meter::Rating<kInstGuitar>},
      {"drum", &Meter::Rating<kInstDrum>},
      {"bass", &Meter::Rating<kInstBass>},
      {"vocals", &Meter::Rating<kInstVocals>},
      {"peak_value", &Meter::mPeakValue},
      {"value", &Meter::mValue},
      {"maxed", &Meter::mMaxed},
      {"level_colors", &Meter::mLevelColors},
      {"deployed", &Meter::mDeployCount},
      {"disabled_list", &Meter::mDisabledList},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviCrowdMeter::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* meter = dynamic_cast<const DuviCrowdMeter*>(from);
  if (!meter || type == kCopyMerge) return;
  mSlotAnims = meter->mSlotAnims;
  mPeakValue = meter->mPeakValue;
  mLevelColors = meter->mLevelColors;
}

void DuviCrowdMeter::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (!IsProxy()) {
    in >> mSlotAnims;
    mSlotAnims.resize(kNumTrackInstruments);
    if (rev >= 2) in >> mLevelColors;
  }
  if (rev >= 1) in >> mPeakValue;
  RndDir::PreLoad(in);
}

void DuviCrowdMeter::OnSetVal(DataArray* msg) {
  if (mDisabled) return;
  const TrackInstrument instrument = GetTrackInstrument(msg->ForceSym(Message::kFirstArg));
  SetVal(instrument, msg->Float(Message::kFirstArg + 1));
}

/// Spreads the icons as far as they go, to check a layout.
void DuviCrowdMeter::OnShowWorstCase() {
  SetGroupFrame(kInstGuitar, 3);
  SetGroupFrame(kInstBass, 5);
  SetGroupFrame(kInstDrum, 4);
  SetGroupFrame(kInstVocals, 0);
}

void DuviCrowdMeter::SetGroupFrame(TrackInstrument instrument, float frame) {
  const String name = MakeString("%s.grp", kTrackInstrumentNames[instrument]);
  if (auto* group = Find<RndGroup>(name, false)) group->SetFrame(frame, 1);
}

void DuviCrowdMeter::Reset() {
  mPeakQueue.clear();
  FindObjects();
  for (CrowdMeterIcon* icon : mIcons) {
    if (icon) icon->ArrowShow(true);
  }
  ShowPeakArrow(false);
  for (TrackInstrument instrument : kTrackInstruments) SetGroupFrame(instrument, kStartFrame);
}

void DuviCrowdMeter::FindObjects() {
  if (mIcons.empty()) {
    for (const char* name : kTrackInstrumentNames) {
      mIcons.push_back(Find<CrowdMeterIcon>(name, false));
    }
  }
  mParts.BindOptional(mDeployTrig, "duvi_energy_deploy.trig");
  mParts.BindOptional(mStopDeployTrig, "duvi_energy_stop.trig");
  mParts.BindOptional(mDisabledStartTrig, "disabled_start.trig");
  mParts.BindOptional(mDisabledStopTrig, "disabled_stop.trig");
  mParts.BindOptional(mShowPeakArrowTrig, "show_peak_arrow.trig");
  mParts.BindOptional(mHidePeakArrowTrig, "hide_peak_arrow.trig");
  mParts.BindOptional(mMeterMat, "crowd_meter.mat");
  mParts.BindOptional(mMeterAnim, "crowd_meter.mnm");
}

void DuviCrowdMeter::Disable() {
  SetShowing(false);
  mDisabled = true;
}

// Moving the icons

void DuviCrowdMeter::Poll() {
  RndDir::Poll();
  if (mDisabled) return;
  const size_t queued = mPeakQueue.size();
  const float threshold = GetPeakValue();
  for (TrackInstrument instrument : kTrackInstruments) SlideIcon(instrument, threshold);
  MoveQueuedIcons();
  SortIcons();
  if (mPeakQueue.size() != queued) ShowPeakArrow(!mPeakQueue.empty());
}

float DuviCrowdMeter::GetPeakValue() const {
  return !mPeakQueue.empty() && std::ranges::max(mRatings) >= 1 ? mPeakValue : 1;
}

void DuviCrowdMeter::SlideIcon(TrackInstrument instrument, float threshold) {
  const bool atTop = mRatings[instrument] >= threshold;
  const auto place = std::ranges::find(mPeakQueue, instrument);
  if (atTop != (place != mPeakQueue.end())) {
    if (atTop) {
      mPeakQueue.push_back(instrument);
    } else {
      mPeakQueue.erase(place);
    }
    if (CrowdMeterIcon* icon = GetIcon(instrument)) icon->ArrowShow(!atTop);
  }
  RndGroup* slot = mSlotAnims[instrument];
  if (slot && (!atTop || slot->Frame() <= threshold)) slot->SetFrame(mRatings[instrument], 1);
}

void DuviCrowdMeter::MoveQueuedIcons() {
  for (size_t place = 0; place < mPeakQueue.size(); ++place) {
    RndGroup* slot = mSlotAnims[mPeakQueue[place]];
    const float target = kFirstQueueFrame + place;
    if (slot && slot->Frame() != target) slot->SetFrame(StepTowards(slot->Frame(), target), 1);
  }
}

/// The slot animations may change which icon lies on top.
void DuviCrowdMeter::SortIcons() {
  std::vector<RndDrawable*> draws = Draws().Objects();
  if (std::ranges::is_sorted(draws, SortDraws)) return;
  std::ranges::sort(draws, SortDraws);
  EditDraws().Assign(draws);
}

void DuviCrowdMeter::ShowPeakArrow(bool show) {
  Fire(show ? mShowPeakArrowTrig : mHidePeakArrowTrig);
}

// The band

void DuviCrowdMeter::SetCrowd(float rating) {
  if (mMeterAnim) mMeterAnim->SetFrame(rating, 1);
  UpdateExcitement();
}

void DuviCrowdMeter::UpdateExcitement() {
  if (mDisabled) return;
  SetMaxed(mExcitement == kNumLevels - 1);
  if (mMeterMat && mExcitement < mLevelColors.size()) {
    mMeterMat->SetColor(mLevelColors[mExcitement]);
  }
}

// The players

CrowdMeterIcon* DuviCrowdMeter::GetIcon(TrackInstrument instrument) const {
  return static_cast<size_t>(instrument) < mIcons.size() ? mIcons[instrument].Get() : nullptr;
}

void DuviCrowdMeter::SetPlayerIconState(TrackInstrument instrument, CrowdMeterState state) {
  if (CrowdMeterIcon* icon = GetIcon(instrument)) icon->SetState(state);
}

void DuviCrowdMeter::Deploy(TrackInstrument instrument) {
  if (mDisabled) return;
  if (mDeployCount++ == 0) Fire(mDeployTrig);
  if (CrowdMeterIcon* icon = GetIcon(instrument)) icon->Deploy();
}

void DuviCrowdMeter::StopDeploy(TrackInstrument instrument) {
  if (mDisabled) return;
  const bool wasLast = mDeployCount == 1;
  mDeployCount = std::max(mDeployCount - 1, 0);
  if (wasLast) Fire(mStopDeployTrig);
  if (CrowdMeterIcon* icon = GetIcon(instrument)) icon->StopDeploy();
}

void DuviCrowdMeter::DisablePlayer(TrackInstrument instrument) {
  if (mPlayersDisabled.none()) Fire(mDisabledStartTrig);
  mPlayersDisabled.set(instrument);
}

void DuviCrowdMeter::EnablePlayer(TrackInstrument instrument) {
  if (!mPlayersDisabled[instrument]) return;
  mPlayersDisabled.reset(instrument);
  if (mPlayersDisabled.any()) return;
  Fire(mDisabledStopTrig);
  UpdateExcitement();
}
