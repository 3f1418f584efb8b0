#include "engine/synth/sequence/FxParams.h"

#include "engine/obj/PropertyTable.h"

bool TempoParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TempoParams> kProperties{
      {"tempo_sync", &TempoParams::tempoSync},
      {"sync_type", &TempoParams::syncType},
      {"tempo", &TempoParams::tempo},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool ChorusParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ChorusParams> kProperties{
      {"delay_ms", &ChorusParams::delayMs},     {"rate", &ChorusParams::rate},
      {"depth", &ChorusParams::depth},          {"feedback_pct", &ChorusParams::feedbackPct},
      {"offset_pct", &ChorusParams::offsetPct},
  };
  return kProperties.Sync<TempoParams>(*this, value, path, index, op);
}

bool FlangerParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<FlangerParams> kProperties{
      {"delay_ms", &FlangerParams::delayMs},     {"rate", &FlangerParams::rate},
      {"depth_pct", &FlangerParams::depthPct},   {"feedback_pct", &FlangerParams::feedbackPct},
      {"offset_pct", &FlangerParams::offsetPct},
  };
  return kProperties.Sync<TempoParams>(*this, value, path, index, op);
}

bool FeedbackParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<FeedbackParams> kProperties{
      {"bend_range", &FeedbackParams::bendRange},   {"feedback_db", &FeedbackParams::feedbackDb},
      {"bend_amount", &FeedbackParams::bendAmount}, {"note", &FeedbackParams::note},
      {"space_depth", &FeedbackParams::spaceDepth}, {"space_rate", &FeedbackParams::spaceRate},
      {"other_note", &FeedbackParams::otherNote},   {"fine_pitch", &FeedbackParams::finePitch},
      {"excitation", &FeedbackParams::excitation},  {"auto_bend", &FeedbackParams::autoBend},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool ReverbParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ReverbParams> kProperties{
      {"environment", &ReverbParams::environment}, {"pre_delay_ms", &ReverbParams::preDelayMs},
      {"high_cut", &ReverbParams::highCut},        {"low_cut", &ReverbParams::lowCut},
      {"room_size", &ReverbParams::roomSize},      {"damping", &ReverbParams::damping},
      {"diffusion", &ReverbParams::diffusion},     {"early_late", &ReverbParams::earlyLate},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool DelayParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DelayParams> kProperties{
      {"delay_time", &DelayParams::delayTime},
      {"feedback", &DelayParams::feedback},
      {"ping_pong_pct", &DelayParams::pingPongPct},
  };
  return kProperties.Sync<TempoParams>(*this, value, path, index, op);
}

bool DistortionParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DistortionParams> kProperties{
      {"drive", &DistortionParams::drive},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool CompressParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CompressParams> kProperties{
      {"threshold", &CompressParams::threshold},      {"comp_ratio", &CompressParams::compRatio},
      {"output_level", &CompressParams::outputLevel}, {"attack", &CompressParams::attack},
      {"release", &CompressParams::release},          {"exp_ratio", &CompressParams::expRatio},
      {"exp_attack", &CompressParams::expAttack},     {"exp_release", &CompressParams::expRelease},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool EQParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<EQParams> kProperties{
      {"high_frequency", &EQParams::highFrequency},
      {"high_gain", &EQParams::highGain},
      {"mid_frequency", &EQParams::midFrequency},
      {"mid_bandwidth", &EQParams::midBandwidth},
      {"mid_gain", &EQParams::midGain},
      {"low_frequency", &EQParams::lowFrequency},
      {"low_gain", &EQParams::lowGain},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool PitchShiftParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<PitchShiftParams> kProperties{
      {"pitch_ratio", &PitchShiftParams::pitchRatio},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool WahParams::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WahParams> kProperties{
      {"resonance", &WahParams::resonance},  {"lower_freq", &WahParams::lowerFreq},
      {"upper_freq", &WahParams::upperFreq}, {"lfo_freq", &WahParams::lfoFreq},
      {"magic", &WahParams::magic},          {"dist_amount", &WahParams::distAmount},
      {"auto_wah", &WahParams::autoWah},     {"frequency", &WahParams::frequency},
  };
  return kProperties.Sync<TempoParams>(*this, value, path, index, op);
}
