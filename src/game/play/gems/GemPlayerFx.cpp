// Guitar effects, and the pitch shift of practice.

#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/synth/sequence/FxSendKinds.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/data/DataContext.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameMode.h"
#include "game/band/users/DuviUser.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/gems/GuitarFx.h"
#include "game/track/gems/GemTrack.h"

namespace {

bool ModeHasGuitarFx() {
  return !TheGameMode->Rules().practiceModeFx && !TheGameMode->Rules().disableGuitarFx;
}

std::list<int> ChannelsOf(const MasterAudio& audio, int track) {
  std::list<int> channels;
  audio.FillChannelList(channels, track);
  return channels;
}

}  // namespace

void GemPlayer::CreateGuitarFx(DataArray* songAudio) {
  mEffect = GuitarFx::kDefaultEffect;
  if (GetTrackType() != kTrackGuitar || !ModeHasGuitarFx()) return;
  mGuitarFx = std::make_unique<GuitarFx>(kTrackGuitar);
  mGuitarFx->Load(songAudio->FindArray("fx_params", false));
  SetGuitarFx();
}

void GemPlayer::AttachSends() {
  FxSend* send = nullptr;
  if (mGuitarFx) {
    mGuitarFx->PostLoad();
    mGuitarFx->Start(Audio().GetFXCore(GetTrackNum()), mEffect);
    send = mGuitarFx->GetFxSend();
  } else if (!ModeHasGuitarFx() && !TheGameMode->Rules().isTutorial) {
    send = GetPitchShift();
  }
  Stream* stream = Audio().GetStream();
  if (!send || !stream) return;
  for (const int channel : ChannelsOf(Audio(), GetTrackNum())) stream->SetFXSend(channel, send);
}

void GemPlayer::PollGuitarFx() {
  if (!mGuitarFx) return;
  SetGuitarFx();
  if (TheGameMode->Rules().isJukebox) return;
  static const Symbol kForce("force_guitar_fx");
  const bool forced = DataVariable(kForce).Int() > 0;
  mGuitarFx->Poll(GetTrackNum(), mEffect, forced || IsDeployingDuviEnergy(),
                  forced || SoloActive());
}

void GemPlayer::SetGuitarFx() {
  if (IsNet() || HasLeft() || ThePlatformMgr->IsGuideShowing()) return;
  const int position = controllers::GetFxSwitchPosition(GetUser()->GetPadNum());
  if (position == -1 || std::exchange(mEffectsSwitch, position) == position) return;
  ChooseGuitarFx(position);
}

void GemPlayer::StepGuitarFx(int step) {
  constexpr int kCount = GuitarFx::kNumEffects;
  if (mGuitarFx) ChooseGuitarFx(((mEffect + step) % kCount + kCount) % kCount);
}

void GemPlayer::ChooseGuitarFx(int effect) {
  if (effect == mEffect) return;
  LocalSetGuitarFx(effect);
  HandleType(Message("send_guitar_fx", effect));
}

void GemPlayer::LocalSetGuitarFx(int effect) {
  if (effect < 0 || effect >= GuitarFx::kNumEffects || effect == mEffect) return;
  mEffect = effect;
  if (mTrack && !IsNet()) mTrack->UpdateEffects(effect);
}

FxSend* GemPlayer::GetPitchShift() {
  if (!mPitchShift) {
    mPitchShift = Vtn::Object::New<FxSendPitchShift>();
    mPitchShift->SetStage(1);
    mPitchShift->SetChannels(kSendPlayerChannels);
  }
  return mPitchShift.get();
}

void GemPlayer::SetPitchShiftRatio(float ratio) {
  Stream* stream = Audio().GetStream();
  if (!stream) return;
  for (int channel = 0; channel < stream->GetNumChanParams(); ++channel) {
    stream->SetVolume(channel, ratio == 1 ? 0 : kSilentDb);
  }
  for (const int channel : ChannelsOf(Audio(), GetTrackNum())) {
    stream->SetPitchShift(channel, true);
    stream->SetVolume(channel, 0);
  }
}
