#pragma once

class RndCam;

/// What characters know of a scene in which they perform. A venue's directory implements it.
class CharStage {
 public:
  /// The stage that is being shown, or null. Whoever shows it keeps this up to date.
  static inline CharStage* sCurrent = nullptr;

  virtual ~CharStage() = default;

  /// The camera that films the stage, or null.
  virtual RndCam* StageCam() = 0;
};
