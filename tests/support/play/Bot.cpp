#include "support/play/Bot.h"

#include "engine/math/SongTime.h"
#include "game/band/users/DuviUser.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "support/audio/Singer.h"

namespace {

constexpr float kHalfFrameMs = 8;
/// A longer step of the song clock is a jump, and what lies between is not played.
constexpr float kLongestStepMs = 100;
/// A voice takes about this long to reach the game.
constexpr float kVoiceLeadMs = 30;

constexpr JoypadButton kFrets[] = {kPadGreen, kPadRed, kPadYellow, kPadBlue, kPadOrange};
constexpr JoypadButton kDrums[] = {kPadOrange, kPadRed, kPadYellow, kPadBlue, kPadGreen};

Symbol ControllerFor(TrackType part) {
  if (part == kTrackVocals) return "wii_remote";
  return part == kTrackDrum ? "wii_rodrums" : "wii_roguitar";
}

/// The crash that ends a drummer's fill may lie in a rival's turn.
bool ClosesFill(const Player& player, const GameGem& gem) {
  FillExtent fill;
  return player.GetTrackType() == kTrackDrum &&
         TheSongDB->GetFillInfo(player.GetTrackNum())->FillAt(gem.tick, fill, true) &&
         gem.tick == fill.end && player.FillsEnabled(fill.start);
}

}  // namespace

Bot::Bot(TrackType part)
    : Bot(part, [this](JoypadButton button, bool held) { mPad->Press(button, held); }) {
  mPad.emplace(ControllerFor(part));
  mPad->SetAxis(kAxisRX, -1);  // The whammy bar at rest.
}

Bot::Bot(TrackType part, Hand hand) : mPart(part), mHand(std::move(hand)) {
  if (part == kTrackVocals) mSinger = std::make_unique<Singer>();
}

Bot::~Bot() = default;

void Bot::UnplugMicrophone() {
  mIdle = true;
  mSinger.reset();
}

void Bot::SetIdle(bool idle) {
  mIdle = idle;
  if (mSinger) mSinger->Rest();
}

void Bot::Play(const Player& player) {
  const float syncOffset = mSinger ? 0 : TheGame->GetSyncOffset(player.GetUser()->GetPadNum());
  const float toMs = player.PollMs() + syncOffset + kHalfFrameMs;
  const float fromMs = std::max(std::exchange(mPlayedToMs, toMs), toMs - kLongestStepMs);
  if (mIdle) return;
  if (mSinger) {
    mSinger->Rest();
    Sing(fromMs, toMs);
  } else {
    PlayGems(player, fromMs, toMs);
  }
}

void Bot::PlayGems(const Player& player, float fromMs, float toMs) {
  const GameGemList* gems = TheSongDB->GetGemList(player.GetTrackNum());
  for (int i = gems->NumGemsBefore(fromMs); i < gems->NumGemsBefore(toMs); ++i) {
    const GameGem& gem = gems->GetGem(i);
    const bool wanted = gem.PlayableBy(player.GetSlot()) || ClosesFill(player, gem);
    if (wanted && !(mSkips && mSkips(i))) Strike(gem.slots);
  }
}

void Bot::Strike(int lanes) {
  for (int lane = 0; lane < std::ssize(kFrets); ++lane) {
    const bool wanted = lanes & SlotBit(lane);
    if (mPart != kTrackDrum) {
      mHand(kFrets[lane], wanted);
    } else if (wanted) {
      Tap(kDrums[lane]);
    }
  }
  if (mPart != kTrackDrum) Tap(kPadDown);
}

void Bot::Tap(JoypadButton button) {
  mHand(button, true);
  mHand(button, false);
}

void Bot::Sing(float fromMs, float toMs) {
  const VocalNoteList* part = TheSongDB->GetVocalNoteList();
  const float pitch = part->PitchAt(toMs + kVoiceLeadMs);
  if (pitch > 0) mSinger->Sing(pitch + mDetune);
  for (const int tick : part->GetTambourineGems()) {
    if (TickToMs(tick) >= fromMs && TickToMs(tick) < toMs) Tap(kPadGreen);
  }
}
