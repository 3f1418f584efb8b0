#pragma once

/// A full-screen pass that the renderer runs once a frame, after the world and before whatever is
/// drawn over it. Its owner registers it with the renderer and unregisters it before it dies.
class PostProcessor {
 public:
  virtual ~PostProcessor() = default;

  /// Called on every pass, before any `DoPost`, while the picture is the world alone.
  virtual void EndWorld() {}
  virtual void DoPost() {}
  /// Lower runs first.
  virtual float Priority() const { return 1.0f; }
};
