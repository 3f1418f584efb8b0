#pragma once

#include <memory>
#include <optional>

#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndPollable.h"

class RndCam;
class RndDir;
class RndMat;
class RndMovie;
class RndTex;
class RndTransformable;

/// Drives the material of a venue's big screen. It shows, by preference, a texture that a script
/// has set, a close-up of a target cut out of the frame, or a movie; a movie of snow may lie over
/// any of them. Lives in a venue.
class VideoScreen : public RndPollable {
 public:
  OBJ_CLASS_NAME("VideoScreen")

  VideoScreen();
  ~VideoScreen() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;

  void Poll() override;

 private:
  /// A window of the frame.
  struct CloseUp {
    Vector2 center;  ///< In fractions of the screen.
    float size = 0;  ///< In halves of the screen's height.
  };

  void SetupMaterials();
  void RestartMovie();

  /// Null while there is nothing to follow.
  RndTransformable* CloseUpPoint() const;
  std::optional<CloseUp> FindCloseUp(RndCam& cam, const Vector3& point) const;
  /// -1 for a target that has no sphere or is out of view.
  float WantedSize(RndCam& cam) const;
  void ShowCloseUp(const CloseUp& closeUp);
  void ShowMovie();
  void PollSnow();

  ObjPtr<RndMat> mScreenMat{this};
  ObjPtr<RndMovie> mSnowMovie{this};
  ObjPtr<RndMovie> mMovie{this};
  ObjPtr<RndDir> mTarget{this};
  ObjPtr<RndTransformable> mTargetPart{this};
  ObjPtr<RndTex> mOverrideTex{this};
  float mTargetMinSize = 0;
  float mTargetScale = 2;      ///< Divides the target's size on the screen.
  float mTargetMaxExpand = 2;  ///< How far the screen's edges may narrow the window.
  float mSnowBlend = 0;
  float mStartSeconds = 0;

  std::unique_ptr<RndTex> mFrameTex;
  std::unique_ptr<RndMat> mSnowMat;
};
