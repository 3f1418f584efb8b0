#pragma once

#include "game/hud/track/DuviTrack.h"
#include "game/hud/track/TrackConfig.h"
#include "game/hud/track/TrackDir.h"

class Message;
class RndMat;
class RndMesh;
class RndPropAnim;
class RndTex;

/// The scene of a guitar, bass or drum highway: where it lies on the screen, and what it shows when
/// the player does something. It lives in the track panel's scene, and a GemTrack lays out its
/// gems. docs/tracks.md lists the objects that it expects.
class GemTrackDir : public TrackDir, public DuviTrack {
 public:
  OBJ_CLASS_NAME("GemTrackDir")

  GemTrackDir();
  ~GemTrackDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;

  using DuviTrack::ThisDir;
  RndDir* ThisDir() override { return this; }
  GemTrackDir* AsGemTrackDir() override { return this; }
  /// Null when the scene has no T of that name, which is not reported.
  template <class T>
  T* GetObj(Symbol name) {
    return Find<T>(name.View(), false);
  }

  /// The name of the scene that holds the five smashers of drums, or of guitar and bass.
  static const char* PlateName(bool drums) {
    return drums ? "smasher_plate_drum" : "smasher_plate_guitar";
  }

  // Its place on the panel

  /// It is the gem track `index`, counted from the left, of `count`.
  void SetPlace(int index, int count);
  /// Tracks of all instruments.
  void SetPanelTrackCount(int count) { mPanelTrackCount = count; }
  void SetEffectSelector(RndDir* scene);
  float StreakMeterOffset() const { return mStreakMeterOffset; }
  void SetStreakMeterOffset(float offset) { mStreakMeterOffset = offset; }
  RndMesh* SurfaceMesh() const { return mSurfaceMesh; }

  // The view. Angles are degrees.

  void SetPitch(float degrees);
  /// These three are for each place that the track is right of the middle of the row.
  void SetSideAngle(float degrees);
  void SetTrackOffset(float offset);
  void SetScreenRectX(float x);
  /// Distances from the camera.
  void SetFade(float start, float length);
  void SetFOV(float degrees);
  void SetCamPos(float x, float y, float z);
  void SetPlayerLocal(float remoteFade) override;

  // The course of a song

  void TrackReset() override;
  void PracticeReset();
  void PracticeTrackOut();
  void PlayIntro() override;
  void Retract(bool immediate) override;
  void GameWon();
  void DisablePlayer(int reason) override;
  void SetStreak(int streak, int multiplier, int step) override;
  void RefreshStreakMeter(int streak, int multiplier, int step) override;
  void SuperStreak(bool on) override;
  void SpotlightPhraseSuccess() override;
  void Deploy() override;
  void EnterCoda() override;
  /// Shows the new position of the guitar's effect switch for a moment.
  void OnUpdateFx(int effect);

  // The kick pedal, and the hint for a drummer who does not use it

  void GemPass(int gem, int slots);
  void SeeKick();
  void KickSwing();
  void KickHit();

  // Fills and the coda. A slot outside the lanes is ignored.

  void FillNote(int slot, int velocity);
  void Mash(int slot);
  /// With the number of hits in this fill so far.
  void FillHit(int count);
  void CrashFill();
  void ResetDrumFill();
  void ResetCoda();
  /// Whether a fill has had enough hits to end in a crash.
  bool GetCrashAppeared() const { return mCrashAppeared; }
  void ClearCrashAppeared() { mCrashAppeared = false; }

 private:
  static constexpr int kNumFillHits = 3;

  /// Places right of the middle of the row of gem tracks.
  float CenterFactor() const { return mGemTrackIndex - 0.5f * (mNumTracks - 1); }
  bool IsDrum() const { return Instrument().View() == "drum"; }
  bool IsBass() const { return Instrument().View() == "bass"; }
  bool IsReducedDetail() const;
  /// Whether the reference is set. The first time that it is not, that is reported.
  bool Require(const ObjPtrBase& reference, std::string_view property);
  void FireOwn(const ObjPtr<EventTrigger>& trigger, std::string_view property);
  void LoadOwnObjects(BinStream& in);
  void TurnRotater(float Vector3::*axis, float degrees);

  void UpdateSurfaceTexture();
  void SetupInstrument();
  void SetupSmasherPlate();
  void SetupWidgetLOD();
  static void SetWidgetGlow(TrackWidget* widget, bool glow);

  float StreakWipe(int streak, int multiplier, int step) const;
  void RestartSecondPass();
  void SendToSmasher(int slot, const Message& msg);

  int mGemTrackIndex = 0;
  int mNumTracks = 1;  ///< Gem tracks only.
  int mPanelTrackCount = 1;
  int mMultiplier = 1;  ///< For scripts.
  int mKickPassCounter = 0;
  bool mCrashAppeared = false;
  float mStreakMeterOffset = 2.25f;
  float mStreakMeterTilt = 0;
  float mTrackPitch = 0;

  ObjPtr<RndGroup> mRotater{this};  ///< Carries the whole highway.
  ObjPtr<RndCam> mGameCam{this};
  ObjPtr<RndEnviron> mTrackEnv{this};
  ObjPtr<RndMesh> mSurfaceMesh{this};
  ObjPtr<RndMat> mSurfaceMat{this};
  ObjPtr<RndTex> mSurfaceTexture{this};
  ObjPtr<RndDir> mSmasherPlate{this};
  ObjPtr<RndDir> mEffectSelector{this};
  ObjPtr<Task> mEffectHideTask{this};
  ObjPtr<Task> mIntroTask{this};
  ObjPtr<Task> mRetractTask{this};
  ObjPtr<RndPropAnim> mLodAnim{this};
  ObjPtrList<TrackWidget> mGlowWidgets{this};

  ObjPtr<EventTrigger> mSuperStreakOnTrig{this};
  ObjPtr<EventTrigger> mSuperStreakOffTrig{this};
  ObjPtr<EventTrigger> mKickDrummerTrig{this};
  ObjPtr<EventTrigger> mSpotlightPhraseSuccessTrig{this};

  ObjPtr<EventTrigger> mSoloHitTrig{this};
  ObjPtr<EventTrigger> mDrumFillResetTrig{this};
  ObjVector<ObjPtr<EventTrigger>> mFillHitTrigs{this};
  ObjVector<ObjPtr<RndPropAnim>> mGemMashAnims{this};
  ObjVector<ObjPtr<RndPropAnim>> mDrumMashAnims{this};  ///< The kick has none.
  ObjPtr<RndPropAnim> mSecondPassAnim{this};
  ObjPtr<RndGroup> mDrumMashHitAnims{this};
  ObjPtr<RndGroup> mFillColors{this};
};
