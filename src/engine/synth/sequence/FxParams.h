#pragma once

// The parameters of each kind of effect send, with their defaults. Scripts know them by the same
// names, as in "feedback_pct".

#include <cstdint>

#include "engine/obj/Object.h"

/// For effects that can keep time with a tempo, in beats per minute.
struct TempoParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  bool tempoSync = false;
  Symbol syncType = "quarter";
  float tempo = 120.0f;
};

struct ChorusParams : TempoParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float delayMs = 50.0f;
  float rate = 1.0f;
  float depth = 10.0f;
  int32_t feedbackPct = 30;
  int32_t offsetPct = 20;
};

struct FlangerParams : TempoParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float delayMs = 2.0f;
  float rate = 0.5f;
  int32_t depthPct = 50;
  int32_t feedbackPct = 50;
  int32_t offsetPct = 10;
};

struct FeedbackParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float bendRange = 5.0f;
  float feedbackDb = -22.0f;
  float bendAmount = 0.0f;
  float note = 64.0f;
  float spaceDepth = 1.5f;
  float spaceRate = 0.3f;
  float otherNote = -12.0f;
  float finePitch = 0.0f;
  float excitation = 0.15f;
  float autoBend = 0.0f;
};

struct ReverbParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  Symbol environment = "generic";
  float preDelayMs = 50.0f;
  float highCut = 5000.0f;
  float lowCut = 100.0f;
  float roomSize = 0.5f;
  float damping = 0.5f;
  float diffusion = 0.5f;
  float earlyLate = 0.5f;
};

struct DelayParams : TempoParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float delayTime = 0.2f;
  float feedback = -6.0f;
  float pingPongPct = 0.0f;
};

struct DistortionParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float drive = 0.0f;
};

struct CompressParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float threshold = -12.0f;
  float compRatio = 3.0f;
  float outputLevel = 0.0f;
  float attack = 0.005f;
  float release = 0.12f;
  float expRatio = 1.0f;
  float expAttack = 0.12f;
  float expRelease = 0.005f;
};

struct EQParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float highFrequency = 12000.0f;
  float highGain = 0.0f;
  float midFrequency = 8000.0f;
  float midBandwidth = 1000.0f;
  float midGain = 0.0f;
  float lowFrequency = 2000.0f;
  float lowGain = 0.0f;
};

struct PitchShiftParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float pitchRatio = 1.0f;
};

struct WahParams : TempoParams {
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float resonance = 7.0f;
  float lowerFreq = 1000.0f;
  float upperFreq = 5000.0f;
  float lfoFreq = 1.35f;
  float magic = 0.3f;
  float distAmount = 0.5f;
  bool autoWah = false;
  float frequency = 0.5f;
};
