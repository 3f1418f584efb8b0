#include "platform/input/InputDevices.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <fstream>

namespace platform {
namespace {

using Events = std::vector<InputEvent>;

float AxisValue(Sint16 value) {
  return std::max(-1.0f, static_cast<float>(value) / SDL_JOYSTICK_AXIS_MAX);
}

ControlMoved ButtonMoved(DeviceId device, Control::Kind kind, int index, bool pressed) {
  return {device, {kind, index}, pressed ? 1.0f : 0.0f};
}

void TranslateHat(const SDL_JoyHatEvent& hat, Events& out) {
  if (hat.hat != 0) return;
  for (int direction = 0; direction < Control::kNumHatDirections; ++direction) {
    out.emplace_back(
        ButtonMoved(hat.which, Control::kRawHat, direction, hat.value & 1 << direction));
  }
}

/// The right Alt key is left out, since many layouts write symbols with it.
KeyTyped Typed(std::string text, int modifiers) {
  return {.text = std::move(text),
          .shift = (modifiers & KMOD_SHIFT) != 0,
          .ctrl = (modifiers & KMOD_CTRL) != 0,
          .alt = (modifiers & KMOD_LALT) != 0};
}

void TranslateKey(const SDL_KeyboardEvent& key, Events& out) {
  const bool pressed = key.state == SDL_PRESSED;
  const Uint16 modifiers = key.keysym.mod;
  // Presses with Alt are meant for the window or the desktop.
  if (!key.repeat && !(pressed && (modifiers & KMOD_LALT))) {
    out.emplace_back(ButtonMoved(kKeyboardDevice, Control::kKey, key.keysym.scancode, pressed));
  }
  // What can be printed follows as text.
  const SDL_Keycode sym = key.keysym.sym == SDLK_KP_ENTER ? SDLK_RETURN : key.keysym.sym;
  if (pressed && sym > SDLK_UNKNOWN && sym < SDLK_SPACE) {
    out.emplace_back(Typed({static_cast<char>(sym)}, modifiers));
  }
}

bool TakeEvent(SDL_Event& event, Uint32 first, Uint32 last) {
  return SDL_PeepEvents(&event, 1, SDL_GETEVENT, first, last) > 0;
}

}  // namespace

class InputDevices::OpenDevice {
 public:
  explicit OpenDevice(int index)
      : mJoystick(SDL_JoystickOpen(index)),
        mController(SDL_IsGameController(index) ? SDL_GameControllerOpen(index) : nullptr) {}
  OpenDevice(const OpenDevice&) = delete;
  OpenDevice& operator=(const OpenDevice&) = delete;

  ~OpenDevice() {
    if (mController) SDL_GameControllerClose(mController);
    if (mJoystick) SDL_JoystickClose(mJoystick);
  }

  bool IsOpen() const { return mJoystick != nullptr; }
  DeviceId Id() const { return SDL_JoystickInstanceID(mJoystick); }

  /// Also tells where the axes rest, which no event does: a whammy bar rests at one end.
  void Announce(Events& out) const {
    out.emplace_back(DeviceAdded{Id(), Description(), mController != nullptr,
                                 SDL_JoystickNumButtons(mJoystick), Identity()});
    for (int axis = 0; axis < SDL_JoystickNumAxes(mJoystick); ++axis) {
      const Sint16 value = SDL_JoystickGetAxis(mJoystick, axis);
      out.emplace_back(ControlMoved{Id(), {Control::kRawAxis, axis}, AxisValue(value)});
    }
    for (int axis = 0; mController && axis < SDL_CONTROLLER_AXIS_MAX; ++axis) {
      const Sint16 value = SDL_GameControllerGetAxis(mController, SDL_GameControllerAxis(axis));
      out.emplace_back(ControlMoved{Id(), {Control::kAxis, axis}, AxisValue(value)});
    }
  }

