#pragma once

#include "engine/obj/ObjDirPtr.h"
#include "game/play/player/DeployReverb.h"

class FxSend;
class Mic;

/// The effects on a singer's own voice in the speakers. A vocal player owns it.
class MicFx {
 public:
  /// Starts to load the scene of the effects.
  MicFx();

  /// Waits for the scene. Null when it has no send for the microphone.
  FxSend* GetFxSend() const;
  void Restart(Mic* mic);
  /// While the singer deploys, the voice has reverb. `mic` is null when it is to stay dry.
  void Poll(Mic* mic, bool deploying);
  /// Of the sends that follow the song, in beats a minute.
  void SetMicFxTempo(float bpm);

 private:
  static constexpr float kNoTempo = -1;

  void SetMicSpecialFx(bool special, bool deploy);

  ObjDirPtr<ObjectDir> mScene;
  DeployReverb mReverb;
  bool mSpecial = false;
  bool mDeploy = false;
  float mTempo = kNoTempo;
};
