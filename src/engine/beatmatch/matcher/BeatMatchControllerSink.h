#pragma once

class BeatMatchController;

/// Takes what a player does with an instrument: a BeatMatcher, or a tutorial.
class BeatMatchControllerSink {
 public:
  virtual ~BeatMatchControllerSink() = default;

  /// A strum with `slot` as the highest fret held (-1 for none), a pad hit, or a tap on a shifted
  /// fret. Returns whether it was accepted.
  virtual bool Swing(int /*slot*/, bool /*strum*/, bool /*down*/, bool /*shifted*/) {
    return false;
  }
  /// The strum bar has returned.
  virtual void ReleaseSwing() {}
  /// A hammer-on, or if not `down` a pull-off, to this fret.
  virtual void NonStrumSwing(int /*slot*/, bool /*down*/) {}
  /// The guitar's tilt, from 0 to 1.
  virtual void MercurySwitch(float /*value*/) {}
  virtual void ForceMercurySwitch(bool /*on*/) {}
  virtual void ChangeTrack(int /*direction*/) {}
  virtual void SetTrack(int /*track*/) {}
  virtual void FretButtonDown(int /*slot*/) {}
  virtual void FretButtonUp(int /*slot*/) {}
  virtual void SetController(BeatMatchController*) {}
  virtual void Sweep(unsigned char) {}
};
