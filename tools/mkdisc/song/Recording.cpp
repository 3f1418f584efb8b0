#include "mkdisc/song/Recording.h"

#include <fluidsynth.h>

#include <algorithm>
#include <memory>
#include <mutex>

#include "engine/math/Scalar.h"

namespace mkdisc {
namespace {

constexpr int kSampleRate = 48000;
constexpr int kMelodyChannel = 0;
constexpr int kDrumChannel = 9;
constexpr int kReverbSend = 91;  ///< A MIDI controller.
constexpr float kMixPeak = 0.95f;
/// Notes end this many ticks early, so that a repeated one is heard to start again.
constexpr int kReleaseTicks = 20;

struct Desk {
  bool stereo;
  float levelDb;  ///< Of the part while it sounds, against the others.
  int reverb;
};

constexpr Desk kDesk[kNumParts] = {
    {true, -1, 25}, {false, -2, 0}, {false, 0, 35}, {false, -1, 55}, {true, -7, 60},
};

struct KeyEvent {
  size_t frame = 0;
  int velocity = 0;  ///< 0 lets the key go.
  int channel = 0;
  int key = 0;

  auto operator<=>(const KeyEvent&) const = default;
};

std::vector<KeyEvent> KeyEvents(const Score& score, Part part) {
  const auto frameOf = [&](int tick) {
    return static_cast<size_t>(score.Seconds(tick) * kSampleRate);
  };
  std::vector<KeyEvent> events;
  for (const Figure& figure : score.parts[part].figures) {
    // The player's own tambourine is a sound effect, heard only when it is hit.
    if (figure.tambourine) continue;
    const int channel = part == kDrum ? kDrumChannel : kMelodyChannel;
    for (const Note& note : figure.notes) {
      for (const int key : note.keys) {
        events.push_back({frameOf(note.tick), note.accent ? 112 : 92, channel, key});
        if (part == kDrum) continue;
        events.push_back({frameOf(note.tick + note.length - kReleaseTicks), 0, channel, key});
      }
    }
  }
  std::sort(events.begin(), events.end());
  return events;
}

/// The first synthesiser fills tables that all share, and no other may be made meanwhile.
fluid_synth_t* NewSynth(fluid_settings_t* settings) {
  static std::mutex sMaking;
  const std::scoped_lock lock(sMaking);
  return new_fluid_synth(settings);
}

std::optional<AudioClip> Play(const Score& score, Part part, const String& soundFont) {
  const std::unique_ptr<fluid_settings_t, decltype(&delete_fluid_settings)> settings(
      new_fluid_settings(), delete_fluid_settings);
  fluid_settings_setnum(settings.get(), "synth.sample-rate", kSampleRate);
  fluid_settings_setint(settings.get(), "synth.chorus.active", false);
  fluid_settings_setint(settings.get(), "synth.dynamic-sample-loading", true);
  fluid_settings_setint(settings.get(), "synth.lock-memory", false);
  const std::unique_ptr<fluid_synth_t, decltype(&delete_fluid_synth)> owner(
      NewSynth(settings.get()), delete_fluid_synth);
  fluid_synth_t* synth = owner.get();
  if (fluid_synth_sfload(synth, soundFont.c_str(), true) == FLUID_FAILED) return std::nullopt;
  const int channel = part == kDrum ? kDrumChannel : kMelodyChannel;
  fluid_synth_program_change(synth, channel, score.parts[part].program);
  fluid_synth_cc(synth, channel, kReverbSend, kDesk[part].reverb);

  // The sound runs on a little beyond the chart's end.
  const size_t frames = score.Seconds(score.EndTick() + kBeatTicks) * kSampleRate;
  AudioClip clip{kSampleRate, {std::vector<float>(frames), std::vector<float>(frames)}};
  size_t done = 0;
  const auto playUntil = [&](size_t frame) {
    fluid_synth_write_float(synth, frame - done, clip.channels[0].data(), done, 1,
                            clip.channels[1].data(), done, 1);
    done = frame;
  };
  for (const KeyEvent& event : KeyEvents(score, part)) {
    playUntil(event.frame);
    fluid_synth_noteon(synth, event.channel, event.key, event.velocity);
  }
  playUntil(frames);
  return clip;
}

void MakeMono(AudioClip& clip) {
  for (size_t i = 0; i < clip.Frames(); ++i) clip.channels[0][i] += clip.channels[1][i];
  clip.channels.pop_back();
}

void Amplify(AudioClip& clip, float gain) {
  for (std::vector<float>& channel : clip.channels) {
    for (float& sample : channel) sample *= gain;
  }
}

/// The root mean square of the half seconds in which the part plays.
float Loudness(const std::vector<float>& samples) {
  constexpr size_t kWindow = kSampleRate / 2;
  constexpr double kRestPower = 0.01;
  std::vector<double> powers(samples.size() / kWindow + 1);
  for (size_t i = 0; i < samples.size(); ++i) powers[i / kWindow] += samples[i] * samples[i];
  const double loudest = *std::max_element(powers.begin(), powers.end());
  std::erase_if(powers, [loudest](double power) { return power < kRestPower * loudest; });
  double total = 0;
  for (const double power : powers) total += power;
  return std::sqrt(total / powers.size() / kWindow);
}

float Peak(const AudioClip& clip) {
  float peak = 0;
  for (const std::vector<float>& channel : clip.channels) {
    for (const float sample : channel) peak = std::max(peak, std::abs(sample));
  }
  return peak;
}

/// A stem of one channel is heard on both sides.
AudioClip Mix(const std::vector<Stem>& stems, size_t frames) {
  AudioClip mix{kSampleRate, {std::vector<float>(frames), std::vector<float>(frames)}};
  for (const Stem& stem : stems) {
    for (size_t i = 0, count = stem.clip.Frames(); i < count; ++i) {
      mix.channels[0][i % frames] += stem.clip.channels.front()[i];
      mix.channels[1][i % frames] += stem.clip.channels.back()[i];
    }
  }
  return mix;
}

}  // namespace

std::optional<std::vector<Stem>> RecordScore(const Score& score, const String& soundFont) {
  std::vector<Stem> stems;
  for (int part = 0; part < kNumParts; ++part) {
    std::optional<AudioClip> clip = Play(score, Part{part}, soundFont);
    if (!clip) return std::nullopt;
    if (!kDesk[part].stereo) MakeMono(*clip);
    // An idle synthesiser gives a trace of direct current, which must not be brought up to level.
    if (KeyEvents(score, Part{part}).empty()) Amplify(*clip, 0);
    const float loudness = Loudness(clip->channels[0]);
    if (loudness > 0) Amplify(*clip, DbToRatio(kDesk[part].levelDb) / loudness);
    stems.push_back({kPartNames[part], std::move(*clip)});
  }
  const float gain = kMixPeak / std::max(Peak(Mix(stems, stems[0].clip.Frames())), kMixPeak);
  for (Stem& stem : stems) Amplify(stem.clip, gain);
  return stems;
}

AudioClip MixLoop(const std::vector<Stem>& stems, double seconds) {
  return Mix(stems, std::max(seconds * kSampleRate, 1.0));
}

}  // namespace mkdisc
