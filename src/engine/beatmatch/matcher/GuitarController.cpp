#include "engine/beatmatch/matcher/GuitarController.h"

#include <algorithm>
#include <bit>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"

GuitarController::GuitarController(int user, const DataArray* config, BeatMatchControllerSink* sink,
                                   bool disabled, bool lefty)
    : BeatMatchController(user, config, sink, disabled, lefty),
      mStyle(StyleNamed(config->FindOr("controller_style", Symbol()))),
      mShiftButton(config->FindOr("shift_button", -1)) {
  if (const DataArray* buttons = config->FindArray("strum_buttons", false)) {
    for (const DataNode& button : buttons->Nodes(1)) mStrumButtons.push_back(button.Int(buttons));
  } else {
    mStrumButtons = {lefty ? kPadDown : kPadUp, lefty ? kPadUp : kPadDown};
  }
  JoypadSubscribe(this);
}

GuitarController::~GuitarController() { JoypadUnsubscribe(this); }

GuitarController::Style GuitarController::StyleNamed(Symbol name) {
  if (name == "vt_ps3") return Style::kVtPs3;
  if (name == "vt_xbox") return Style::kVtXbox;
  if (name == "ro_xbox") return Style::kRoXbox;
  if (name == "ro_ps3") return Style::kRoPs3;
  return name == "vt_wii" ? Style::kVtWii : Style::kPs2;
}

int GuitarController::TiltButton() const {
  if (mStyle == Style::kRoXbox) return -1;
  return mStyle == Style::kPs2 || mStyle == Style::kRoPs3 ? kPadL2 : kPadTilt;
}

void GuitarController::Poll() {
  constexpr float kSensorGain = -4.65f;
  const JoypadData* pad = Pad();
  if (!pad || IsDisabled()) return;
  if (mStyle == Style::kVtXbox || mStyle == Style::kRoXbox) {
    Sink().MercurySwitch(-pad->GetAxis(kAxisRY));
  } else if (mStyle == Style::kRoPs3) {
    Sink().MercurySwitch(kSensorGain * pad->GetAxis(kAxisSX));
  }
}

void GuitarController::ReconcileFretState() {
  BeatMatchController::ReconcileFretState();
  const JoypadData* pad = Pad();
  if (!pad) return;
  Sink().ForceMercurySwitch(pad->IsHeld(ForceMercuryButton()));
  if (TiltButton() != -1) Sink().MercurySwitch(pad->IsHeld(TiltButton()) ? 1 : 0);
}

float GuitarController::GetWhammyBar() const {
  const JoypadData* pad = Pad();
  if (!pad || !pad->IsConnected()) return 0;
  float bend = -(1 + pad->GetAxis(kAxisRX)) / 2;
  if (mStyle == Style::kPs2) bend = pad->GetAxis(kAxisLY);
  if (mStyle == Style::kRoPs3) bend = -pad->GetAxis(kAxisRX);
  return std::min(bend, 0.0f);
}

bool GuitarController::IsShifted() const { return Pad() && Pad()->IsHeld(mShiftButton); }

int GuitarController::GetCurrentSlot() const {
  return static_cast<int>(std::bit_width(static_cast<unsigned>(GetFretButtons()))) - 1;
}

DataNode GuitarController::Handle(DataArray* msg, bool warn) {
  static const MessageTable<GuitarController> kMessages{
      {ButtonDownMsg::kType, &GuitarController::OnButtonDown},
      {ButtonUpMsg::kType, &GuitarController::OnButtonUp},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void GuitarController::OnButtonDown(const ButtonDownMsg& msg) {
  if (IsDisabled() || msg.UserNum() != UserNum()) return;
  const int button = msg.Button();
  if (const auto strum = std::ranges::find(mStrumButtons, button); strum != mStrumButtons.end()) {
    Sink().Swing(GetCurrentSlot(), true, strum != mStrumButtons.begin(), false);
  } else if (button == ForceMercuryButton()) {
    Sink().ForceMercurySwitch(true);
  } else if (button == TiltButton()) {
    Sink().MercurySwitch(1);
  } else if (const int slot = ButtonToSlot(button); slot != -1) {
    OnFretDown(slot);
  }
}

void GuitarController::OnButtonUp(const ButtonUpMsg& msg) {
  if (IsDisabled() || msg.UserNum() != UserNum()) return;
  const int button = msg.Button();
  if (std::ranges::count(mStrumButtons, button) > 0) {
    Sink().ReleaseSwing();
  } else if (button == TiltButton()) {
    Sink().MercurySwitch(0);
  } else if (button == ForceMercuryButton()) {
    Sink().ForceMercurySwitch(false);
  } else if (const int slot = ButtonToSlot(button); slot != -1) {
    OnFretUp(slot);
  }
}

void GuitarController::OnFretDown(int slot) {
  SetFretHeld(slot, true);
  Sink().FretButtonDown(slot);
  const bool tapped = IsShifted() && Sink().Swing(slot, false, true, true);
  if (!tapped) Sink().NonStrumSwing(slot, true);
}

void GuitarController::OnFretUp(int slot) {
  SetFretHeld(slot, false);
  Sink().FretButtonUp(slot);
  const int below = GetCurrentSlot();
  if (below != -1 && slot > below) Sink().NonStrumSwing(below, false);
}
