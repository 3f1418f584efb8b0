#pragma once

#include <array>
#include <memory>

#include "engine/math/Rect.h"

class Character;
class RndCam;
class RndEnviron;
class RndMat;
class RndMesh;
class RndTex;
struct Vector3;

/// The camera, textures and material with which crowds turn characters into flat pictures. A
/// texture has room for `kPictures`, so draw those before more are taken. All crowds share one of
/// these.
class CrowdImpostors {
 public:
  static constexpr int kNumLods = 2;
  static constexpr int kColumns = 3;
  static constexpr int kRows = 2;
  static constexpr int kPictures = kColumns * kRows;

  static std::shared_ptr<CrowdImpostors> Share();

  CrowdImpostors();
  ~CrowdImpostors();

  RndMat& Mat() { return *mMat; }
  void SetLod(int lod);

  /// A quad that faces the camera and shows the picture, half as wide as high.
  std::unique_ptr<RndMesh> BuildBillboard(float height);
  /// Cuts it down to a part of that picture, so that no empty pixels are filled.
  static void Crop(RndMesh& billboard, float height, int picture, const Vtn::Rect& part);
  /// Whether `viewer` sees any of that part, on a quad in that place.
  static bool IsInView(RndCam& viewer, const Vector3& place, float height, const Vtn::Rect& part);

  /// Frames a character at the origin as `viewer` would see one that stood on `ground`.
  void Aim(RndCam& viewer, const Vector3& ground, float height);
  /// The part of the picture that the character covers.
  Vtn::Rect Bounds(Character& character) const;
  /// `env` may be null. The pictures are there once another camera is selected.
  void TakePicture(Character& character, int picture, RndEnviron* env);

 private:
  std::array<std::unique_ptr<RndTex>, kNumLods> mTextures;
  std::unique_ptr<RndMat> mMat;
  std::unique_ptr<RndCam> mCam;
};
