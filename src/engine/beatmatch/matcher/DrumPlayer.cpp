#include "engine/beatmatch/matcher/DrumPlayer.h"

#include <array>

#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/system/SystemConfig.h"

DrumPlayer::DrumPlayer(DataArray* songAudio)
    : mAttenuation(SystemConfig("beatmatcher", "audio")->Find<float>("drum_sample_attenuation")),
      mSongAudio(songAudio) {}

void DrumPlayer::Play(int slot, float db) const {
  static constexpr std::array<std::string_view, kNumDrumSamples> kDefaults{
      "kick.cue", "snare.cue",   "tom1.cue", "tom2.cue", "crash.cue",
      "hat.cue",  "hatopen.cue", "ride.cue", "tom3.cue"};
  const DataArrayPtr samples = Samples();
  if (!samples || slot < 0) return;
  std::string_view name = slot < kNumDrumSamples ? kDefaults[slot] : "";
  if (slot < samples->Size()) name = samples->Node(slot).LiteralText();
  if (Sequence* sequence = TheSynth->Find<Sequence>(name)) sequence->Play(db - mAttenuation, 0, 0);
}

DataArrayPtr DrumPlayer::Samples() const {
  if (mOverride) return mOverride;
  const DataArray* solo = mSongAudio ? mSongAudio->FindArray("drum_solo", false) : nullptr;
  const DataArray* seqs = solo ? solo->FindArray("seqs", false) : nullptr;
  return seqs && seqs->Size() > 1 ? seqs->Node(1).LiteralArray() : nullptr;
}
