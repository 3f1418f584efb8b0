#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/char/motion/CharStage.h"
#include "engine/ui/PanelDir.h"
#include "engine/world/venue/CrowdRotate.h"
#include "engine/world/venue/WorldOverrides.h"

class CameraManager;
class CamShot;
class LightPresetManager;
class Timer;
class WorldCrowd;

/// The scene of a venue: stage, lights, crowds and camera shots. It answers the messages of its
/// camera and lighting managers, and keeps step with the renderer's cycle: one poll and two slices
/// of drawing for each picture of the world. Its panel owns it.
class WorldDir : public PanelDir, public CharStage {
 public:
  OBJ_CLASS_NAME("WorldDir")

  using BitmapOverride = WorldBitmapOverride;
  using MatOverride = WorldMatOverride;
  using PresetOverride = WorldPresetOverride;

  static void Init();
  static void Terminate();

  WorldDir();
  ~WorldDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  /// Also makes this the current venue.
  void SyncObjects() override;

  void Enter() override;
  void Poll() override;
  /// Ends the world.
  void DrawShowing() override;

  RndCam* StageCam() override { return Cam(); }
  CameraManager& GetCameraManager() { return *mCameraManager; }

  const ObjPtrList<WorldCrowd>& Crowds() const { return mCrowds; }
  /// Shows that crowd, and hides all others.
  void SetCrowd(WorldCrowd* crowd, CrowdRotate rotate);

  /// A request to blur a cut. It is only noted: this renderer draws no such blur.
  struct BlurRequest {
    static constexpr float kNever = -1e30f;

    TaskUnits units = kTaskBeats;
    float endTime = kNever;
    float value = 0;
    float startAlpha = 0;
  };
  void StartBlur(float duration, float value, TaskUnits units);
  const BlurRequest& Blur() const { return mBlur; }

 private:
  /// How far each of the task manager's clocks has moved.
  using Deltas = std::array<float, kNumTaskUnits>;

  void ClearDeltas() { mAccumulatedDeltas = {}; }
  Deltas SaveDeltas();
  void ExtendDeltas() const;
  void RestoreDeltas(const Deltas& saved);

  void SelectView();
  void DrawGeometry(const CamShot* shot, int commands);
  void DrawSlice(int commands, const Timer& timer);
  void DrawGlow(const CamShot& shot);

  void LoadOldCharacter(BinStream& in, const FilePath& file);
  void LoadCameraPlacement(BinStream& in, int rev);
  void LoadOverrides(BinStream& in, int rev);
  void SyncOverrides(bool on);
  void SyncHides(bool on);
  void SyncCamShots(bool on);
  /// A list property whose overrides are withdrawn while it changes.
  template <auto kList, auto kSync>
  bool SyncOverrideList(DataNode& value, DataArray* path, int index, PropOp op);

  BlurRequest mBlur;
  float mBlurGrow = 0;
  float mBlurAlpha = 1;

  ObjList<PresetOverride> mPresetOverrides{this};
  ObjList<BitmapOverride> mBitmapOverrides{this};
  ObjList<MatOverride> mMatOverrides{this};
  ObjPtrList<RndDrawable> mHideOverrides{this};
  ObjPtrList<CamShot> mCamShotOverrides{this};

  // Kept for scripts and editors.
  ObjPtrList<RndDrawable> mPerPixelShows{this};
  ObjPtrList<RndDrawable> mPerPixelHides{this};
  FilePath mHudFile;
  bool mEchoMsgs = false;

  ObjPtrList<WorldCrowd> mCrowds{this};
  std::unique_ptr<RndMat> mGlowMat;
  std::unique_ptr<LightPresetManager> mLightPresetManager;
  /// Goes first, since the scripts of the shot that it ends may still send messages here.
  std::unique_ptr<CameraManager> mCameraManager;

  Deltas mAccumulatedDeltas{};  ///< Since the last full poll.
  bool mFirstPoll = false;
  float mFirstSliceMs = 0;  ///< Of the last picture.
  size_t mNextDraw = 0;     ///< Where in the draw list the second slice carries on.

  // Between PreLoad and PostLoad.
  int mLoadRev = 0;
  std::vector<FilePath> mOldCharacterFiles;
};

/// The venue whose objects were last synchronised, or null. Scripts know it as $world.
extern WorldDir* TheWorld;
