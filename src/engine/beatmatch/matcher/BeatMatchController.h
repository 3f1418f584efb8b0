#pragma once

#include <memory>

#include "engine/beatmatch/matcher/BeatMatchControllerSink.h"
#include "engine/obj/Object.h"

class JoypadData;

/// Turns the buttons of one user's pad into the events of an instrument. The player owns it, and
/// its sink must outlive it.
class BeatMatchController : public Vtn::Object {
 public:
  static constexpr int kNumSlots = 5;

  /// Both give -1 for none.
  virtual int ButtonToSlot(int button) const;
  virtual int SlotToButton(int slot) const;
  virtual void Poll() {}

  /// Disabling lets go of the frets, and enabling takes up those that are held.
  void Disable(bool disabled);
  bool IsDisabled() const { return mDisabled; }
  /// Reports the frets that differ from the pad.
  virtual void ReconcileFretState();
  /// Bit n is set while slot n is held.
  int GetFretButtons() const { return mFretMask; }
  /// From 0 at rest to -1.
  virtual float GetWhammyBar() const = 0;

  virtual void EnableShift(bool) {}
  /// Whether a guitar's solo frets are in use.
  virtual bool IsShifted() const { return false; }
  /// How hard a pad was hit; 0 when it cannot tell.
  virtual int GetVelocityBucket(int /*slot*/) const { return 0; }
  /// The drum sample that a hit on the slot should play.
  virtual int GetVirtualSlot(int slot) const { return slot; }
  /// Makes pads sound as cymbals in fills.
  virtual void UseAlternateMapping(bool) {}
  virtual bool IsAlternateMapping() const { return false; }
  /// On drums, playing left-handed leaves the kick where it is.
  void SetDrumLayout(bool drums) { mDrumLayout = drums; }

 protected:
  BeatMatchController(int user, const DataArray* config, BeatMatchControllerSink* sink,
                      bool disabled, bool lefty);

  int UserNum() const { return mUser; }
  /// Null while the user has no controller.
  const JoypadData* Pad() const;
  BeatMatchControllerSink& Sink() const { return *mSink; }
  int ForceMercuryButton() const { return mForceMercuryButton; }
  bool IsLefty() const { return mLefty; }
  bool IsDrumLayout() const { return mDrumLayout; }
  void SetFretHeld(int slot, bool held);

 private:
  /// The partner of `value` in the pairs of "slots", where it is on this side (0 or 1).
  int FindInSlots(int value, int side) const;

  int mUser;
  BeatMatchControllerSink* mSink;
  DataArrayPtr mSlots;
  int mForceMercuryButton;
  bool mDisabled;
  bool mLefty;
  bool mDrumLayout = false;
  int mFretMask = 0;
};

/// `config` is the controller type's entry in "beatmatcher" "controllers". The sink is told of the
/// result, which is null for a kind of controller that plays no gems.
std::unique_ptr<BeatMatchController> NewController(int user, const DataArray* config,
                                                   BeatMatchControllerSink* sink, bool disabled,
                                                   bool lefty);

/// "guitar" or "joypad", by "beatmatch_controller_mapping".
Symbol ControllerKind(Symbol controllerType);
