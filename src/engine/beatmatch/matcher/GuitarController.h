#pragma once

#include <vector>

#include "engine/beatmatch/matcher/BeatMatchController.h"

struct ButtonDownMsg;
struct ButtonUpMsg;

/// A guitar: five frets, a strum bar, a whammy bar and a tilt sensor.
class GuitarController : public BeatMatchController {
 public:
  GuitarController(int user, const DataArray* config, BeatMatchControllerSink* sink, bool disabled,
                   bool lefty);
  ~GuitarController() override;

  void Poll() override;
  void ReconcileFretState() override;
  float GetWhammyBar() const override;
  bool IsShifted() const override;

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  /// Where a make of guitar reports its whammy bar and its tilt.
  enum class Style { kPs2, kVtPs3, kVtXbox, kRoXbox, kRoPs3, kVtWii };

  static Style StyleNamed(Symbol name);
  /// -1 when tilt comes only from an axis.
  int TiltButton() const;
  /// The highest fret held, or -1.
  int GetCurrentSlot() const;
  void OnButtonDown(const ButtonDownMsg& msg);
  void OnButtonUp(const ButtonUpMsg& msg);
  void OnFretDown(int slot);
  void OnFretUp(int slot);

  Style mStyle;
  std::vector<int> mStrumButtons;  ///< The first strums up, and the others down.
  int mShiftButton;
};
