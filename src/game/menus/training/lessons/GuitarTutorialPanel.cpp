#include "game/menus/training/lessons/GuitarTutorialPanel.h"

#include <algorithm>

#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/input/Joypad.h"
#include "engine/rnd/anim/RndMatAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sfx.h"
#include "game/hud/widgets/SceneEvents.h"

GuitarTutorialPanel* TheGuitarTutorialPanel = nullptr;

namespace {

constexpr const char* kFretColors[] = {"green", "red", "yellow", "blue", "orange"};

constexpr float kHopoWindowMs = 400;
constexpr int kRunLength = 3;
constexpr int kRunsWanted = 3;
constexpr float kFadeFramesPerPoll = 4;
constexpr float kFadeEndFrame = 100;

void Silence(Sfx* tone) {
  if (tone && tone->IsPlaying()) tone->Stop();
}

void Tell(Vtn::Object* listener, const Message& msg) {
  if (listener) listener->Handle(msg, false);
}

}  // namespace

GuitarTutorialPanel::GuitarTutorialPanel() : TutorialPanel("tutorials_guitar_main_panel") {
  TheGuitarTutorialPanel = this;
}

GuitarTutorialPanel::~GuitarTutorialPanel() {
  if (TheGuitarTutorialPanel == this) TheGuitarTutorialPanel = nullptr;
}

DataNode GuitarTutorialPanel::Handle(DataArray* msg, bool warn) {
  using Self = GuitarTutorialPanel;
  using Listener = std::optional<Vtn::Object*>;
  static const MessageTable<Self> kMessages{
      {"start_tuning_mode",
       [](Self& self, Listener listener) { self.SetTuningMode(true, listener.value_or(nullptr)); }},
      {"end_tuning_mode", [](Self& self) { self.SetTuningMode(false, nullptr); }},
      {"is_tuning", &Self::mTuning},
      {"start_hopo_train",
       [](Self& self, std::optional<DataNode> /*unused*/, Listener listener) {
         self.SetHopoTraining(true, listener.value_or(nullptr));
       }},
      {"end_hopo_train", [](Self& self) { self.SetHopoTraining(false, nullptr); }},
      {"is_hopo_training", &Self::mHopoTraining},
      {"all_frets_off", &Self::OnAllFretsOff},
  };
  return kMessages.Dispatch<TutorialPanel>(*this, msg, warn);
}

void GuitarTutorialPanel::Enter() {
  FindObjects();
  mTuning = mHopoTraining = false;
  TutorialPanel::Enter();
}

void GuitarTutorialPanel::FindObjects() {
  int tuneTone = 0;
  for (int i = 0; i < kNumFrets; ++i) {
    Fret& fret = mFrets[i];
    const char* color = kFretColors[i];
    fret.marker = FindInScene<RndMesh>(MakeString("tune_%s.mesh", color), false);
    fret.check = FindInScene<RndMesh>(MakeString("check_%s.mesh", color), false);
    fret.checkFade = FindInScene<RndMatAnim>(MakeString("check_%s_fade.mnm", color), false);
    fret.tone = TheSynth->Find<Sfx>(MakeString("s206%02d", i + 1));
    for (ObjPtr<Sfx>& tone : fret.tuneTones) {
      tone = TheSynth->Find<Sfx>(MakeString("s101%02d", ++tuneTone));
    }
  }
}

void GuitarTutorialPanel::Exit() {
  mTuning = mHopoTraining = false;
  TutorialPanel::Exit();
}

void GuitarTutorialPanel::Poll() {
  if (!Paused() && (mTuning || mHopoTraining)) {
    const Hands hands = ReadHands();
    if (mTuning) PollTune(hands);
    if (mHopoTraining && Pad()) PollHopos(hands);
  }
  TutorialPanel::Poll();
}

// Both drills

void GuitarTutorialPanel::InitDrill() {
  for (Fret& fret : mFrets) {
    fret.tunes = 0;
    fret.checkFading = false;
  }
  mRun.reset();
  mRunsDone = 0;
  mWasStrumming = StrumBarPressed();
}

const JoypadData* GuitarTutorialPanel::Pad() const { return JoypadGetData(GetTutorialPlayer()); }

bool GuitarTutorialPanel::StrumBarPressed() const {
  return Pad() && (Pad()->IsHeld(kPadUp) || Pad()->IsHeld(kPadDown));
}

