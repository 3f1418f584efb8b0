#pragma once

#include <vector>

#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/world/camera/CamShotFrame.h"
#include "engine/world/camera/CameraShake.h"
#include "engine/world/venue/CrowdRotate.h"

class RndDrawable;
class RndTransAnim;
class Spotlight;
class WorldCrowd;

/// Poses the venue's camera over time, from keyframes, and meanwhile changes what the venue shows.
/// Its script type hears "start_shot", "shot_started", "shot_over" and "stop_shot", and may refuse
/// "shot_ok". Lives in a venue, whose camera manager plays it.
class CamShot : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("CamShot")

  static constexpr int kRevision = 38;

  /// Where a frame falls among the keyframes. While one holds, there is no `from`.
  struct KeyPair {
    CamShotFrame* from = nullptr;
    CamShotFrame* to = nullptr;
    float t = 1;
  };

  /// The shot that was last started and has not ended, or null.
  static inline CamShot* sCurrent = nullptr;

  static void Init();
  static void Terminate();

  CamShot();
  ~CamShot() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;

  void StartAnim() override;
  void EndAnim() override;
  void SetFrame(float frame, float blend) override;
  float EndFrame() override { return mDuration; }
  /// The same for all shots, since they move one camera.
  Vtn::Object* AnimTarget() override;

  /// 0 for a shot that runs on beats.
  float GetDurationSeconds() const;
  /// The current venue's camera; without a venue, that of the shot's own scene. May be null.
  RndCam* GetCam() const;
  /// There must be a keyframe.
  KeyPair GetKey(float frame);
  /// Gives a keyframe the camera's present placement; false without a camera.
  bool SetPos(CamShotFrame& key);

  // What the camera manager chooses by

  Symbol Category() const { return mSettings.category; }
  int Flags() const { return mSettings.flags; }
  bool Enabled() const { return mEnabled; }
  void SetEnabled(bool enabled) { mEnabled = enabled; }
  bool PlatformOk() const;
  /// Whether it may follow `previous`, which may be null.
  bool ShotOk(CamShot* previous);

  // What the venue draws by. An entry may be null.

  /// Unless empty, these are drawn in place of the venue.
  const ObjPtrList<RndDrawable>& DrawOverrides() const { return mDrawOverrides; }
  /// Drawn over the post-processed picture.
  const ObjPtrList<RndDrawable>& PostProcOverrides() const { return mPostProcOverrides; }
  Spotlight* GlowSpot() const { return mGlowSpot; }

  // The members of its crowd that are drawn as characters; see WorldCrowd::MemberId

  /// The crowd, or its members, are no longer those that the choice was made from.
  void OnCrowdChanged() { m3DCrowd.clear(); }
  const std::vector<std::pair<int, int>>& Selected3DCrowd() const { return m3DCrowd; }

 protected:
  void SetClipPlanes(float nearPlane, float farPlane);
  void SetPerPixel(bool perPixel) { mSettings.perPixel = perPixel; }

 private:
  friend class CamShotFrame;

  /// The authored values that are not references.
  struct Settings {
    bool looping = false;
    int loopKeyframe = 0;
    float nearPlane = 1;
    float farPlane = 1000;
    bool useDepthOfField = false;
    float filter = 0.9f;     ///< How fast the aim follows what moves; 0 is at once.
    float clampHeight = -1;  ///< If above 0, the least height over a single target.
    float fadeTime = 0;
    Symbol category;
    float pathEase = 0;
    int platformOnly = 0;
    CrowdRotate crowdRotate = kCrowdRotateNone;
    bool perPixel = true;
    int flags = 0;
  };

  /// What each start begins afresh. Keyframes go by index, since scripts may edit the list.
  struct Playback {
    static constexpr int kNoKey = -1;

    bool startPending = true;
    bool over = false;
    int lastFrom = kNoKey;
    int lastTo = kNoKey;
    CameraShake shake;
  };

  template <auto kMember>
  auto& Setting() {
    return mSettings.*kMember;
  }
  /// A list property that is not in force while it changes.
  template <auto kList>
  bool SyncVisibilityList(DataNode& value, DataArray* path, int index, PropOp op);

  void LoadFields(BinStream& in, int rev);
  void LoadKeyframes(BinStream& in, int rev);
  void LoadVisibility(BinStream& in, int rev);
  void LoadOldShake(BinStream& in, int rev);

  void CacheFrames();
  /// Null for an index outside the list.
  CamShotFrame* Keyframe(int index);
  void Pose(const KeyPair& keys, float blend, RndCam& cam);
  /// Where the path has carried the first keyframe by now.
  Transform PlacementOnPath() const;
  void SendToSelf(Symbol name);

  void DoHide();
  void UnHide();
  /// Empties the choice of 3D members, here and in the crowd.
  void Set3DCrowd();
  void AddPickedCrowdMembers(bool replace);

  ObjVector<CamShotFrame> mKeyframes{this};
  Settings mSettings;
  ObjPtr<RndTransAnim> mPath{this};
  ObjPtrList<RndDrawable> mHideList{this};
  ObjPtrList<RndDrawable> mShowList{this};
  ObjPtrList<RndDrawable> mDrawOverrides{this};
  ObjPtrList<RndDrawable> mPostProcOverrides{this};
  ObjPtr<Spotlight> mGlowSpot{this};
  ObjPtr<WorldCrowd> mCrowd{this};
  std::vector<std::pair<int, int>> m3DCrowd;

  float mDuration = 0;
  bool mEnabled = true;
  bool mTargetsFound = true;
  Playback mPlayback;

  /// The hide and show lists are in force, and these are what they changed.
  bool mHidden = false;
  ObjPtrList<RndDrawable> mHiddenByShot{this};
  ObjPtrList<RndDrawable> mShownByShot{this};
};
