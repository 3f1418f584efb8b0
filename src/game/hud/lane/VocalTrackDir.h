#pragma once

#include <vector>

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/lane/LaneSettings.h"
#include "game/hud/meters/SceneParts.h"
#include "game/hud/track/DuviTrack.h"

class RndGroup;
class RndPropAnim;
class RndText;
struct ButtonDownMsg;
struct ButtonUpMsg;

/// What the singer's volume buttons adjust. Each is also its frame of the control's animation.
enum VocalParam : int {
  kVocalParamNone,
  kVocalParamVolume,
  kVocalParamMicGain,
  kVocalParamCueVolume
};

/// The scene of the vocal lane: the arrow, the feedback and the volume control, and the prototypes
/// from which a VocalTrack builds the lyrics and tubes. The track panel's scene owns it.
///
/// A part that the scene lacks is reported once, and its step is skipped.
class VocalTrackDir : public RndDir, public DuviTrack {
 public:
  OBJ_CLASS_NAME("VocalTrackDir")

  /// The frame of the arrow's group is how many semitones flat the singer is, or this.
  static constexpr float kNoPitchError = -100;

  VocalTrackDir();
  ~VocalTrackDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  RndDir* ThisDir() override { return this; }
  VocalTrackDir* AsVocalTrackDir() override { return this; }

  const LaneSettings& Settings() const { return mSettings; }

  template <class T>
  T* FindPart(std::string_view name) {
    return mNamedParts.Find<T>(name);
  }
  void FirePart(std::string_view trigger) { mNamedParts.Fire(trigger); }
  /// Puts an animation on a frame, unless it is there.
  void Pose(std::string_view anim, float frame);
  /// The local position of a part that only marks a place.
  Vector3 Place(std::string_view marker);

  // The layout
  bool IsScrolling() const;
  void SetStaticVocals(bool isStatic);
  /// Applies the layout for the screen's shape, the lane's place on it and the style of display.
  void UpdateConfiguration() override;
  void SetConfiguration(Vtn::Object* configuration);
  void UpdateFade();
  void SetPlayerLocal(float remoteFade) override;
  void SetupNetVocals();

  // The course of a song
  void TrackReset() override;
  void PlayIntro() override;
  void Deploy() override;

  // Singing
  void SetArrowVisible(bool visible);
  void SetPitched(bool pitched);
  void SetFrameScore(float score);
  void SetPhraseMeter(float fraction);
  void NewPhrase();
  /// Ignores a rating that has no colour.
  void SetFeedbackState(int rating);
  void ShowPhraseFeedback(Symbol token, Vtn::Color color);
  void SpotlightPhraseSuccess() override;
  void CanChat(bool can);

  // The tambourine
  void SetTambourine(bool on) override;
  /// "hit" or "miss".
  void Tambourine(Symbol event);
  void TambourineNote();

  // The volume control, which shows while one of its three buttons is held
  void SetEnableVocalsOptions(bool enable);
  DataNode OnMsg(const ButtonDownMsg& msg);
  DataNode OnMsg(const ButtonUpMsg& msg);

 private:
  /// The objects that the record names.
  struct Parts {
    explicit Parts(Vtn::Object* owner);

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    ObjPtrList<RndTransformable> configurable;
    ObjPtr<RndDir> volume;
    ObjPtr<RndDir> smasher;
    ObjPtr<EventTrigger> showTambourine;
    ObjPtr<EventTrigger> hideTambourine;
    ObjPtr<RndGroup> arrow;
    ObjPtr<RndPropAnim> arrowFade;
    ObjPtr<EventTrigger> closeArrow;
    ObjPtr<EventTrigger> openArrow;
    ObjPtr<RndText> feedbackText;
    ObjPtr<EventTrigger> feedback;
    ObjPtr<EventTrigger> sparkles;
    ObjPtr<EventTrigger> spotlightSuccess;
    ObjPtr<EventTrigger> newPhrase;
    ObjPtr<EventTrigger> flare;
    ObjPtr<EventTrigger> scoring;
    ObjPtr<EventTrigger> scoringStop;
  };

  template <class T>
  T* Require(T* part, std::string_view name) {
    if (!part) mNamedParts.ReportMissing(name);
    return part;
  }

  void LoadOwnFields(BinStream& in);
  bool ShowsRemoteLayout() const;
  DataNode OnGetDisplayMode();
  void DataForEachConfigObj(DataArray* msg);

  void LevelArrow();

  bool IsInSong();
  void ActivateVolume(VocalParam param);
  void DeactivateVolume(VocalParam param);
  void IncrementVolume(int step);
  void UpdateVolumeDisplay(int position);

  LaneSettings mSettings{this};
  Parts mParts{this};
  SceneParts mNamedParts{*this};
  std::vector<Vtn::Color> mFeedbackColors;  ///< By rating.
  ObjPtr<Vtn::Object> mConfiguration{this};

  bool mIsTop = true;
  bool mStaticVocals = false;  ///< Counts only without a track.
  bool mEnableVocalsOptions = true;
  bool mArrowVisible = false;
  bool mPitchMatching = true;
  bool mScoring = false;
  float mPhraseMeter = 0;

  // Only scripts use these.
  bool mTestArrowVisible = false;
  bool mTestPitched = true;
  float mTestPhraseMeter = 0;
  int mFeedbackState = 0;
};
