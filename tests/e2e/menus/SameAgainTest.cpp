// A song that is played again with the same presses has to look and sound as it did before.

#include <map>

#include "e2e/menus/MenuTest.h"
#include "e2e/menus/RandomEvening.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/stream/Stream.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/SongClock.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/TrackDir.h"
#include "game/hud/track/TrackWidget.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"
#include "support/audio/Recording.h"

namespace {

/// What can be told of one thing that is seen or heard.
struct Fact {
  String text;
  std::vector<float> numbers;

  bool IsLike(const Fact& other) const {
    constexpr float kLeast = 0.1f;
    constexpr float kShare = 0.03f;
    return text == other.text &&
           std::ranges::equal(numbers, other.numbers, [](float mine, float its) {
             return std::abs(mine - its) <= kLeast + kShare * std::abs(mine);
           });
  }
};
using Moment = std::map<String, Fact>;
using Diary = std::vector<Moment>;

// Weights, by which these may differ as two attempts are up to a frame apart.
constexpr float kPerPixel = 0.04f;
constexpr float kPerPoint = 0.004f;
constexpr float kPerLoudness = 2;
constexpr float kFaintest = 0.02f;

/// The text, or the number that it is.
void NoteText(Fact& fact, const String& text) {
  String digits = text;
  std::erase(digits, ',');
  if (!digits.empty() && digits.find_first_not_of("0123456789") == String::npos) {
    fact.numbers.push_back(std::stof(digits) * kPerPoint);
  } else {
    fact.text = text;
  }
}

void NoteMaterials(Fact& fact, const std::vector<RndMat*>& materials) {
  for (const RndMat* material : materials) {
    const auto& [red, green, blue, alpha] = material->GetColor();
    fact.numbers.insert(fact.numbers.end(), {red, green, blue, alpha});
  }
}

void NotePlace(Fact& fact, const Transform& xfm) {
  const auto& [x, y, z] = xfm.v;
  fact.numbers.insert(fact.numbers.end(), {x * kPerPixel, y * kPerPixel, z * kPerPixel});
}

bool IsSeen(RndDrawable& drawable, const std::vector<RndMat*>& materials) {
  const auto isClear = [](const RndMat* material) {
    return material->GetBlend() != RndMat::kBlendSrc && material->Alpha() < kFaintest;
  };
  if (!materials.empty() && std::ranges::all_of(materials, isClear)) return false;
  if (auto* text = dynamic_cast<RndText*>(&drawable)) return text->GetColor().a >= kFaintest;
  auto* widget = dynamic_cast<TrackWidget*>(&drawable);
  return !widget || !widget->Instances().empty();
}

/// Notes what is seen of a drawable and of all that it draws.
void Observe(Moment& moment, const String& path, RndDrawable& drawable) {
  // Sparks are random, and a voice reaches the game in its own time.
  if (!drawable.Showing() || drawable.Name() == "pitch_arrow.grp") return;
  if (dynamic_cast<RndParticleSys*>(&drawable)) return;
  auto* scene = dynamic_cast<RndDir*>(&drawable);
  if (scene || dynamic_cast<RndGroup*>(&drawable)) {
    std::vector<RndDrawable*> children;
    if (auto* track = dynamic_cast<TrackDir*>(scene)) {
      children.push_back(dynamic_cast<RndDrawable*>(track->Property("draw_group").GetObj()));
    } else {
      scene ? scene->Draws().AppendTo(children) : drawable.ListDrawChildren(children);
    }
    // What has no name comes from a pool, in any order.
    std::ranges::stable_sort(children, {}, [](RndDrawable* child) {
      auto* placed = child->Name().empty() ? dynamic_cast<RndTransformable*>(child) : nullptr;
      return placed ? placed->WorldXfm().v.x : std::numeric_limits<float>::lowest();
    });
    for (RndDrawable* child : children) {
      Observe(moment, path + "/" + drawable.Name(), *child);
    }
    return;
  }

  std::vector<RndMat*> materials;
  drawable.Mats(materials);
  std::erase(materials, nullptr);
  if (!IsSeen(drawable, materials)) return;
  Fact fact;
  NoteMaterials(fact, materials);
  if (auto* text = dynamic_cast<RndText*>(&drawable)) NoteText(fact, text->Text());
  if (auto* label = dynamic_cast<UILabel*>(&drawable)) NoteText(fact, label->Text());
  if (auto* placed = dynamic_cast<RndTransformable*>(&drawable))
    NotePlace(fact, placed->WorldXfm());
  String name = path + "/" + drawable.Name();
  while (moment.contains(name)) name += "'";
  moment[name] = std::move(fact);
}

class SameAgain : public MenuTest, protected RandomEvening {
 protected:
  struct Step {
    int weight;
    const char* what;
    void (SameAgain::*take)();
  };
  static const Step kSteps[];
  static constexpr const char* kSongs[] = {"papersatellites", "slowneon", "ironweather"};
  static constexpr int kSpell = 40;  ///< Gems.