 private:
  std::string Description() const {
    const char* name = SDL_JoystickName(mJoystick);
    std::string text = name ? name : "";
    const char* layoutName = mController ? SDL_GameControllerName(mController) : nullptr;
    if (layoutName && text != layoutName) text.append(" ").append(layoutName);
    std::array<char, 16> ids{};
    SDL_snprintf(ids.data(), ids.size(), " %04x:%04x", SDL_JoystickGetVendor(mJoystick),
                 SDL_JoystickGetProduct(mJoystick));
    text += ids.data();
    if (SDL_JoystickGetType(mJoystick) == SDL_JOYSTICK_TYPE_GUITAR) text += " guitar";
    if (SDL_JoystickGetType(mJoystick) == SDL_JOYSTICK_TYPE_DRUM_KIT) text += " drum";
    SDL_strlwr(text.data());
    return text;
  }

  /// Two guitars of one make differ only in their sockets, which the kernel tells.
  std::string Identity() const {
    const char* path = SDL_JoystickPath(mJoystick);
    const std::string node = path ? path : "";
    std::ifstream file("/sys/class/input/" + node.substr(node.rfind('/') + 1) + "/device/phys");
    std::string socket;
    std::getline(file, socket);
    return Description() + " " + socket;
  }

  SDL_Joystick* mJoystick = nullptr;
  SDL_GameController* mController = nullptr;
};

InputDevices::InputDevices() {
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  // A band does not stop because another window took the focus.
  SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
  mStarted = SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0;
}

InputDevices::~InputDevices() {
  mDevices.clear();
  if (mStarted) SDL_QuitSubSystem(SDL_INIT_GAMECONTROLLER);
  if (!SDL_WasInit(0)) SDL_Quit();
}

std::vector<InputEvent> InputDevices::Poll() {
  SDL_PumpEvents();
  Events out;
  SDL_Event event;
  while (TakeEvent(event, SDL_JOYAXISMOTION, SDL_FINGERDOWN - 1)) Translate(event, out);
  while (TakeEvent(event, SDL_KEYDOWN, SDL_KEYMAPCHANGED - 1)) Translate(event, out);
  return out;
}

void InputDevices::Translate(const SDL_Event& event, Events& out) {
  switch (event.type) {
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      TranslateKey(event.key, out);
      break;
    case SDL_TEXTINPUT:
      out.emplace_back(Typed(event.text.text, SDL_GetModState()));
      break;
    case SDL_JOYDEVICEADDED:
      Add(event.jdevice.which, out);
      break;
    case SDL_JOYDEVICEREMOVED:
      if (mDevices.erase(event.jdevice.which)) out.emplace_back(DeviceRemoved{event.jdevice.which});
      break;
    case SDL_JOYBUTTONDOWN:
    case SDL_JOYBUTTONUP:
      out.emplace_back(ButtonMoved(event.jbutton.which, Control::kRawButton, event.jbutton.button,
                                   event.jbutton.state));
      break;
    case SDL_JOYAXISMOTION:
      out.emplace_back(ControlMoved{
          event.jaxis.which, {Control::kRawAxis, event.jaxis.axis}, AxisValue(event.jaxis.value)});
      break;
    case SDL_JOYHATMOTION:
      TranslateHat(event.jhat, out);
      break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
      out.emplace_back(ButtonMoved(event.cbutton.which, Control::kButton, event.cbutton.button,
                                   event.cbutton.state));
      break;
    case SDL_CONTROLLERAXISMOTION:
      out.emplace_back(ControlMoved{
          event.caxis.which, {Control::kAxis, event.caxis.axis}, AxisValue(event.caxis.value)});
      break;
    default:
      break;
  }
}

void InputDevices::Add(int deviceIndex, Events& out) {
  auto device = std::make_unique<OpenDevice>(deviceIndex);
  if (!device->IsOpen() || mDevices.contains(device->Id())) return;
  device->Announce(out);
  const DeviceId id = device->Id();
  mDevices.emplace(id, std::move(device));
}

}  // namespace platform
