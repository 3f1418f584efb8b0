#include "engine/synth/voice/WiiFX.h"
#include "engine/system/SystemConfig.h"
#include "support/audio/AudioTest.h"

namespace {

using WiiFXTest = AudioTest;

TEST_F(WiiFXTest, EveryPresetOfTheGameWorks) {
  for (int preset = 0; preset <= 5; ++preset) {
    EXPECT_TRUE(TheWiiFX->SetFX(2, preset));
    EXPECT_EQ(TheWiiFX->IsReverb(2), preset == 5);
  }
  EXPECT_TRUE(TheWiiFX->SetReverb(2, false));
  EXPECT_FALSE(TheWiiFX->IsReverb(2));
}

TEST_F(WiiFXTest, WhatIsRefusedLeavesTheBusAsItWas) {
  SystemConfig("synth", "fx")->Append(Data("effect_9 (mode 9)"));
  ASSERT_TRUE(TheWiiFX->SetReverb(0, true));
  for (const auto& [bus, preset] : {std::pair{-1, 5}, {3, 5}, {0, 6}, {0, 9}}) {
    EXPECT_FALSE(TheWiiFX->SetFX(bus, preset));
  }
  EXPECT_TRUE(TheWiiFX->IsReverb(0));
}

}  // namespace
