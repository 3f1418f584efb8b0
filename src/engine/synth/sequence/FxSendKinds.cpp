#include "engine/synth/sequence/FxSendKinds.h"

namespace {

/// Dry and wet alike: what a chorus and a flanger need.
constexpr float kEvenMixDb = -3.0f;

void LoadTempo(BinStream& in, TempoParams& params) {
  in >> params.tempoSync >> params.syncType >> params.tempo;
}

}  // namespace

FxSendChorus::FxSendChorus() { SetMix(kEvenMixDb, kEvenMixDb); }

void FxSendChorus::LoadParams(BinStream& in, int rev) {
  if (rev == 1) SetMix(kEvenMixDb, kEvenMixDb);
  in >> mParams.delayMs >> mParams.rate >> mParams.depth;
  in >> mParams.feedbackPct >> mParams.offsetPct;
  if (rev >= 3) LoadTempo(in, mParams);
}

FxSendFlanger::FxSendFlanger() { SetMix(kEvenMixDb, kEvenMixDb); }

void FxSendFlanger::LoadParams(BinStream& in, int rev) {
  if (rev <= 4) SetMix(kEvenMixDb, kEvenMixDb);
  in >> mParams.delayMs >> mParams.rate;
  const int32_t depthPct = in.Get<int32_t>();
  if (rev >= 4) mParams.depthPct = depthPct;
  if (rev >= 2) in >> mParams.feedbackPct;
  if (rev >= 3) in >> mParams.offsetPct;
  if (rev >= 6) LoadTempo(in, mParams);
}

void FxSendFeedback::LoadParams(BinStream& in, int) {
  in >> mParams.bendRange >> mParams.feedbackDb >> mParams.bendAmount >> mParams.note;
  in >> mParams.spaceDepth >> mParams.spaceRate >> mParams.otherNote >> mParams.finePitch;
  in >> mParams.excitation >> mParams.autoBend;
}

FxSendReverb::FxSendReverb() { SetMix(0.0f, -6.0f); }

void FxSendReverb::LoadParams(BinStream& in, int rev) {
  in >> mParams.environment;
  if (rev < 2) return;
  in >> mParams.preDelayMs >> mParams.highCut >> mParams.lowCut >> mParams.roomSize;
  in >> mParams.damping >> mParams.diffusion >> mParams.earlyLate;
}

FxSendDelay::FxSendDelay() { mParams.syncType = "eighth"; }

void FxSendDelay::LoadParams(BinStream& in, int rev) {
  in >> mParams.delayTime >> mParams.feedback;
  if (rev >= 2) LoadTempo(in, mParams);
  if (rev >= 3) in >> mParams.pingPongPct;
}

void FxSendDistortion::LoadParams(BinStream& in, int) { in >> mParams.drive; }

void FxSendCompress::LoadParams(BinStream& in, int rev) {
  in >> mParams.threshold >> mParams.compRatio >> mParams.outputLevel;
  in >> mParams.attack >> mParams.release;
  if (rev < 2) {
    mParams.outputLevel = 0.0f;
    in.Skip(sizeof(int32_t));
  }
  if (rev >= 3) in >> mParams.expRatio >> mParams.expAttack >> mParams.expRelease;
}

void FxSendEQ::LoadParams(BinStream& in, int) {
  in >> mParams.highFrequency >> mParams.highGain;
  in >> mParams.midFrequency >> mParams.midBandwidth >> mParams.midGain;
  in >> mParams.lowFrequency >> mParams.lowGain;
}

void FxSendPitchShift::LoadParams(BinStream& in, int) { in >> mParams.pitchRatio; }

bool FxSendWah::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<FxSendWah> kProperties{
      {"beat_frac", &FxSendWah::mBeatFrac, &FxSendWah::OnParametersChanged},
  };
  return kProperties.Sync<FxSendKind>(*this, value, path, index, op);
}

void FxSendWah::LoadParams(BinStream& in, int rev) {
  in >> mParams.resonance >> mParams.lowerFreq >> mParams.upperFreq;
  in >> mParams.lfoFreq >> mParams.magic;
  if (rev >= 2) in >> mParams.tempoSync >> mParams.tempo >> mParams.syncType;
  if (rev >= 3) in >> mParams.distAmount >> mParams.autoWah >> mParams.frequency;
}
