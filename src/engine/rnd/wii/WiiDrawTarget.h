#pragma once

/// Somewhere drawing can go: the screen or a texture. One target is current at a time.
class WiiDrawTarget {
 public:
  virtual ~WiiDrawTarget() {
    if (sCurrentTarget == this) sCurrentTarget = nullptr;
  }

  /// Has the current target keep what was drawn for it, and takes its place.
  void MakeDrawTarget() {
    if (sCurrentTarget == this) return;
    if (sCurrentTarget) sCurrentTarget->CopyContent(true);
    sCurrentTarget = this;
    MakeCurrent();
  }

  /// Keeps what has been drawn. With `clear`, the place where it was drawn is cleared afterwards.
  virtual void CopyContent([[maybe_unused]] bool clear) {}

 protected:
  /// Points the device at this target.
  virtual void MakeCurrent() = 0;
  bool IsCurrentTarget() const { return sCurrentTarget == this; }

 private:
  static inline WiiDrawTarget* sCurrentTarget = nullptr;
};
