#include "game/vocals/player/MicFx.h"

#include <utility>

#include "engine/math/Scalar.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/ObjectDir.h"
#include "engine/synth/mic/MicWii.h"
#include "engine/synth/sequence/FxSend.h"
#include "game/hud/widgets/SceneEvents.h"

MicFx::MicFx() { mScene.LoadFile(FilePath(".", "sfx/mic_fx.vesk"), true); }

FxSend* MicFx::GetFxSend() const {
  return mScene ? mScene->Find<FxSend>("mic.send", false) : nullptr;
}

void MicFx::Restart(Mic* mic) {
  mTempo = kNoTempo;
  SetMicSpecialFx(false, false);
  Poll(mic, false);
}

void MicFx::Poll(Mic* mic, bool deploying) {
  mReverb.Set(deploying);
  if (!mic) return;
  auto* monitor = dynamic_cast<MicWii*>(mic);
  if (monitor && monitor->GetFX() != deploying) monitor->SetFX(deploying);
  mSpecial = deploying;
}

void MicFx::SetMicSpecialFx(bool special, bool deploy) {
  if (special == mSpecial && deploy == mDeploy) return;
  mSpecial = special;
  mDeploy = deploy;
  if (!mScene) return;
  for (FxSend* send : ObjDirItr<FxSend>(mScene, true)) {
    if (send->Name().find("special") != String::npos) send->SetInputGain(special ? 0 : kSilentDb);
  }
  FireRequired(*mScene, deploy ? "deploy_start.trig" : "deploy_stop.trig");
}

void MicFx::SetMicFxTempo(float bpm) {
  if (std::exchange(mTempo, bpm) == bpm) return;
  for (FxSend* send : ObjDirItr<FxSend>(mScene, true)) {
    if (send->FindProperty("tempo_sync").value_or(0).Bool()) send->SetProperty("tempo", bpm);
  }
}