GuitarTutorialPanel::Hands GuitarTutorialPanel::AnimateFrets() {
  Hands hands;
  for (int fret = 0; fret < kNumFrets; ++fret) {
    const int button = GetController() ? GetController()->SlotToButton(fret) : -1;
    const bool held = button != -1 && Pad() && Pad()->IsHeld(button);
    Show(mFrets[fret].marker, held);
    if (!held) continue;
    ++hands.numHeld;
    hands.highest = fret;
  }
  return hands;
}

GuitarTutorialPanel::Hands GuitarTutorialPanel::ReadHands() {
  Hands hands = AnimateFrets();
  const bool strumming = StrumBarPressed();
  hands.strum = !std::exchange(mWasStrumming, strumming) && strumming;
  return hands;
}

void GuitarTutorialPanel::OnAllFretsOff() {
  for (const Fret& fret : mFrets) Show(fret.marker, false);
}

// Tuning

void GuitarTutorialPanel::SetTuningMode(bool on, Vtn::Object* listener) {
  if (on && !mTuning) InitDrill();
  mTuning = on;
  mTuningListener = listener;
}

void GuitarTutorialPanel::PollTune(const Hands& hands) {
  if (hands.strum && hands.numHeld == 1) StringTuned(hands.highest);
  if (hands.strum && hands.numHeld > 1) Tell(mTuningListener, Message("miss_tune"));
  if (std::ranges::count(mFrets, kTunesPerString, &Fret::tunes) == kNumFrets) mTuning = false;
}

void GuitarTutorialPanel::StringTuned(int string) {
  Fret& fret = mFrets[string];
  fret.tunes = std::min(fret.tunes + 1, kTunesPerString);
  PlayTuneSfx(fret);
  Tell(mTuningListener, Message("fret_played", string + 1));
  if (fret.tunes == kTunesPerString) Show(fret.check, true);
}

void GuitarTutorialPanel::PlayTuneSfx(const Fret& fret) {
  for (Sfx* tone : fret.tuneTones) Silence(tone);
  if (Sfx* tone = fret.tuneTones[fret.tunes - 1]) tone->Play();
}

// Hammer-ons

void GuitarTutorialPanel::SetHopoTraining(bool on, Vtn::Object* listener) {
  if (on && !mHopoTraining) InitDrill();
  if (!on && mHopoTraining) StopNotes();
  mHopoTraining = on;
  mHopoListener = listener;
}

void GuitarTutorialPanel::PollHopos(const Hands& hands) {
  if (hands.strum || mFretTimer.Ms() > kHopoWindowMs) InvalidateHopo();
  if (hands.highest != kNoFret) {
    if (hands.strum) mRun = Run();
    if (mRun && mRun->fret != hands.highest) UpdateHopoFret(hands.highest);
  }
  FadeChecks();
  if (mRun && mRun->length == kRunLength) HopoHit();
}

void GuitarTutorialPanel::UpdateHopoFret(int fret) {
  mRun = {fret, mRun->length + 1};
  mFretTimer.Restart();
  PlayFret(fret);
  AddCheck(mFrets[fret]);
}

void GuitarTutorialPanel::InvalidateHopo() {
  if (std::exchange(mRun, std::nullopt)) RemoveChecks();
}

void GuitarTutorialPanel::HopoHit() {
  mRun.reset();
  RemoveChecks();
  if (++mRunsDone == kRunsWanted) mHopoTraining = false;
  Tell(mHopoListener, Message("hopo_hit"));
}

void GuitarTutorialPanel::PlayFret(int fret) {
  Tell(mHopoListener, Message("fret_played", fret + 1));
  StopNotes();
  if (Sfx* tone = mFrets[fret].tone) tone->Play();
}

void GuitarTutorialPanel::StopNotes() {
  for (const Fret& fret : mFrets) Silence(fret.tone);
}

void GuitarTutorialPanel::AddCheck(Fret& fret) {
  ShowFrame(fret.checkFade, 0);
  Show(fret.check, true);
  fret.checkFading = false;
}

void GuitarTutorialPanel::RemoveChecks() {
  for (Fret& fret : mFrets) fret.checkFading = fret.check && fret.check->Showing();
}

void GuitarTutorialPanel::FadeChecks() {
  for (Fret& fret : mFrets) {
    if (!fret.checkFading) continue;
    if (fret.checkFade && fret.checkFade->Frame() + kFadeFramesPerPoll <= kFadeEndFrame) {
      fret.checkFade->SetFrame(fret.checkFade->Frame() + kFadeFramesPerPoll, 1);
    } else {
      fret.checkFading = false;
      Show(fret.check, false);
      ShowFrame(fret.checkFade, 0);
    }
  }
}
