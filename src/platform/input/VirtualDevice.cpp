#include "platform/input/VirtualDevice.h"

#include <SDL.h>

namespace platform {

VirtualDevice::VirtualDevice(const std::string& name, std::optional<int> numButtons) {
  SDL_VirtualJoystickDesc description{.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION,
                                      .type = SDL_JOYSTICK_TYPE_GAMECONTROLLER,
                                      .naxes = SDL_CONTROLLER_AXIS_MAX,
                                      .nbuttons = SDL_CONTROLLER_BUTTON_MAX,
                                      .name = name.c_str()};
  if (numButtons) {
    description.type = SDL_JOYSTICK_TYPE_UNKNOWN;
    description.nbuttons = static_cast<Uint16>(*numButtons);
    description.nhats = 1;
    // Those that are set aside for trials. Without any, a layout cannot name the device.
    description.vendor_id = 0x1209;
    description.product_id = 0x0001;
  }
  mId = SDL_JoystickInstanceID(SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description)));
}

VirtualDevice::~VirtualDevice() {
  SDL_JoystickClose(SDL_JoystickFromInstanceID(mId));
  for (int index = SDL_NumJoysticks(); index-- > 0;) {
    if (SDL_JoystickGetDeviceInstanceID(index) == mId) SDL_JoystickDetachVirtual(index);
  }
}

void VirtualDevice::Set(std::string_view name, float value) {
  const Control control = Control::FromPadName(name).value();
  SDL_Joystick* joystick = SDL_JoystickFromInstanceID(mId);
  if (control.kind == Control::kRawHat) {
    SDL_JoystickSetVirtualHat(joystick, 0, value != 0 ? 1 << control.index : SDL_HAT_CENTERED);
  } else if (control.kind == Control::kAxis || control.kind == Control::kRawAxis) {
    const auto position = static_cast<Sint16>(value * SDL_JOYSTICK_AXIS_MAX);
    SDL_JoystickSetVirtualAxis(joystick, control.index, position);
  } else {
    SDL_JoystickSetVirtualButton(joystick, control.index, value != 0);
  }
  SDL_JoystickUpdate();
}

void SimulateKey(std::string_view name, bool pressed) {
  SDL_Event event{};
  event.key.type = pressed ? SDL_KEYDOWN : SDL_KEYUP;
  event.key.state = pressed ? SDL_PRESSED : SDL_RELEASED;
  event.key.keysym.scancode = SDL_Scancode(Control::FromKeyName(name).value().index);
  event.key.keysym.sym = SDL_GetKeyFromName(std::string(name).c_str());
  SDL_PushEvent(&event);
  const SDL_Keycode code = event.key.keysym.sym;
  if (pressed && code >= SDLK_SPACE && code < SDLK_DELETE) SimulateText({static_cast<char>(code)});
}

void SimulateText(const std::string& utf8) {
  SDL_Event event{};
  event.text.type = SDL_TEXTINPUT;
  SDL_strlcpy(event.text.text, utf8.c_str(), sizeof event.text.text);
  SDL_PushEvent(&event);
}

void SimulateFocus(bool hasKeys) {
  SDL_Event event{.type = SDL_WINDOWEVENT};
  event.window.event = hasKeys ? SDL_WINDOWEVENT_FOCUS_GAINED : SDL_WINDOWEVENT_FOCUS_LOST;
  SDL_PushEvent(&event);
}

}  // namespace platform
