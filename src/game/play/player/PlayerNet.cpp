// What a player tells the other consoles, and what it hears from them.

#include <cmath>

#include "engine/obj/MessageTable.h"
#include "game/net/session/NetSession.h"
#include "game/play/ensemble/CommonPhraseCapturer.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/PlayMessages.h"

namespace {

/// A smaller rise of the score waits for its turn.
constexpr int kUrgentScoreRise = 20;
constexpr float kScoreSendIntervalMs = 250;

/// Rounds up, so that whoever is at the top is there on every console.
int ToFixedPoint(float value) { return static_cast<int>(std::ceil(value * 256)); }

PacketType PacketTypeFor(bool reliable) { return reliable ? kPacketReliable : kPacketUnreliable; }

/// Reads (opcode reliable [a [b [c]]]) from element `first` on.
std::pair<PlayerGameplayMsg, PacketType> ReadGameplayMsg(int sender, const DataArray* msg,
                                                         int first) {
  const auto arg = [&](int i) { return first + i < msg->Size() ? msg->Int(first + i) : 0; };
  return {PlayerGameplayMsg{sender, arg(0), arg(2), arg(3), arg(4)}, PacketTypeFor(arg(1) != 0)};
}

}  // namespace

void Player::BroadcastScore() {
  if (mIsNet || !SendsUpdates()) return;
  const int rise = GetScore() - mLastScoreSent;
  const bool urgent = rise < 0 || rise >= kUrgentScoreRise;
  if (!urgent && PollMs() - mLastScoreSendMs < kScoreSendIntervalMs) return;
  HandleType(Message("send_update_score"));
  mLastScoreSent = GetScore();
  mLastScoreSendMs = PollMs();
}

void Player::SendGameplayMsg(GameplayOpcode opcode, bool reliable, int a, int b, int c) const {
  TheNetSession->SendMsgToAll(PlayerGameplayMsg(UserNum(), opcode, a, b, c),
                              PacketTypeFor(reliable));
}

void Player::SendResultMsg(GameplayOpcode opcode) {
  if (mIsNet) return;
  mLastScoreSent = GetScore();
  SendGameplayMsg(opcode, false, GetCurrentStreak(), GetScore(), ToFixedPoint(GetRawCrowdRating()));
}

void Player::SendUpdateCrowdMsg() const {
  if (SendsUpdates()) SendGameplayMsg(kOpUpdateCrowd, false, ToFixedPoint(GetRawCrowdRating()));
}

void Player::SendFillHitMsg(int slot, int fillHits, bool inCoda) const {
  SendGameplayMsg(kOpFillHit, false, slot, fillHits, inCoda);
}

void Player::SendHitLastUnisonGemMsg(int phrase, int track) const {
  SendGameplayMsg(kOpHitLastUnisonGem, true, phrase, track);
}

void Player::SendFailUnisonPhraseMsg(int phrase, int track) const {
  SendGameplayMsg(kOpFailUnisonPhrase, true, phrase, track);
}

void Player::OnSendNetGameplayMsg(DataArray* msg) const {
  const auto [gameplayMsg, packetType] = ReadGameplayMsg(UserNum(), msg, Message::kFirstArg);
  TheNetSession->SendMsgToAll(gameplayMsg, packetType);
}

void Player::OnSendNetGameplayMsgToPlayer(DataArray* msg) const {
  const auto [gameplayMsg, packetType] = ReadGameplayMsg(UserNum(), msg, Message::kFirstArg + 1);
  TheNetSession->SendMsg(msg->Int(Message::kFirstArg), gameplayMsg, packetType);
}

void Player::OnRemoteEnabledState(EnabledState state, int tick, int userNum) {
  if (state < kPlayerEnabled || state > kPlayerDisconnected || HasLeft()) return;
  if (TheGame->IsActivePlayer(userNum)) LocalSetEnabledState(state, tick, userNum);
}

DataNode Player::HandleRemote(DataArray* msg) {
  static const MessageTable<Player> kMessages{
      {"send_net_gameplay_msg", &Player::OnSendNetGameplayMsg},
      {"send_net_gameplay_msg_to_player", &Player::OnSendNetGameplayMsgToPlayer},
      {"remote_deploy", &Player::OnRemoteDeploy},
      {"remote_stop_deploying",
       [](Player& self, bool silent) {
         if (self.mIsNet && self.mDeploying) self.StopDeployingDuviEnergy(silent, self.PollMs());
       }},
      {"remote_update_energy", &Player::SetEnergyAutomatically},
      {"remote_already_saved", &Player::RemoteAlreadySaved},
      {"remote_enabled_state", &Player::OnRemoteEnabledState},
      {"remote_hit_last_unison_gem",
       [](Player& self, int phrase, int track) {
         self.PhraseCapturer().LocalHitLastGem(&self, phrase, track);
       }},
      {"remote_fail_unison_phrase",
       [](Player& self, int phrase, int track) {
         self.PhraseCapturer().LocalFail(&self, phrase, track);
       }},
      {"remote_player_left", &Player::OnRemotePlayerLeft},
  };
  return kMessages.Dispatch(*this, msg, false);
}
