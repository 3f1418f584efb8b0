#include "game/hud/meters/DuviPowerMeter.h"

#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

/// The ready pulse takes this many beats to swell.
constexpr float kPulseLead = 0.2f;
constexpr float kOnBeatTolerance = 0.001f;

float BeatsUntilPulse(float beat) {
  const float fraction = beat - std::floor(beat);
  const float delay = (fraction <= kOnBeatTolerance ? 0 : 1 - fraction) - kPulseLead;
  return delay < 0 ? delay + 1 : delay;
}

}  // namespace

DuviPowerMeter::~DuviPowerMeter() { KillBeatTask(); }

DataNode DuviPowerMeter::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviPowerMeter> kMessages{
      {"reset", &DuviPowerMeter::Reset},
      {"set_energy", &DuviPowerMeter::SetEnergy},
      {"energy_ready", &DuviPowerMeter::EnergyReady},
      {"deploy", &DuviPowerMeter::Deploy},
      {"stop_deploy", &DuviPowerMeter::StopDeploy},
      {"energy_added", &DuviPowerMeter::EnergyAdded},
      {"set_no_overdrive", &DuviPowerMeter::SetNoOverdrive},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool DuviPowerMeter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviPowerMeter> kProperties{
      {"test_energy", &DuviPowerMeter::mTestEnergy},
      {"state", &DuviPowerMeter::mState},
      {"vocal_meter", &DuviPowerMeter::mVocalMeter},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviPowerMeter::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* meter = dynamic_cast<const DuviPowerMeter*>(from);
  if (!meter || type == kCopyMerge) return;
  mTestEnergy = meter->mTestEnergy;
  mEnergy = meter->mEnergy;
  mState = meter->mState;
  mVocalMeter = meter->mVocalMeter;
}

void DuviPowerMeter::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  in >> mTestEnergy >> mEnergy >> mState >> mVocalMeter;
  RndDir::PreLoad(in);
}

void DuviPowerMeter::SyncObjects() {
  RndDir::SyncObjects();
  mParts.BindOptional(mFillMatAnim, "duvi_meter_fill.mnm");
  mParts.BindOptional(mFillAnim, "duvi_meter_fill.anim");
  mParts.BindOptional(mExtendGroup, "extend_anim.grp");
  mParts.BindOptional(mResetTrig, "reset.trig");
  mParts.BindOptional(mReadyTrig, "be_ready.trig");
  mParts.BindOptional(mDeployingTrig, "be_deploying.trig");
  mParts.BindOptional(mFillingTrig, "be_filling.trig");
  mParts.BindOptional(mPhraseSuccessTrig, "spotlight_phrase_success.trig");
  mParts.BindOptional(mNoOverdriveTrig, "no_overdrive.trig");
  for (TrackInstrument instrument : kTrackInstruments) {
    if (mReadyCues[instrument] || !TheSynth) continue;
    mReadyCues[instrument] =
        TheSynth->Find<Sfx>(MakeString("rp_available_%s.cue", kTrackInstrumentNames[instrument]));
  }
}

void DuviPowerMeter::Reset() {
  Fire(mResetTrig);
  SetEnergy(0, "none", "guitar");
}

void DuviPowerMeter::SetEnergy(float energy, Symbol state, Symbol instrument) {
  const bool moved = energy != ShownEnergy();
  mEnergy = energy;
  if (moved) ShowEnergy();
  if (state == mState) return;
  if (state.View() == "none") StopDeploy();
  if (state.View() == "ready") EnergyReady(instrument);
  if (state.View() == "deploying") Deploy();
  mState = state;
}

float DuviPowerMeter::ShownEnergy() const {
  if (mVocalMeter && mFillMatAnim) return mFillMatAnim->Frame();
  return mFillAnim ? mFillAnim->Frame() : mEnergy;
}

void DuviPowerMeter::ShowEnergy() {
  if (mExtendGroup) mExtendGroup->SetFrame(mEnergy, 1);
}

void DuviPowerMeter::EnergyReady(Symbol instrument) {
  KillBeatTask();
  if (mReadyTrig) {
    auto task = std::make_unique<MessageTask>(mReadyTrig, Message("trigger"));
    task->SetName("meterbeattask", this);
    mBeatTask = TheTaskMgr->Start(std::move(task), kTaskBeats, BeatsUntilPulse(TheTaskMgr->Beat()));
  }
  const TrackInstrument part = GetTrackInstrument(instrument);
  const bool known = instrument.View() == kTrackInstrumentNames[part];
  if (known && mReadyCues[part]) mReadyCues[part]->Play();
}

void DuviPowerMeter::Deploy() {
  KillBeatTask();
  Fire(mDeployingTrig);
}

void DuviPowerMeter::StopDeploy() {
  KillBeatTask();
  Fire(mFillingTrig);
  ShowEnergy();
}

void DuviPowerMeter::EnergyAdded() { Fire(mPhraseSuccessTrig); }

void DuviPowerMeter::SetNoOverdrive() { Fire(mNoOverdriveTrig); }

void DuviPowerMeter::KillBeatTask() {
  if (!mBeatTask) return;
  mBeatTask->SetName("", nullptr);
  mBeatTask->Finish();
  mBeatTask = nullptr;
}
