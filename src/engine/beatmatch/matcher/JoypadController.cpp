#include "engine/beatmatch/matcher/JoypadController.h"

#include <algorithm>

#include "engine/beatmatch/matcher/DrumPlayer.h"
#include "engine/obj/MessageTable.h"

namespace {

enum DrumSlot : int { kKick, kRed, kYellow, kBlue, kGreen };

}  // namespace

JoypadController::JoypadController(int user, const DataArray* config, BeatMatchControllerSink* sink,
                                   bool disabled, bool lefty)
    : BeatMatchController(user, config, sink, disabled, lefty),
      mJoypadClient(user, this),
      mVelocityAxes(config->FindArray("velocity_axes", false)),
      mVelocityPressures(config->FindArray("velocity_pressures", false)) {
  if (const DataArray* dpad = config->FindArray("dpad_for_navigation", false)) ConfigureDpad(dpad);
}

void JoypadController::ConfigureDpad(const DataArray* config) {
  mDpadForNavigation = config->Bool(1);
  mJoypadClient.SetVirtualDpad(config->FindOr("virtual_dpad", false));
  if (config->FindOr("repeat_dpad", false)) {
    mJoypadClient.SetRepeatMask(ButtonBit(kPadLeft) | ButtonBit(kPadRight));
  }
  if (float ms = 0; config->FindData("repeat_ms", ms, false)) mJoypadClient.SetRepeatMs(ms);
  if (float ms = 0; config->FindData("hold_ms", ms, false)) mJoypadClient.SetHoldMs(ms);
}

int JoypadController::MapSlot(int slot) const {
  if (!IsLefty() || slot == -1) return slot;
  if (!IsDrumLayout()) return kNumSlots - 1 - slot;
  return slot == kKick ? kKick : kNumSlots - slot;
}

int JoypadController::ButtonToSlot(int button) const {
  return MapSlot(BeatMatchController::ButtonToSlot(button));
}

int JoypadController::SlotToButton(int slot) const {
  return BeatMatchController::SlotToButton(MapSlot(slot));
}

float JoypadController::GetWhammyBar() const {
  return Pad() ? std::min(Pad()->GetAxis(kAxisLY), 0.0f) : 0;
}

int JoypadController::GetVelocityBucket(int slot) const {
  const DataArray* table = mVelocityAxes ? mVelocityAxes : mVelocityPressures;
  const DataArray* entry = table ? table->FindArray(MapSlot(slot), false) : nullptr;
  if (!entry || !Pad()) return 0;
  return mVelocityAxes ? Pad()->GetVelocityBucket(entry->Sym(1))
                       : Pad()->GetPressureBucket(static_cast<JoypadButton>(entry->Int(1)));
}

// A cymbal shares its button with the drum of its colour. The kit adds one flag for "a cymbal" and
// one for "a drum", and holds up for the yellow cymbal and down for the blue.
int JoypadController::GetVirtualSlot(int slot) const {
  const JoypadData* pad = IsLefty() ? nullptr : Pad();
  const auto held = [pad](JoypadButton button) { return pad && pad->IsHeld(button); };
  const auto isCymbal = [&](bool itsOwnSignal) {
    return held(kPadCymbal) && (itsOwnSignal || !held(kPadShift));
  };
  switch (slot) {
    case kYellow: {
      const bool hat = pad && pad->HasYellowCymbal() ? isCymbal(held(kPadUp)) : mAlternateMapping;
      return hat ? kSampleHat : kSampleTom1;
    }
    case kBlue:
      return isCymbal(held(kPadDown)) ? kSampleRide : kSampleTom2;
    case kGreen: {
      const bool crash = pad && pad->HasGreenCymbal() ? isCymbal(!held(kPadUp) && !held(kPadDown))
                                                      : mAlternateMapping;
      return crash ? kSampleCrash : kSampleTom3;
    }
    default:
      return slot;
  }
}

DataNode JoypadController::Handle(DataArray* msg, bool warn) {
  static const MessageTable<JoypadController> kMessages{
      {ButtonDownMsg::kType, &JoypadController::OnButtonDown},
      {ButtonUpMsg::kType, &JoypadController::OnButtonUp},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void JoypadController::OnButtonDown(const ButtonDownMsg& msg) {
  if (IsDisabled()) return;
  const int button = msg.Button();
  if (button == ForceMercuryButton()) {
    Sink().ForceMercurySwitch(true);
  } else if (mDpadForNavigation && (button == kPadLeft || button == kPadRight)) {
    Sink().ChangeTrack(button == kPadLeft ? -1 : 1);
  } else if (const int slot = ButtonToSlot(button); slot != -1) {
    Sink().Swing(slot, false, true, false);
    SetFretHeld(slot, true);
  }
}

void JoypadController::OnButtonUp(const ButtonUpMsg& msg) {
  if (IsDisabled()) return;
  if (msg.Button() == ForceMercuryButton()) Sink().ForceMercurySwitch(false);
  if (const int slot = ButtonToSlot(msg.Button()); slot != -1) {
    Sink().FretButtonUp(slot);
    SetFretHeld(slot, false);
  }
}
