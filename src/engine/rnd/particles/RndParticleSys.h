#pragma once

#include <vector>

#include "engine/rnd/particles/RndParticle.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndMesh;

/// Emits particles from a box or a mesh, and moves and fades them until they die. It lives in a
/// scene and runs on the song clock while it is being drawn, or else on its animation frame. The
/// back end's subclass draws the particles.
///
/// Particles are kept in a relative space, which follows a share of some object's motion: with none
/// they trail behind a moving emitter, and with all they move with it.
///
/// A Vector2 here is a range: each particle draws a value between x and y.
class RndParticleSys : public RndAnimatable,
                       public RndPollable,
                       public RndTransformable,
                       public RndDrawable {
 public:
  OBJ_CLASS_NAME("ParticleSys")

  /// Carried by scene records; all types behave alike.
  enum Type : int { kBasic = 0 };

  static constexpr int kMaxParticles = 250;

  RndParticleSys();
  ~RndParticleSys() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void Highlight() override { RndDrawable::Highlight(); }

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  void Enter() override;
  void Poll() override;
  /// Brings the particles up to date for drawing.
  void DrawShowing() override;
  void Mats(std::vector<RndMat*>& mats) override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;

  // The live particles

  /// The newest; the others follow through `next`.
  RndParticle* ActiveParticles() const { return mFirst; }
  int NumActiveParticles() const { return mNumActive; }
  /// From the particles' space to the world.
  const Transform& RelativeXfm() const { return mRelativeXfm; }
  int MaxParticles() const { return mMaxParticles; }
  /// Frees all particles and sets the maximum, which is lowered for a band of more than two.
  virtual void SetPool(int max, Type type);
  /// A new first particle, whatever the maximum; null when the pool is empty.
  RndParticle* AllocParticle();
  /// Returns the particle that followed it, so that a loop can free as it walks.
  RndParticle* FreeParticle(RndParticle* particle);
  void FreeAllParticles();
  /// Gives a particle its values at birth. Without a transform the emitter's own is used.
  void InitParticle(float frame, RndParticle* particle, const Transform* emitterToRelative);
  /// Emits that many with the next step; or at once, and then regardless of the maximum.
  void ExplicitParticles(int count, bool now);
  /// From the emitter's space to the particles'.
  Transform MakeLocToRel();

  // Settings

  RndMat* Mat() const { return mMat; }
  void SetMat(RndMat* mat);
  RndMesh* Mesh() const { return mMesh; }
  /// Emits from the surface of the mesh, and sits on it; null returns to the box.
  void SetMesh(RndMesh* mesh);
  /// A null parent stands for the system itself.
  void SetRelativeMotion(float fraction, RndTransformable* parent);
  /// Spreads each step's particles over that many places along the emitter's path.
  void SetSubSamples(int count);
  void SetFrameDrive(bool frameDriven);
  /// Makes the particles' time stand still while they are not drawn.
  void SetPauseOffscreen(bool pause);
  /// Freezes the particles as they are.
  virtual void SetPreserveParticles(bool preserve) { mPreserve = preserve; }

  const Vtn::Color& StartColorLow() const { return mEmitter.startColorLow; }
  const Vtn::Color& StartColorHigh() const { return mEmitter.startColorHigh; }
  const Vtn::Color& EndColorLow() const { return mEmitter.endColorLow; }
  const Vtn::Color& EndColorHigh() const { return mEmitter.endColorHigh; }
  void SetStartColor(const Vtn::Color& low, const Vtn::Color& high);
  void SetEndColor(const Vtn::Color& low, const Vtn::Color& high);
  const Vector2& EmitRate() const { return mEmitter.emitRate; }
  const Vector2& Speed() const { return mEmitter.speed; }
  const Vector2& Life() const { return mEmitter.life; }
  const Vector2& StartSize() const { return mEmitter.startSize; }
  void SetEmitRate(float low, float high) { mEmitter.emitRate = {low, high}; }
  void SetSpeed(float low, float high) { mEmitter.speed = {low, high}; }
  void SetLife(float low, float high) { mEmitter.life = {low, high}; }
  void SetStartSize(float low, float high) { mEmitter.startSize = {low, high}; }

  /// The settings that are plain values; any may be changed at any time.
  struct Emitter {
    Vector2 life{100, 100};
    Vector3 boxExtent1;
    Vector3 boxExtent2;
    Vector2 speed{1, 1};
    Vector2 pitch;  ///< Radians. With no pitch and no yaw, particles go along y.
    Vector2 yaw;
    Vector2 emitRate{1, 1};  ///< Particles in a frame.
    Vector2 startSize{1, 1};
    Vector2 deltaSize;
    Vtn::Color startColorLow;
    Vtn::Color startColorHigh;
    Vtn::Color endColorLow;
    Vtn::Color endColorHigh;
    Vector3 force;  ///< An acceleration in world space.
    bool spin = false;
    Vector2 startOffset;
    bool preSpawn = false;  ///< On entering, look as if it had long been running.
    int maxBursts = 0;
    Vector2 timeBetweenBursts{15, 35};
    Vector2 burstPeakRate{4, 8};
    Vector2 burstDuration{20, 30};
    // Scenes and scripts carry these, but they have no effect.
    Vector2 rpm;
    float rpmDrag = 0;
    bool randomDirection = true;
    Vector2 endOffset;
    float screenAspect = 1;

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  };
  Emitter& Settings() { return mEmitter; }
  const Emitter& Settings() const { return mEmitter; }

 private:
  /// A spell of extra emission that swells and dies away.
  class Burst {
   public:
    bool Set(float peakRate, float duration);
    /// The particles of the next `frames`; negative once the burst is over.
    float Emit(float frames);

   private:
    float mPeakRate = 0;
    float mHalfDuration = 0;
    float mRemaining = 0;
  };

  float CalcFrame() const;
  bool HasSomethingToEmit() const;
  void UpdateRelativeXfm();
  void UpdateParticles();
  void ForgetUnseen();
  void RunFastForward();
  void MoveParticles(float now, float frames);
  void FreeDeadParticles(float now);
  void CreateSubSampled(float now, float frames, const Transform& locToRel);
  void CreateParticles(float now, float frames, const Transform& locToRel);
  float CheckBursts(float frames);
  Transform WorldToRelative() const;

  void LoadEmitter(BinStream& in, int rev);
  void LoadSpin(BinStream& in, int rev);
  void LoadRetiredFields(BinStream& in, int rev);
  void LoadMotion(BinStream& in, int rev);
  void LoadParticles(BinStream& in);
  void CopyParticles(const RndParticleSys& from);
  void SetRelativeParent(RndTransformable* parent) { SetRelativeMotion(mRelativeMotion, parent); }
  /// Returns whether nothing is emitted any more.
  bool AddEmitRate(float delta);
  void OnSetRotate(bool spin, float low, float high, std::optional<float> drag);

  Emitter mEmitter;
  int mMaxParticles = 0;
  Type mType = kBasic;
  ObjPtr<RndMat> mMat{this};
  ObjPtr<RndMesh> mMesh{this};
  ObjPtr<RndTransformable> mBounce{this};               ///< Its xy plane turns particles back.
  ObjOwnerPtr<RndTransformable> mRelativeParent{this};  ///< Never null.
  float mRelativeMotion = 0;
  int mSubSamples = 0;
  bool mPreserve = false;
  bool mFrameDrive = false;
  bool mPauseOffscreen = false;

  RndParticle* mFirst = nullptr;
  int mNumActive = 0;
  float mParticlesOwed = 0;
  int mExplicitPending = 0;
  bool mPreSpawnPending = false;
  std::vector<Burst> mBursts;
  float mFramesToNextBurst = 0;
  float mLastFrame = 0;
  float mPausedFrames = 0;  ///< How far the particles' time has fallen behind the clock.
  int mPollsSinceDrawn = 0;
  Transform mRelativeXfm;
  Transform mLastParentXfm;
  Transform mLastLocToRel;
};
