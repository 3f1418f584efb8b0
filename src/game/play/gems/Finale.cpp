#include "game/play/gems/Finale.h"

#include <utility>

#include "engine/system/SystemConfig.h"
#include "engine/world/venue/WorldDir.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/gems/GemPlayer.h"

namespace {

/// Other consoles hear of one swing in this many of the fastest.
constexpr float kSwingsPerMessage = 4;

}  // namespace

Finale::Finale(GemPlayer& player)
    : mPlayer(player),
      mSwingMs(SystemConfig("scoring", "endgame_wii")->Find<float>("swing_delay")) {}

void Finale::Reset() {
  mSwungMs = mSentMs = {};
  mBegun = false;
}

void Finale::Begin() {
  if (TheWorld && !std::exchange(mBegun, true)) TheWorld->Handle(Message("endgame_start"), false);
}

void Finale::Swing(int lane, float ms) {
  if (mPlayer.IsNet() || !GemPlayer::IsLane(lane)) return;
  const auto isRecent = [&](float thenMs, float span) {
    return thenMs != 0 && ms <= thenMs + span;
  };
  if (isRecent(mSwungMs[lane], mSwingMs)) return;
  mSwungMs[lane] = ms;
  ShowSwing(lane);
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->ClearFinaleHelp();

  if (isRecent(mSentMs[lane], kSwingsPerMessage * mSwingMs)) return;
  mSentMs[lane] = ms;
  mPlayer.HandleType(Message("send_finale_hit", lane));
}

void Finale::ShowSwing(int lane) const {
  if (!GemPlayer::IsLane(lane) || !TheWorld) return;
  const Symbol part = TrackTypeToSym(mPlayer.GetTrackType());
  TheWorld->Handle(Message(Symbol(MakeString("endgame_swing_%s_%d", part, lane))), false);
}