  ~SameAgain() override { Quit(); }

  void Seat(const std::vector<TrackType>& parts) {
    for (const TrackType part : parts) {
      const int number = static_cast<int>(mPlayers.size());
      // Everybody misses some notes, and in a band each has a bad time of it in turn.
      const bool tires = parts.size() > 1;
      Arrive(part).Skip([=](int gem) {
        return gem % 23 == number || (tires && gem / kSpell % 4 == number && gem % 8 > 0);
      });
    }
  }
  void GoToDuel(const char* mode) {
    Choose({"main_versus", mode});
    Press(mPlayers[1].Pad(), {kPadGreen, kPadGreen});
    BeAnybody();
  }
  void ChooseSong(Symbol song) {
    constexpr int kMostRows = 8;
    const auto isOnIt = [&] { return Script("{song_select_panel get last_song}").Sym() == song; };
    for (const JoypadButton way : {kPadDown, kPadUp}) {
      for (int row = 0; row < kMostRows && !isOnIt(); ++row) Press(Leader(), {way});
    }
    Press(Leader(), {kPadGreen});
    AcceptSetup();
    mRecording.StartRecording(dynamic_cast<SynthWii&>(*TheSynth).GetMixer());
  }

  /// They also whammy, and deploy what energy they have after each spell.
  void PlayUntil(const std::function<bool()>& done) {
    const auto playFrame = [&] {
      for (Player* player : TheGame->GetActivePlayers()) {
        const int number = player->UserNum();
        Bot& bot = mPlayers[number];
        bot.Play(*player);
        bot.Pad().SetAxis(kAxisRX, static_cast<int>(SongClockMs() / 100) % 2 ? 1 : -1);
        const GameGemList* gems = TheSongDB->GetGemList(player->GetTrackNum());
        const int spell = gems->NumGemsBefore(player->PollMs()) / kSpell;
        if (std::exchange(mSpells[number], spell) < spell) player->DeployDuviEnergyIfPossible();
      }
      return done();
    };
    ASSERT_TRUE(RunUntil(playFrame, 200)) << "At " << SongClockMs() << " ms, on " << Screen();
  }
  void PlayTo(float seconds) {
    PlayUntil([=] { return SongClockMs() >= seconds * 1000; });
  }

  static bool IsHoldingANote(const Player& player) {
    constexpr float kRestMs = 200;
    const GameGemList* gems = TheSongDB->GetGemList(player.GetTrackNum());
    const int last = gems->NumGemsBefore(player.PollMs()) - 1;
    return last >= 0 && gems->GetGem(last).EndMs() > player.PollMs() + kRestMs;
  }

  // What may come between two attempts

  void Restart() {
    Script("{game_restart}");
    LiftHands();
  }
  void Pause() {
    Press(Leader(), {kPadStart});
    LiftHands();
  }
  void RestartFromTheMenu() {
    Pause();
    Choose({"pause_restart"});
  }
  void ResumeAndRestart() {
    Pause();
    Choose({"pause_resume"});
    PlayUntil([] { return Screen() == "game_screen" && !TheGame->IsPaused(); });
    PlayTo(SongClockMs() / 1000 + 1);
    RestartFromTheMenu();
  }
  void LoseAndRetry() {
    constexpr float kLatestMs = 50'000;
    if (TheGameMode->Rules().isH2HArrangement || SongClockMs() > kLatestMs) return Restart();
    for (Bot& player : mPlayers) player.SetIdle(true);
    ASSERT_TRUE(RunUntil([] { return Screen() == "lose_screen"; }, 100));
    for (Bot& player : mPlayers) player.SetIdle(false);
    LiftHands();
    Settle();
    Choose({"lose_retry"});
  }
  void QuitSong() {
    Pause();
    Choose({"pause_quit"});
  }
  void QuitAndReturn() {
    const Symbol song(Song());
    QuitSong();
    ChooseSong(song);
  }
  void PlayAnotherSong() {
    const Symbol song(Song());
    QuitSong();
    ChooseSong(AnyOf(kSongs));
    PlayTo(30);
    QuitSong();
    ChooseSong(song);
  }
  void LiftHands() {
    constexpr JoypadButton kFrets[] = {kPadGreen, kPadRed, kPadYellow, kPadBlue, kPadOrange};
    for (Bot& player : mPlayers) {
      for (const JoypadButton fret : kFrets) player.Pad().Release(fret);
    }
  }

  /// What is seen and heard from the count-in on.
  Diary Keep(float seconds) {
    constexpr float kStepSeconds = 0.25f;
    constexpr float kFirstSeconds = -2.7f;
    Diary diary;
    for (float now = kFirstSeconds; now < seconds && !HasFatalFailure(); now += kStepSeconds) {
      PlayTo(now);
      diary.push_back(Observe());
    }
    return diary;
  }

