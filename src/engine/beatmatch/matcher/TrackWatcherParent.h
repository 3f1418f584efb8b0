#pragma once

/// While set, drummers' kicks play themselves.
extern bool gKickAutoplay;

/// What a TrackWatcher asks of its BeatMatcher.
class TrackWatcherParent {
 public:
  virtual ~TrackWatcherParent() = default;

  virtual float GetNow() const = 0;
  virtual int GetTick() const = 0;

  virtual bool InFillNow() const = 0;
  virtual bool InFill(int tick, bool includeEnd) const = 0;
  virtual bool FillsEnabled(int tick) const = 0;
  virtual bool InSolo(int tick) const = 0;
  virtual bool InCoda(int tick) const = 0;
  /// In the part of the coda where anything goes.
  virtual bool InCodaFreestyle(int tick, bool includeEnd) const = 0;

  virtual float GetWhammyBar() const = 0;
  virtual int GetVelocityBucket(int slot) const = 0;
  virtual int GetVirtualSlot(int slot) const = 0;

  /// Watchers are not `external`; see BeatMatcher::DrivePitchBendExternally.
  virtual void SetPitchBend(int track, float semitones, bool external) = 0;
  virtual void ResetPitchBend(int track) = 0;
  virtual void SetButtonMashingMode(bool on) = 0;
  virtual void PlayDrum(int slot, bool fill, float db) = 0;
};
