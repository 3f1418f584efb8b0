#include "engine/os/input/InputTest.h"
#include "engine/os/input/JoypadClient.h"
#include "engine/os/input/VirtualPad.h"

using Joypads = InputTest;

TEST_F(Joypads, AnnounceConnectionsAndReleaseWhatAnUnpluggedPadHeld) {
  const VirtualPad first("wii_remote");
  std::optional<VirtualPad> second("wii_roguitar");
  second->Press(kPadGreen);
  EXPECT_EQ(mHeard.Poll(),
            (Lines{"joypad_connect 0 1 0", "joypad_connect 1 1 1", "button_down 1 6 1 1"}));
  EXPECT_TRUE(JoypadTypeHasLeftyFlip(JoypadControllerType(1)));
  EXPECT_EQ(JoypadActionToButton(0, kActionPageBack), kPadTilt);
  EXPECT_EQ(JoypadActionToButton(1, kActionPageBack), kPadR2);

  second.reset();
  EXPECT_EQ(mHeard.Poll(), (Lines{"button_up 1 6 1 1", "joypad_connect 1 0 1"}));
  EXPECT_FALSE(JoypadIsConnected(1));
  EXPECT_EQ(JoypadControllerType(1), "none");
}

TEST_F(Joypads, LoseNoTapWithinAFrameAndKeepAFretDownForItsStrum) {
  VirtualPad guitar("wii_roguitar");
  mHeard.Poll();
  guitar.Press(kPadDown);
  guitar.Press(kPadRed);
  guitar.Release(kPadRed);
  guitar.Release(kPadDown);
  guitar.Press(kPadDown);
  EXPECT_EQ(mHeard.Poll(),
            (Lines{"button_down 0 5 2 0", "button_down 0 14 8 0", "button_up 0 5 2 0",
                   "button_up 0 14 8 0", "button_down 0 14 8 0"}));
}

TEST_F(Joypads, ShowADrumHitTogetherWithItsFlagsAndRememberCymbals) {
  VirtualPad kit("wii_rodrums");
  mHeard.Poll();
  const JoypadData& data = *JoypadGetData(0);
  mHeard.onMessage = [&](DataArray*) { EXPECT_TRUE(data.IsHeld(kPadCymbal)); };
  kit.Press(kPadYellow, 0.5f);
  kit.Press(kPadCymbal);
  kit.SetAxis(kAxisRY, -1);
  EXPECT_EQ(mHeard.Poll().size(), 2u);
  mHeard.onMessage = nullptr;
  EXPECT_EQ(data.GetPressureBucket(kPadYellow), 4);
  EXPECT_EQ(data.GetVelocityBucket("RY"), JoypadData::kMaxBucket);
  EXPECT_EQ(data.GetVelocityBucket("RX"), 0);

  kit.Release(kPadCymbal);
  kit.Press(kPadGreen);
  mHeard.Poll();
  EXPECT_TRUE(data.HasYellowCymbal());
  EXPECT_FALSE(data.HasGreenCymbal());
}

TEST_F(Joypads, ChangeHandsAndNeverSpeakForARemoteUser) {
  VirtualPad pad("wii_remote");
  mHeard.Poll();
  JoypadSwapUsers(0, 2);
  JoypadReserveUserNum(2);
  pad.Press(kPadStart);
  EXPECT_EQ(mHeard.Poll(), (Lines{"joypad_reassign 0 2", "joypad_reassign 2 0",
                                  "joypad_reassign 2 -1", "button_down -1 11 4 0"}));
  EXPECT_EQ(JoypadGetData(2), nullptr);
  EXPECT_EQ(JoypadGetData(JoypadData::kNonUser), nullptr);

  JoypadSwapPads(0, 3);
  JoypadFreeUserNum(2);
  JoypadAssociateUserAndPad(0, 0);
  EXPECT_EQ(mHeard.Poll(), (Lines{"joypad_reassign 3 0", "joypad_reassign 2 3",
                                  "joypad_reassign 0 0", "joypad_reassign 3 2"}));
}

TEST_F(Joypads, KeepALockedPadForItsKindOfController) {
  std::optional<VirtualPad> guitar("wii_roguitar");
  mHeard.Poll();
  LockWiiJoypad(0);
  guitar.reset();
  const VirtualPad kit("wii_rodrums");
  EXPECT_EQ(kit.PadNum(), 1);
  EXPECT_EQ(guitar.emplace("wii_roguitar").PadNum(), 0);

  UnlockAllWiiJoypads();
  EXPECT_EQ(guitar.emplace("wii_remote").PadNum(), 0);
}

TEST_F(Joypads, ClientRepeatsAHeldStickAsTheDpadForItsOwnUser) {
  VirtualPad other("wii_classic");
  VirtualPad own("wii_classic");
  Listener owner;
  JoypadClient client(1, &owner);
  client.SetVirtualDpad(true);
  client.SetRepeatMask(ButtonBit(kPadLeft));
  client.SetHoldMs(300);
  client.SetRepeatMs(50);
  const Lines kLeft{"button_down 1 15 9 1"};
  EXPECT_EQ(owner.Poll(), Lines{"joypad_connect 1 1 1"});

  other.Press(kPadLeft);
  own.SetAxis(kAxisLX, -1);
  EXPECT_EQ(owner.Poll(), kLeft);
  own.SetAxis(kAxisLX, -0.5f);
  for (const auto& [ms, expected] : {std::pair{299, Lines()}, {1, kLeft}, {49, {}}, {1, kLeft}}) {
    StepMs(ms);
    EXPECT_EQ(owner.Poll(), expected) << ms;
  }
  own.SetAxis(kAxisLX, 0);
  StepMs(1000);
  EXPECT_EQ(owner.Poll(), Lines{"button_up 1 15 9 1"});
}

TEST_F(Joypads, ClientMayBeDestroyedByWhatItDelivers) {
  VirtualPad pad("wii_remote");
  Listener owner;
  auto client = std::make_unique<JoypadClient>(&owner);
  client->SetRepeatMask(ButtonBit(kPadUp));
  pad.Press(kPadUp);
  owner.Poll();
  owner.onMessage = [&](DataArray*) { client.reset(); };
  StepMs(1000);
  EXPECT_EQ(owner.Poll().size(), 1u);
  pad.Release(kPadUp);
  EXPECT_EQ(owner.Poll(), Lines());
}
