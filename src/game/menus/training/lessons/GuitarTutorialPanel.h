#pragma once

#include <array>

#include "game/menus/training/lessons/TutorialPanel.h"

class JoypadData;
class RndMatAnim;
class RndMesh;

/// The guitar lesson, with two drills that need no song: tuning each string by strumming its fret
/// three times, and three runs of a strum and two hammer-ons. Each reports to a listener, and ends
/// by itself.
class GuitarTutorialPanel : public TutorialPanel {
 public:
  OBJ_CLASS_NAME("GuitarTutorialPanel")

  GuitarTutorialPanel();
  ~GuitarTutorialPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

  /// The listener, if any, hears "fret_played" and "miss_tune".
  void SetTuningMode(bool on, Vtn::Object* listener);
  /// The listener, if any, hears "fret_played" and "hopo_hit".
  void SetHopoTraining(bool on, Vtn::Object* listener);

 private:
  static constexpr int kNumFrets = 5;
  static constexpr int kTunesPerString = 3;
  static constexpr int kNoFret = -1;

  /// A fret and its string. Any of its objects may be missing.
  struct Fret {
    ObjPtr<RndMesh> marker;  ///< Lit while the fret is held.
    ObjPtr<RndMesh> check;
    ObjPtr<RndMatAnim> checkFade;
    std::array<ObjPtr<Sfx>, kTunesPerString> tuneTones;
    ObjPtr<Sfx> tone;
    int tunes = 0;
    bool checkFading = false;
  };
  /// What the player's hands do in one frame.
  struct Hands {
    int numHeld = 0;
    int highest = kNoFret;
    bool strum = false;  ///< Has just begun.
  };
  struct Run {
    int fret = kNoFret;
    int length = 0;
  };

  void FindObjects();
  void InitDrill();
  const JoypadData* Pad() const;
  bool StrumBarPressed() const;
  /// Lights the markers of the frets that are held, and counts them.
  Hands AnimateFrets();
  Hands ReadHands();
  void OnAllFretsOff();

  void PollTune(const Hands& hands);
  void StringTuned(int string);
  static void PlayTuneSfx(const Fret& fret);

  void PollHopos(const Hands& hands);
  void UpdateHopoFret(int fret);
  void InvalidateHopo();
  void HopoHit();
  void PlayFret(int fret);
  void StopNotes();
  static void AddCheck(Fret& fret);
  void RemoveChecks();
  void FadeChecks();

  std::array<Fret, kNumFrets> mFrets;
  bool mWasStrumming = false;

  bool mTuning = false;
  ObjPtr<Vtn::Object> mTuningListener{this};

  bool mHopoTraining = false;
  ObjPtr<Vtn::Object> mHopoListener{this};
  std::optional<Run> mRun;
  Timer mFretTimer;  ///< Since the run's last fret.
  int mRunsDone = 0;
};

extern GuitarTutorialPanel* TheGuitarTutorialPanel;
