#include <SDL.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>

#include "platform/input/VirtualDevice.h"

using namespace platform;
using testing::HasSubstr;

namespace {

/// The game's own account of a controller that is plugged in as soon as it runs.
DeviceAdded PlugIn(const std::string& name, int numButtons) {
  InputDevices input;
  const VirtualDevice device(name, numButtons);
  for (const InputEvent& event : input.Poll()) {
    if (const auto* added = std::get_if<DeviceAdded>(&event)) return *added;
  }
  return {};
}

/// As programs that make such layouts write it.
std::string GuidOf(const std::string& name, int numButtons) {
  const InputDevices input;
  const VirtualDevice device(name, numButtons);
  std::array<char, 33> text{};
  const SDL_JoystickGUID guid = SDL_JoystickGetDeviceGUID(SDL_NumJoysticks() - 1);
  SDL_JoystickGetGUIDString(guid, text.data(), text.size());
  return text.data();
}

SDL_Keycode sCodeOfEachKey = SDLK_UNKNOWN;

}  // namespace

// It takes the place of the library's own, for a keyboard with another layout.
extern "C" SDL_Keycode SDL_GetKeyFromScancode(SDL_Scancode) { return sCodeOfEachKey; }

TEST(Control, AKeyIsLabelledWithTheLatinLetterThatTheLayoutHasThere) {
  sCodeOfEachKey = SDLK_q;
  EXPECT_EQ(Control::KeyLabel("A"), "Q");
  constexpr SDL_Keycode kCyrillicEf = 0x444;
  sCodeOfEachKey = kCyrillicEf;
  EXPECT_EQ(Control::KeyLabel("A"), "A");
}

TEST(InputDevices, ALayoutFromTheEnvironmentCanSayThatAControllerIsAGuitar) {
  const DeviceAdded plain = PlugIn("Nameless", 11);
  EXPECT_FALSE(plain.hasStandardLayout);
  EXPECT_EQ(plain.numButtons, 11);
  EXPECT_THAT(plain.description, HasSubstr("nameless 1209:0001"));

  const std::string layout = GuidOf("Nameless", 11) + ",My Guitar,a:b0,b:b1,dpdown:h0.4,";
  setenv("SDL_GAMECONTROLLERCONFIG", layout.c_str(), 1);
  const DeviceAdded known = PlugIn("Nameless", 11);
  EXPECT_TRUE(known.hasStandardLayout);
  EXPECT_THAT(known.description, HasSubstr("my guitar"));
}
