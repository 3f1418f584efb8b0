#include "game/play/gems/GuitarFx.h"

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/synth/sequence/FxSend.h"
#include "engine/synth/voice/WiiFX.h"
#include "engine/system/Debug.h"
#include "game/play/session/Game.h"

namespace {

/// How long the switch must rest, so that sweeping it does not set up each effect on the way.
constexpr int kSwitchSettlePolls = 15;

/// `params` is (send-name ((property value) ...)).
void Tune(FxSend& send, const DataArray* params) {
  const DataArray* pairs = params && params->Size() > 1 ? params->Node(1).LiteralArray() : nullptr;
  if (!pairs) return;
  for (const DataNode& node : pairs->Nodes()) {
    const DataArrayPtr pair = node.Array(pairs);
    send.SetProperty(pair->Sym(0), pair->Node(1));
  }
}

}  // namespace

GuitarFx::~GuitarFx() = default;

void GuitarFx::Load(DataArray* fxParams) {
  if (TrackTypeToControllerType(mTrackType) != kControllerGuitar) return;
  mParams = fxParams ? fxParams->FindArray(TrackTypeToSym(mTrackType), false) : nullptr;
  const char* scene = mTrackType == kTrackBass ? "sfx/bass_fx.vesk" : "sfx/guitar_fx.vesk";
  mScene.LoadFile(FilePath(".", scene), true);
}

void GuitarFx::PostLoad() {
  if (!mScene) return;
  for (const char* name : {"fx_reset.trig", "gains_off.trig", "reverb_off.trig"}) {
    if (EventTrigger* trigger = mScene->Find<EventTrigger>(name)) trigger->Trigger();
  }
  if (!mParams) return;
  // The parameters may come from a song pack.
  const DataErrorTrap trap;
  for (FxSend* send : ObjDirItr<FxSend>(mScene, true)) {
    Tune(*send, mParams->FindArray(Symbol(send->Name()), false));
  }
  if (trap.Failed()) Warn("Bad fx_params: %s", trap.Error());
}

FxSend* GuitarFx::GetFxSend() const {
  for (FxSend* send : ObjDirItr<FxSend>(mScene, true)) {
    if (send->Stage() == 0) return send;
  }
  return nullptr;
}

void GuitarFx::Start(FXCore core, int effect) {
  mCore = core;
  ApplyEffect(effect);
}

void GuitarFx::ApplyEffect(int effect) {
  TheWiiFX->SetFX(mCore, effect);
  mAppliedEffect = mWantedEffect = effect;
}

void GuitarFx::Poll(int track, int effect, bool deploying, bool solo) {
  PollEffect(effect);
  mReverb.Set(deploying);
  const bool routed = deploying || solo;
  if (std::exchange(mRouted, routed) != routed) TheGame->GetAudio()->SetFX(track, mCore, routed);
}

void GuitarFx::PollEffect(int effect) {
  if (std::exchange(mWantedEffect, effect) != effect) mSettlePolls = kSwitchSettlePolls;
  if (mSettlePolls > 0) {
    --mSettlePolls;
  } else if (effect != mAppliedEffect) {
    ApplyEffect(effect);
  }
}