  /// What differs for longer than an effect that began a frame late, and from which step on.
  static std::map<String, size_t> Differences(const Diary& first, const Diary& again) {
    constexpr int kFewSteps = 3;
    struct Spell {
      size_t last = 0;
      int steps = 0;
    };
    std::map<String, Spell> spells;
    std::map<String, size_t> lasting;
    for (size_t step = 0; step < first.size(); ++step) {
      Moment all = first[step];
      all.insert(again[step].begin(), again[step].end());
      for (const auto& [name, fact] : all) {
        const auto mine = first[step].find(name);
        const auto its = again[step].find(name);
        const bool isInBoth = mine != first[step].end() && its != again[step].end();
        if (isInBoth && mine->second.IsLike(its->second)) continue;
        Spell& spell = spells[name];
        spell.steps = spell.last + 1 == step ? spell.steps + 1 : 1;
        spell.last = step;
        if (spell.steps > kFewSteps) lasting.try_emplace(name, step);
      }
    }
    return lasting;
  }

 private:
  Moment Observe() {
    Moment moment;
    ::Observe(moment, "", *GetTrackPanelDir());
    for (const Player* player : TheGame->GetActivePlayers()) {
      moment[MakeString("player %d", player->UserNum())].numbers = {
          player->GetScore() * kPerPoint, player->GetEnergy(), player->GetRawCrowdRating(),
          static_cast<float>(player->GetCurrentStreak()),
          static_cast<float>(player->GetEnabledState())};
    }
    // The crowd of the attempt before is still heard in the count-in.
    if (SongClockMs() > 0) moment["loudness"].numbers = {mRecording.Loudness() * kPerLoudness};
    mRecording.Clear();
    Stream& stems = *TheGame->GetAudio()->GetStream();
    for (int stem = 0; stem < stems.GetNumChanParams(); ++stem) {
      moment[MakeString("stem %d", stem)].numbers = {stems.GetVolume(stem), stems.GetPan(stem)};
    }
    return moment;
  }

  Recording mRecording;
  std::array<int, kMaxUsers> mSpells{};
};

TEST_F(SameAgain, ADuelThatIsRestartedInTheMiddleOfALongNote) {
  Start();
  Seat({kTrackGuitar, kTrackGuitar});
  GoToDuel("score_duel");
  ChooseSong(kSongs[0]);
  const Diary first = Keep(20);
  Restart();
  PlayTo(10);
  PlayUntil([] { return IsHoldingANote(*TheGame->GetPlayer(0)); });
  Restart();
  EXPECT_THAT(Differences(first, Keep(20)), testing::IsEmpty());
}

const SameAgain::Step SameAgain::kSteps[] = {
    {4, "They restart at once", &SameAgain::Restart},
    {3, "They restart from the menu", &SameAgain::RestartFromTheMenu},
    {2, "They pause, play on and restart", &SameAgain::ResumeAndRestart},
    {2, "They lose, and try again", &SameAgain::LoseAndRetry},
    {2, "They quit, and choose the song again", &SameAgain::QuitAndReturn},
    {1, "They play another song in between", &SameAgain::PlayAnotherSong},
};

// On request: see docs/menus.md.
TEST_F(SameAgain, DISABLED_AfterWhateverComesBetween) {
  const std::vector<TrackType> kBands[] = {{kTrackGuitar},
                                           {kTrackBass},
                                           {kTrackDrum},
                                           {kTrackVocals},
                                           {kTrackGuitar, kTrackBass, kTrackDrum, kTrackVocals}};
  const std::vector<TrackType> kRivals[] = {
      {kTrackGuitar, kTrackGuitar}, {kTrackDrum, kTrackDrum}, {kTrackVocals, kTrackVocals}};
  constexpr int kSeconds = 60;
  Start();
  const bool isDuel = Chance(3);
  Seat(isDuel ? AnyOf(kRivals) : AnyOf(kBands));
  isDuel ? GoToDuel(Chance(2) ? "score_duel" : "tug_of_war") : GoToSongList();
  ChooseSong(AnyOf(kSongs));
  Log("Evening %d: %s, %d players\n", mSeed, Song(), static_cast<int>(mPlayers.size()));
  const int songSeconds = static_cast<int>(TheSongDB->GetSongDurationMs() / 1000);
  const Diary first = Keep(kSeconds);
  for (const int number : Steps(10)) {
    const Step& step = ChooseStep(number, kSteps);
    const int seconds = Pick(songSeconds) - 2;
    Log("%3d  %s at %d s\n", number, step.what, seconds);
    Restart();
    PlayTo(seconds);
    (this->*step.take)();
    ASSERT_THAT(Differences(first, Keep(kSeconds)), testing::IsEmpty()) << "After step " << number;
  }
}

}  // namespace
