// What the panel shows, held against the game through a song that goes up and down.

#include <map>
#include <random>

#include "SongPanelTest.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/GamePanel.h"

namespace {

class HudTruthTest : public SongPanelTest {
 protected:
  /// Frames in which a display may still be on its way.
  static constexpr int kPatience = 75;
  static constexpr int kFramesBetweenTurns = 4 * App::kFramesPerSecond;

  void Expect(const Player& player, const char* display, bool holds) {
    int& wrongFrames = mWrongFrames[{player.UserNum(), display}];
    wrongFrames = holds ? 0 : wrongFrames + 1;
    EXPECT_NE(wrongFrames, kPatience) << "The " << display << " of user " << player.UserNum()
                                      << " is wrong at " << player.PollMs() << " ms";
  }

  void CheckHighway(const GemPlayer& player) {
    DuviTrack& track = *player.GetDuviTrack();
    const auto isLit = [&](const char* light) {
      return track.ThisDir()->Find<RndAnimatable>(light)->Frame() > 0;
    };
    const bool failed = player.GetEnabledState() == kPlayerFailed;
    const bool deploying = player.IsDeployingDuviEnergy();
    Expect(player, "light of energy", isLit("deploy_rails.anim") == deploying);
    Expect(player, "light of a solo", isLit("solo_rails.anim") == player.SoloActive());
    Expect(player, "dark road", isLit("failed_road.anim") == failed);

    const int multiplier = player.GetIndividualMultiplier();
    const auto* dial = track.GetStreakMeter()->Find<RndText>("multiplier.txt");
    Expect(player, "multiplier",
           dial->Showing() ? dial->Text() == MakeString("%dx", multiplier) : multiplier == 1);

    RndDir& hint = *track.PopupObject();
    const bool hasHint = !hint.Property("topic").Str().empty();
    Expect(player, "hint", hasHint || !hint.Find<RndDrawable>("card.grp")->Showing());

    CrowdMeterIcon& icon = *track.GetCrowdMeter()->GetIcon(GetTrackInstrument(track.Instrument()));
    Expect(player, "halo", (icon.Find<RndAnimatable>("halo.anim")->Frame() > 0) == deploying);
    Expect(player, "badge", (icon.Find<RndAnimatable>("state.anim")->Frame() >= 30) == failed);
  }

  /// Somebody fails, and the others earn and spend energy.
  void TakeTurn(std::mt19937& random) {
    for (Player* player : TheGame->GetActivePlayers()) {
      if (player->GetEnabledState() != kPlayerEnabled) continue;
      if (random() % 16 == 0) {
        player->SetEnabledState(kPlayerFailed, player->UserNum());
      } else if (random() % 2 == 0) {
        if (!player->IsDeployingDuviEnergy()) player->SetEnergy(1);
        if (random() % 2 == 0) player->DeployDuviEnergyIfPossible();
      }
    }
  }

 private:
  std::map<std::pair<int, std::string_view>, int> mWrongFrames;
};

TEST_F(HudTruthTest, EveryDisplayFollowsItsPlayer) {
  Play({{kTrackGuitar, kDifficultyMedium}, {kTrackBass}, {kTrackDrum, kDifficultyEasy}});
  std::mt19937 random(7);
  int frame = 0;
  const auto checkFrame = [&] {
    for (const Player* player : TheGame->GetActivePlayers()) {
      CheckHighway(dynamic_cast<const GemPlayer&>(*player));
    }
    if (++frame % kFramesBetweenTurns == 0) TakeTurn(random);
    return TheGamePanel->IsGameOver();
  };
  Band().RunToMs(0);
  Band().RunUntil(checkFrame, 60);
  Script("{game_restart}");
  Band().RunToMs(0);
  Band().RunUntil(checkFrame, 200);
}

}  // namespace
