#include "platform/input/Control.h"

#include <SDL.h>

#include <charconv>

namespace platform {
namespace {

std::optional<int> NumberAfter(std::string_view prefix, std::string_view name) {
  if (!name.starts_with(prefix)) return std::nullopt;
  int number = 0;
  const char* end = name.data() + name.size();
  const auto result = std::from_chars(name.data() + prefix.size(), end, number);
  if (result.ec != std::errc() || result.ptr != end) return std::nullopt;
  return number;
}

}  // namespace

std::optional<Control> Control::FromKeyName(std::string_view name) {
  const SDL_Scancode key = SDL_GetScancodeFromName(std::string(name).c_str());
  if (key == SDL_SCANCODE_UNKNOWN) return std::nullopt;
  return Control{kKey, key};
}

std::string Control::KeyLabel(std::string_view name) {
  const std::string label(name);
  const SDL_Keycode key = SDL_GetKeyFromScancode(SDL_GetScancodeFromName(label.c_str()));
  return key >= SDLK_a && key <= SDLK_z ? SDL_GetKeyName(key) : label;
}

std::optional<Control> Control::FromPadName(std::string_view name) {
  constexpr std::string_view kHatNames[] = {"hat_up", "hat_right", "hat_down", "hat_left"};
  for (int direction = 0; direction < kNumHatDirections; ++direction) {
    if (name == kHatNames[direction]) return Control{kRawHat, direction};
  }
  if (const auto number = NumberAfter("button", name)) return Control{kRawButton, *number};
  if (const auto number = NumberAfter("axis", name)) return Control{kRawAxis, *number};

  const std::string text(name);
  const SDL_GameControllerButton button = SDL_GameControllerGetButtonFromString(text.c_str());
  if (button != SDL_CONTROLLER_BUTTON_INVALID) return Control{kButton, button};
  const SDL_GameControllerAxis axis = SDL_GameControllerGetAxisFromString(text.c_str());
  if (axis != SDL_CONTROLLER_AXIS_INVALID) return Control{kAxis, axis};
  return std::nullopt;
}

}  // namespace platform
