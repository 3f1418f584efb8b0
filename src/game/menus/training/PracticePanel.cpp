#include "game/menus/training/PracticePanel.h"

#include "engine/beatmatch/conductor/MidiParser.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/session/Game.h"

namespace {

constexpr float kEnterFadeSeconds = 0.1f;

constexpr struct {
  const char* click;
  const char* sound;
} kClicks[] = {
    {"metronome_kick", "click_kick.cue"},
    {"metronome_snare", "click_snare.cue"},
    {"metronome_hat", "click_hat.cue"},
};

MidiParser* FindMetronome() {
  return ObjectDir::sMainDir->Find<MidiParser>("practice_metronome", false);
}

}  // namespace

PracticePanel::PracticePanel() : mSongFader(Vtn::Object::New<Fader>()) {}

PracticePanel::~PracticePanel() = default;

DataNode PracticePanel::Handle(DataArray* msg, bool warn) {
  using Self = PracticePanel;
  static const MessageTable<Self> kMessages{
      {"set_pitch_shift_ratio", &Self::SetPitchShiftRatio},
      {"set_in_vocal_mode", [](Self& self, bool on) { self.mVocalMode = on; }},
      {"in_vocal_mode", &Self::InVocalMode},
      {"fade_song_out", &Self::OnFadeSongOut},
      {"fade_song_in", &Self::OnFadeSongIn},
      {"stop_mics", [](Self&) { TheSynth->StopAllMics(); }},
      {"practice_metronome", &Self::OnPracticeMetronome},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void PracticePanel::Enter() {
  UIPanel::Enter();
  if (TheGame) TheGame->AddMusicFader(mSongFader.get());
  OnFadeSongIn(kEnterFadeSeconds);
  if (MidiParser* metronome = FindMetronome()) metronome->AddSink(this);
}

void PracticePanel::Exit() {
  UIPanel::Exit();
  if (MidiParser* metronome = FindMetronome()) metronome->RemoveSink(this);
}

void PracticePanel::SetPitchShiftRatio(float ratio) {
  mSpeedRatio = ratio;
  auto* player = dynamic_cast<GemPlayer*>(TheGame ? TheGame->GetActivePlayer(0) : nullptr);
  if (player) player->SetPitchShiftRatio(ratio);
}

void PracticePanel::OnFadeSongOut(float seconds) {
  mSongFader->DoFade(kSilentDb, seconds * kMsPerSecond);
}

void PracticePanel::OnFadeSongIn(float seconds) { mSongFader->DoFade(0, seconds * kMsPerSecond); }

void PracticePanel::OnPracticeMetronome(Symbol click) {
  if (mVocalMode || mSpeedRatio == 1) return;
  for (const auto& row : kClicks) {
    if (click == row.click) TheSynth->Play(row.sound);
  }
}
