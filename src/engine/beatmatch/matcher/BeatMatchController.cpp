#include "engine/beatmatch/matcher/BeatMatchController.h"

#include "engine/beatmatch/BeatMatchUtil.h"
#include "engine/beatmatch/matcher/GuitarController.h"
#include "engine/beatmatch/matcher/JoypadController.h"
#include "engine/os/input/Joypad.h"
#include "engine/system/SystemConfig.h"

BeatMatchController::BeatMatchController(int user, const DataArray* config,
                                         BeatMatchControllerSink* sink, bool disabled, bool lefty)
    : mUser(user),
      mSink(sink),
      mSlots(config->FindArray("slots")),
      mForceMercuryButton(config->FindOr("force_mercury", -1)),
      mDisabled(disabled),
      mLefty(lefty) {}

int BeatMatchController::ButtonToSlot(int button) const { return FindInSlots(button, 0); }

int BeatMatchController::SlotToButton(int slot) const { return FindInSlots(slot, 1); }

int BeatMatchController::FindInSlots(int value, int side) const {
  for (int pair = 1; pair + 1 < mSlots->Size(); pair += 2) {
    if (mSlots->Int(pair + side) == value) return mSlots->Int(pair + 1 - side);
  }
  return -1;
}

void BeatMatchController::Disable(bool disabled) {
  mDisabled = disabled;
  if (!disabled) return ReconcileFretState();
  for (int slot = 0; slot < kNumSlots; ++slot) {
    if (mFretMask & SlotBit(slot)) mSink->FretButtonUp(slot);
  }
  mFretMask = 0;
}

void BeatMatchController::ReconcileFretState() {
  const JoypadData* pad = Pad();
  if (!pad) return;
  for (int slot = 0; slot < kNumSlots; ++slot) {
    const bool held = pad->IsHeld(SlotToButton(slot));
    if (held == static_cast<bool>(mFretMask & SlotBit(slot))) continue;
    SetFretHeld(slot, held);
    held ? mSink->FretButtonDown(slot) : mSink->FretButtonUp(slot);
  }
}

const JoypadData* BeatMatchController::Pad() const { return JoypadGetData(mUser); }

void BeatMatchController::SetFretHeld(int slot, bool held) {
  mFretMask = held ? mFretMask | SlotBit(slot) : mFretMask & ~SlotBit(slot);
}

std::unique_ptr<BeatMatchController> NewController(int user, const DataArray* config,
                                                   BeatMatchControllerSink* sink, bool disabled,
                                                   bool lefty) {
  const Symbol kind = ControllerKind(config->Sym(0));
  std::unique_ptr<BeatMatchController> controller;
  if (kind == "guitar") {
    controller = std::make_unique<GuitarController>(user, config, sink, disabled, lefty);
  } else if (kind == "joypad") {
    controller = std::make_unique<JoypadController>(user, config, sink, disabled, lefty);
  }
  sink->SetController(controller.get());
  if (controller && !disabled) controller->ReconcileFretState();
  return controller;
}

Symbol ControllerKind(Symbol controllerType) {
  return SystemConfig("beatmatcher", "controllers", "beatmatch_controller_mapping")
      ->Find<Symbol>(controllerType);
}
