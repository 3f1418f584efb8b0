#include "game/net/voice/TalkMic.h"

#include "engine/os/input/Joypad.h"
#include "engine/os/user/User.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/MicWii.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr uint32_t kTalkButtons = ButtonBit(kPadL2) | ButtonBit(kPadR2);
constexpr int kNobody = -1;

bool IsInSong() { return TheNetSession->GetState() != NetSession::kIdle; }

}  // namespace

bool TalkMic::IsPressingToTalk(int player) {
  const JoypadData* pad = JoypadGetData(player);
  return pad && (pad->Buttons() & kTalkButtons);
}

void TalkMic::Poll() {
  // The end of a song, or a player who joins, turns microphones off; the talker's comes on again.
  const bool goesOn = mMic && mMic->IsRunning() && IsPressingToTalk(mPlayer);
  if (!goesOn || mInSong != IsInSong()) Close();
  if (mMic || !TheSynth) return;
  for (const User* user : TheNetSession->GetLocalPlayers()) {
    if (IsPressingToTalk(user->UserNum()) && Open(user->UserNum())) return;
  }
}

bool TalkMic::Open(int player) {
  mInSong = IsInSong();
  Mic* mic = TheSynth->GetMic(JoypadGetUsersPadNum(player));
  if (!mic) return false;
  if (!mic->IsRunning()) {
    if (mInSong) return false;
    if (mic->GetType() == Mic::kDisconnected && !LendSpare(player)) mic = FindAnyMic();
    if (!mic) return false;
  }
  if (!mic->IsRunning()) {
    mic->Start();
    mTurnedOn = true;
  }
  mMic = mic;
  mPlayer = player;
  return true;
}

bool TalkMic::LendSpare(int player) {
  mSpare = MicWii::FindFree();
  if (mSpare) TheSynth->AssignUSBMic(*mSpare, player);
  return mSpare.has_value();
}

Mic* TalkMic::FindAnyMic() {
  for (int slot = 0; slot < TheSynth->GetNumMics(); ++slot) {
    Mic* mic = TheSynth->GetMic(slot);
    if (mic && mic->GetType() != Mic::kDisconnected) return mic;
  }
  return nullptr;
}

void TalkMic::Close() {
  if (!mMic) return;
  if (std::exchange(mTurnedOn, false)) mMic->Stop();
  // Somebody who sings may have got it in the meantime.
  if (mSpare && static_cast<MicWii*>(mMic)->GetAssignedPad() == *mSpare) {
    TheSynth->AssignUSBMic(*mSpare, kNobody);
  }
  mSpare.reset();
  mMic = nullptr;
}

std::span<const int16_t> TalkMic::GetBuf() const {
  return mMic ? mMic->GetBuf() : std::span<const int16_t>();
}

int TalkMic::GetSampleRate() const { return mMic ? mMic->GetSampleRate() : MicWii::kSampleRate; }
