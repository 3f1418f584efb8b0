#include "engine/os/input/InputTest.h"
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
  EXPECT_EQ(typist.Poll(), (Lines{"key 38 0 0 0", "key 201 0 0 0", "key 8 0 0 0"}));
}
