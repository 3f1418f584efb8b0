#pragma once

#include <memory>

#include "engine/math/Color.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndEnviron;
class RndFlare;
class RndLight;
class RndMat;
class RndMesh;
class RndTex;

/// A stage light that shines along its y axis: a lamp body (the light can), a lens, a flare, a beam
/// and a spot on the floor, any of which may be missing. It follows a target, or turns as lighting
/// presets say. It lights nothing itself, but carries real lights, its slaves, along.
///
/// It lives in a venue and leaves its drawing to the SpotlightDrawer. Its parts take its colour as
/// their ambient light. Several spotlights can show the colour of one, their colour owner.
class Spotlight : public RndDrawable, public RndTransformable, public RndPollable {
 public:
  OBJ_CLASS_NAME("Spotlight")

  /// What the beam's mesh is made from. Borders are the fractions over which it fades out.
  struct BeamDef {
    /// Only for beams of the NG style.
    enum Shape : int { kCone, kPyramid, kSheet, kFacingQuad, kTurningQuad };

    explicit BeamDef(Vtn::Object* owner) : mat(owner), xsection(owner), cutouts(owner) {}

    /// `rev` is that of the spotlight's record.
    void Load(BinStream& in, int rev);

    bool isCone = false;  ///< Otherwise a strip that turns to face the camera.
    float length = 100;
    float topRadius = 4;  ///< At the lamp.
    float bottomRadius = 30;
    float topSideBorder = 0.1f;
    float bottomSideBorder = 0.3f;
    float bottomBorder = 0.5f;
    float offset = 0;
    Vector2 angleOffset;  ///< Degrees about x and z.
    float brighten = 1;
    float expand = 1;
    Shape shape = kCone;
    int sections = 0;
    int segments = 0;
    ObjPtr<RndMat> mat;
    ObjPtr<RndTex> xsection;
    ObjPtrList<RndDrawable> cutouts;
  };

  /// Registers the class and makes what all spotlights share. After the renderer's Init.
  static void Init();
  static void Terminate();
  /// Makes `light` the ambient light of the parts that are drawn next. The caller restores the
  /// environment.
  static void SelectLight(const Vtn::Color& light);

  Spotlight();
  ~Spotlight() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void Highlight() override {}

  void Poll() override;
  void DrawShowing() override;
  void Mats(std::vector<RndMat*>& mats) override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  /// Only the light can collides.
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;

  // These read and write the colour owner's values.

  const Vtn::Color& Color() const { return mColorOwner->mColor; }
  float Intensity() const { return mColorOwner->mIntensity; }
  Vtn::Color Light() const { return Color() * Intensity(); }
  void SetColorIntensity(const Vtn::Color& color, float intensity);
  /// 0xBBGGRR.
  void SetColor(int packed);
  void SetIntensity(float intensity) { SetColorIntensity(Color(), intensity); }

  bool FlareEnabled() const { return mSettings.flareEnabled; }
  void SetFlareEnabled(bool enabled);
  /// A billboard shows whatever stands in front of it.
  void SetFlareIsBillboard(bool billboard);
  RndFlare& Flare() const { return *mFlare; }
  /// Null when the beam has no length.
  RndMesh* BeamMesh() const { return mBeamMesh.get(); }

  // Aiming

  RndTransformable* Target() const { return mSettings.target; }
  /// The name of an object inside the target to aim at instead.
  Symbol Subpart() const { return mSettings.subpart; }
  void SetTarget(RndTransformable* target, Symbol subpart);
  /// What it aims at, or null.
  RndTransformable* ResolveTarget() const;
  /// The rotation that points it at `aim`.
  Vtn::Matrix3 CalculateDirection(RndTransformable* aim);
  /// A spotlight that has stopped aiming never aims or shines again.
  bool Aims() const { return mAims; }
  void StopAiming() { mAims = false; }

  bool AnimateColorFromPreset() const { return mSettings.animateColorFromPreset; }
  bool AnimatePositionFromPreset() const { return mSettings.animatePositionFromPreset; }
  const Vtn::Quat& PresetOrientation() const { return mPresetOrientation; }
  /// The next poll turns the spotlight so.
  void SetPresetOrientation(const Vtn::Quat& orientation);

  /// Whether there is a floor spot: it needs a material, and a floor target whose y axis is not
  /// level.
  bool DoFloorSpot() const;
  const Transform& FloorSpotXfm() const { return mFloorSpotXfm; }

  // The parts, for the drawer. Each draws nothing when the spotlight lacks it.

