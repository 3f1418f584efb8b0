#include "game/vocals/player/VocalRules.h"

#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"

namespace {

VocalRules::Tambourine ReadTambourine(const DataArray& config) {
  return {
      .energy = {config.Find<float>("tambourine_energy_rise_threshold"),
                 config.Find<float>("tambourine_energy_drop_threshold")},
      .motion = {config.Find<float>("tambourine_acceleration_rise_threshold"),
                 config.Find<float>("tambourine_acceleration_drop_threshold")},
      .minAcceleration = config.Find<int>("tambourine_acceleration_minimum"),
      .windowTicks = config.Find<int>("tambourine_window_ticks"),
      .motionLagMs = config.Find<float>("tambourine_ms_offset"),
      .micLagMs = config.Find<float>("tambourine_ms_offset_usb"),
      .points = config.Find<float>("tambourine_points"),
  };
}

}  // namespace

float VocalConfigAt(Symbol key, Difficulty difficulty) {
  return SystemConfig("scoring", "vocals", key)->Float(1 + difficulty);
}

VocalRules VocalRules::Read(Difficulty difficulty) {
  const DataArray& config = *SystemConfig("scoring", "vocals");
  const DataArray& thresholds = *config.FindArray("rating_thresholds");
  return {
      .slopMs = VocalConfigAt("slop", difficulty),
      .pitchMargin = VocalConfigAt("pitch_margin", difficulty),
      .phraseValue = static_cast<int>(VocalConfigAt("phrase_value", difficulty)),
      .noteLengthFactor = VocalConfigAt("note_length_factor", difficulty),
      .pitchedMultiplier = VocalConfigAt("pitch_hit_multiplier", difficulty),
      .unpitchedMultiplier = VocalConfigAt("nonpitch_hit_multiplier", difficulty),
      .easyUnpitchedMultiplier = config.Find<float>("nonpitch_easy_multiplier"),
      .shortNoteMs = config.Find<float>("short_note_threshold_ms"),
      .shortNoteMultiplier = VocalConfigAt("short_note_multiplier", difficulty),
      .capGrowth = VocalConfigAt("vocal_cap_growth", difficulty),
      .ratingThresholds = {thresholds.Float(1), thresholds.Float(2), thresholds.Float(3),
                           thresholds.Float(4)},
      .maxDetune = config.Find<float>("max_detune"),
      .packetPeriodMs = config.Find<float>("packet_period"),
      .micVolumeClamp = config.Find<float>("mic_volume_clamp"),
      .tambourine = ReadTambourine(config),
  };
}

int VocalRules::CalculatePhraseRating(float fraction) const {
  int rating = kBestRating;
  while (rating > 0 && !(fraction > ratingThresholds[rating - 1])) --rating;
  return rating;
}
