#include "engine/os/input/InputTest.h"
#include "engine/os/input/PadLayout.h"
#include "platform/input/VirtualDevice.h"

using platform::SimulateKey;
using platform::VirtualDevice;

class Devices : public InputTest {
 protected:
  Devices() {
    JoypadTerminate();
    JoypadInit(true);
    JoypadSubscribe(&mHeard);
  }

  void SetUp() override {
    mHeard.Poll();
    if (JoypadControllerType(0) != "wii_roguitar" || JoypadIsConnected(1)) {
      GTEST_SKIP() << "A real controller is plugged in";
    }
  }

  Lines Type(std::string_view key) {
    SimulateKey(key, true);
    SimulateKey(key, false);
    return mHeard.Poll();
  }
};

TEST_F(Devices, AreToldApartByNameAndTakeThePlaceOfAnUnusedKeyboard) {
  const std::pair<const char*, const char*> kCases[] = {
      {"Some GUITAR", "wii_roguitar"}, {"A Drum Kit", "wii_rodrums"}, {"Gamepad", "wii_classic"}};
  for (const auto& [name, type] : kCases) {
    std::optional<VirtualDevice> device(name);
    mHeard.Poll();
    EXPECT_EQ(JoypadControllerTypePadNum(0), type);
    device->Set("b", 1);
    EXPECT_EQ(mHeard.Poll(), Lines{"button_down 0 5 2 0"});
    device.reset();
    EXPECT_EQ(mHeard.Poll(), (Lines{"button_up 0 5 2 0", "joypad_connect 0 0 0"}));
  }
}

TEST_F(Devices, GuitarTiltsByItsAxisAndTheKeyboardJoinsWhenUsed) {
  VirtualDevice guitar("guitar");
  guitar.Set("righty", 0);
  mHeard.Poll();
  guitar.Set("righty", -0.9f);
  guitar.Set("rightx", 1);
  EXPECT_EQ(mHeard.Poll(), Lines{"button_down 0 3 0 0"});
  EXPECT_EQ(JoypadGetData(0)->GetAxis(kAxisRX), 1);

  EXPECT_EQ(Type("Q"), Lines());
  EXPECT_EQ(Type("Return"),
            (Lines{"joypad_connect 1 1 1", "button_down 1 6 1 1", "button_up 1 6 1 1"}));
}

TEST_F(Devices, WhammyBarMayRestAtTheEndOrInTheMiddleOfItsAxis) {
  for (const float rest : {-1.0f, 0.0f}) {
    VirtualDevice guitar("guitar", 13);
    guitar.Set("axis2", rest);
    mHeard.Poll();
    EXPECT_EQ(JoypadGetData(0)->GetAxis(kAxisRX), -1) << rest;
    guitar.Set("axis2", 1);
    mHeard.Poll();
    EXPECT_EQ(JoypadGetData(0)->GetAxis(kAxisRX), 1) << rest;
  }
}

TEST_F(Devices, YellowCymbalsFlagIsNoPressOfUp) {
  VirtualDevice kit("drum", 13);
  mHeard.Poll();
  for (const char* control : {"hat_up", "button3", "button11"}) kit.Set(control, 1);
  EXPECT_EQ(mHeard.Poll(), (Lines{"button_down 0 4 3 0", "button_down 0 10 0 0"}));
  EXPECT_TRUE(JoypadGetData(0)->IsHeld(kPadUp));
  for (const char* control : {"button3", "button11"}) kit.Set(control, 0);
  EXPECT_EQ(mHeard.Poll(), (Lines{"button_up 0 4 3 0", "button_up 0 10 0 0"}));
  kit.Set("hat_up", 0);
  EXPECT_EQ(mHeard.Poll(), Lines());
  kit.Set("hat_up", 1);
  EXPECT_EQ(mHeard.Poll(), Lines{"button_down 0 12 6 0"});
}

TEST_F(Devices, EachOfTwoLostGuitarsComesBackToItsOwnPad) {
  std::optional<VirtualDevice> red("red guitar");
  std::optional<VirtualDevice> blue("blue guitar");
  mHeard.Poll();
  for (const int pad : {0, 1}) LockWiiJoypad(pad);
  red.reset();
  blue.reset();
  mHeard.Poll();
  blue.emplace("blue guitar");
  red.emplace("red guitar");
  mHeard.Poll();
  blue->Set("b", 1);
  EXPECT_EQ(mHeard.Poll(), Lines{"button_down 1 5 2 1"});
}

TEST_F(Devices, KeyboardStandsInForALostGuitarUntilItIsBack) {
  std::optional<VirtualDevice> guitar("guitar");
  mHeard.Poll();
  LockWiiJoypad(0);
  guitar.reset();
  mHeard.Poll();
  EXPECT_EQ(Type("Return"),
            (Lines{"joypad_connect 0 1 0", "button_down 0 6 1 0", "button_up 0 6 1 0"}));
  const VirtualDevice kit("drum");
  EXPECT_EQ(mHeard.Poll(), Lines{"joypad_connect 1 1 1"});
  guitar.emplace("guitar");
  EXPECT_EQ(mHeard.Poll(), Lines{"joypad_connect 2 1 2"}) << "Nobody has lost a controller";
  EXPECT_EQ(JoypadKeyboardPad(), 2);
}

TEST_F(Devices, AnEntryNeedsATypeThatThereIs) {
  EXPECT_EXIT(PadLayout(Data("(type wii_gitar)"), platform::Control::FromPadName),
              testing::ExitedWithCode(1), "no controller of type wii_gitar");
}

TEST_F(Devices, KeyboardIsAGuitarWithAWhammyBarAndTwoKeysForAFret) {
  EXPECT_EQ(JoypadGetData(0)->GetAxis(kAxisRX), -1);
  for (const char* key : {"Right Shift", "A", "1"}) SimulateKey(key, true);
  SimulateKey("A", false);
  EXPECT_EQ(mHeard.Poll(), Lines{"button_down 0 6 1 0"});
  EXPECT_EQ(JoypadGetData(0)->GetAxis(kAxisRX), 1);
}

TEST_F(Devices, KeyboardChangesInstrumentUnlessLocked) {
  EXPECT_EQ(Type("F2"), Lines{"joypad_connect 0 1 0"});
  EXPECT_EQ(Type("Space"), (Lines{"button_down 0 2 11 0", "button_up 0 2 11 0"}));
  LockWiiJoypad(0);
  EXPECT_EQ(Type("F3"), Lines());
  UnlockWiiJoypad(0);
  Type("F3");
  SimulateKey("Space", true);
  mHeard.Poll();
  EXPECT_EQ(GetAccelerationByUser(0), 100);
}

TEST_F(Devices, KeyboardAlsoTypes) {
  Listener typist;
  KeyboardSubscribe(&typist);
  SimulateKey("Q", true);
  SimulateKey("Up", true);
  EXPECT_EQ(typist.Poll(), Lines{"key 113 0 0 0"});
  platform::SimulateText("&É");
  SimulateKey("Backspace", true);
  SimulateKey("Keypad Enter", true);
  EXPECT_EQ(typist.Poll(), (Lines{"key 38 0 0 0", "key 201 0 0 0", "key 8 0 0 0", "key 13 0 0 0"}));
  EXPECT_TRUE(JoypadGetData(0)->IsHeld(kPadGreen));
}