  bool SortsLightCan() const { return mSettings.lightCanSort; }
  /// False without a light can; one without a bounding sphere is always in view.
  bool LightCanInView() const;
  void DrawLightCan();
  /// The spotlights among them draw apart, since each is lit by its own colour.
  void DrawAdditionalObjects();
  void DrawAdditionalSpotlights();
  void DrawLens();
  void DrawBeam();
  void DrawFlare();
  void DrawTargetShadow();
  void DrawFloorSpot();

 private:
  /// What a copy takes as it stands. Offsets are along the beam.
  struct Settings {
    explicit Settings(Vtn::Object* owner)
        : target(owner),
          lightCan(owner),
          lensMat(owner),
          spotTarget(owner),
          spotMat(owner),
          additionalObjects(owner),
          slaves(owner) {}

    ObjPtr<RndTransformable> target;
    Symbol subpart;
    bool targetShadow = false;
    float dampingConstant = 1;  ///< The share of a turn made in a second; exactly 1 is at once.
    ObjPtr<RndMesh> lightCan;
    float lightCanOffset = 0;
    bool lightCanSort = false;  ///< Drawn in the spotlight's own turn, and not by the drawer.
    ObjPtr<RndMat> lensMat;
    float lensSize = 0;
    float lensOffset = 0;
    bool flareEnabled = true;
    bool flareIsBillboard = true;
    float flareOffset = 0;
    ObjPtr<RndTransformable> spotTarget;  ///< Gives the floor's height, in place of the target.
    ObjPtr<RndMat> spotMat;
    float spotScale = 30;
    float spotHeight = 0.25f;
    float alpha = -1;  ///< The beam's brightness; below 0, that of its style.
    ObjPtrList<RndDrawable> additionalObjects;
    ObjPtrList<RndLight> slaves;
    bool animateColorFromPreset = true;
    bool animatePositionFromPreset = true;
  };

  static std::unique_ptr<RndEnviron> sEnviron;
  /// The unit square that is every lens and every floor spot.
  static std::unique_ptr<RndMesh> sDiskMesh;

  static void DrawDisk(RndMat* mat, const Transform& xfm);

  template <auto kMember>
  auto& Setting() {
    return mSettings.*kMember;
  }
  template <auto kMember>
  auto& BeamSetting() {
    return mBeam.*kMember;
  }
  void SetColorOwner(Spotlight* owner) { mColorOwner = owner ? owner : this; }
  void SetBeamMat(RndMat* mat);
  RndTransformable* GetSubpart() const;
  void SetSubpart(RndTransformable* subpart);
  bool SyncSlaves(DataNode& value, DataArray* path, int index, PropOp op);
  void UpdateFlare();
  void Generate();
  /// `mask` is a SpotlightCapture.
  void PropogateToPresets(int mask);

  // SpotlightLoad.cpp

  void LoadBeam(BinStream& in, int rev);
  void LoadLightCan(BinStream& in, int rev);
  void LoadFlare(BinStream& in, int rev);
  void LoadPresetFlags(BinStream& in, int rev);
  RndMat* LoadMat(BinStream& in, int rev);

  // SpotlightAim.cpp

  void AimAt(RndTransformable& aim);
  void TurnTo(const Vtn::Matrix3& rotation);
  void UpdateBounds();
  void UpdateTransforms();
  void PlaceBeam();
  RndTransformable* FloorTarget() const;
  void CheckFloorSpotTransform();
  void UpdateFloorSpotTransform(const Transform& world);
  void UpdateSlaves();
  void CloseSlaves();

  // SpotlightDraw.cpp

  void DrawAllParts();
  /// Runs `test` on the light can, standing in its place and showing.
  template <class Test>
  auto TestLightCan(Test test);

  Settings mSettings{this};
  BeamDef mBeam{this};
  Vtn::Color mColor;
  float mIntensity = 1;
  ObjOwnerPtr<Spotlight> mColorOwner{this};  ///< Never null.
  std::unique_ptr<RndFlare> mFlare;
  std::unique_ptr<RndMesh> mBeamMesh;

  bool mAims = true;
  bool mFirstAim = true;
  Vector3 mLastTargetPosition;
  Vtn::Matrix3 mOrientation;
  Vtn::Quat mPresetOrientation;
  bool mPresetOrientationPending = false;
  bool mDrawing = false;

  // In the world.
  Transform mLightCanXfm;
  Transform mLensXfm;
  Transform mFloorSpotXfm;
  float mFloorHeight = -1.0e33f;
};

/// A character's part that old scenes aimed at without saying so, or else `subpart`.
Symbol UpgradeSubpart(RndTransformable* target, Symbol subpart);
/// The object of that name inside `target`; null when that is no directory or has none.
RndTransformable* FindSubpart(RndTransformable* target, Symbol subpart);
