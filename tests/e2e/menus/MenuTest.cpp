#include "e2e/menus/MenuTest.h"

#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "platform/input/VirtualDevice.h"

namespace {

/// Longer than a select, a step of a list, or the seating of a band.
constexpr int kReactionFrames = 10;
constexpr float kSlideSeconds = 0.4f;
/// A dialog enters when it is first drawn, and its help then fades in.
constexpr int kDialogFrames = 6;
const std::vector<String> kSmallWindow{"--width", "640", "--height", "360"};

String FocusedToken() {
  const auto* row = dynamic_cast<UILabel*>(TheUI->FocusPanel()->FocusComponent());
  return row ? row->TextToken().Str() : "";
}

}  // namespace

void MenuTest::Start(bool withKeyboard) {
  Launch(withKeyboard ? std::vector<String>() : kSmallWindow, withKeyboard);
  Game().SetDrawing(false);
  ASSERT_TRUE(RunUntil([] { return !Screen().empty(); }));
  Settle();
}

Bot& MenuTest::Arrive(TrackType part) {
  Bot& player = mPlayers.emplace_back(part);
  RunFrames(1);
  return player;
}

void MenuTest::Key(std::string_view name) {
  for (const bool down : {true, false}) {
    platform::SimulateKey(name, down);
    RunFrames(1);
  }
  Settle();
}

void MenuTest::Keys(std::initializer_list<std::string_view> names) {
  for (const std::string_view name : names) Key(name);
}

void MenuTest::Press(VirtualPad& pad, std::initializer_list<JoypadButton> buttons) {
  for (const JoypadButton button : buttons) {
    Tap(pad, button);
    Settle();
  }
}

void MenuTest::Settle() {
  RunFrames(kReactionFrames);
  const auto takesInput = [] {
    const bool busy = Screen() == "save_screen" && !Script("{save_panel is_asking}").Bool();
    return !TheUI->InTransition() && Screen() != "loading_screen" && !busy &&
           !Script("{session is_busy}").Bool();
  };
  ASSERT_TRUE(RunUntil(takesInput)) << "Stuck on " << Screen();
}

void MenuTest::PressAsLeader(JoypadButton button, std::string_view key) {
  if (mPlayers.empty()) return Key(key);
  Press(Leader(), {button});
}

void MenuTest::Choose(std::initializer_list<std::string_view> tokens) {
  constexpr int kMaxRows = 16;
  if (Screen() == "title_screen") PressAsLeader(kPadGreen, "Return");
  for (const std::string_view token : tokens) {
    for (int i = 0; i < kMaxRows && FocusedToken() != token; ++i) PressAsLeader(kPadDown, "Down");
    ASSERT_EQ(FocusedToken(), token) << "No such row on " << Screen();
    PressAsLeader(kPadGreen, "Return");
  }
}

void MenuTest::GoToSongList() {
  Choose({"main_play"});
  ASSERT_EQ(Screen(), "matchmaking_screen");
  for (size_t i = 1; i < mPlayers.size(); ++i) Press(mPlayers[i].Pad(), {kPadGreen});
  Press(Leader(), {kPadGreen});
  BeAnybody();
  ASSERT_EQ(Screen(), "song_select_screen");
}

void MenuTest::BeAnybody() {
  ASSERT_EQ(Screen(), "char_select_screen");
  for (Bot& player : mPlayers) {
    if (Screen() == "char_select_screen") Press(player.Pad(), {kPadGreen});
  }
}

void MenuTest::AcceptSetup() {
  ASSERT_EQ(Screen(), "setup_screen");
  for (int step = 0; step < 2; ++step) {
    for (Bot& player : mPlayers) {
      if (Screen() == "setup_screen") Press(player.Pad(), {kPadGreen});
    }
  }
  ASSERT_EQ(Screen(), "game_screen");
}

void MenuTest::PlayUntil(std::string_view screen, float maxSeconds) {
  const auto playFrame = [&] {
    for (size_t num = 0; num < mPlayers.size(); ++num) {
      const Player* player = TheDuviUserMgr->GetDuviUser(num)->GetPlayer();
      if (player && Screen() == "game_screen") mPlayers[num].Play(*player);
    }
    return Screen() == screen && !TheUI->InTransition();
  };
  ASSERT_TRUE(RunUntil(playFrame, maxSeconds)) << "Still on " << Screen();
}

Profile& MenuTest::Owner() { return *TheProfileMgr->GetProfileFromPad(0); }

String MenuTest::Screen() { return TheUI->CurrentScreen() ? TheUI->CurrentScreen()->Name() : ""; }

String MenuTest::Text(std::string_view label) {
  const UILabel* found = TheUI->FocusPanel()->LoadedDir()->Find<UILabel>(label);
  return found ? found->Text() : "";
}

String MenuTest::Notice() {
  const auto& notices = *ObjectDir::sMainDir->Find<UIPanel>("passive_messages_panel");
  return notices.IsUp() ? notices.FindInScene<UILabel>("message.lbl")->Text() : "";
}

Picture MenuTest::Look(std::string_view name) {
  RunSeconds(kSlideSeconds);
  const int pictures = Script("{duvi_ui has_event}").Bool() ? kDialogFrames : 1;
  for (int i = 0; i < pictures; ++i) DrawPicture([this] { RunFrames(1); });
  return Screenshot(MakeString("menus/%s", name));
}
