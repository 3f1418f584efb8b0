#include "engine/rnd/effects/RndColorXfm.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/os/MathStream.h"

namespace {

constexpr float kPercent = 100;
constexpr float kMidGrey = 0.5f;

constexpr Vector3 Grey(float level) { return {level, level, level}; }
constexpr Vector3 Rgb(const Vtn::Color& color) { return {color.r, color.g, color.b}; }

}  // namespace

void RndColorXfm::AdjustColorXfm() {
  Reset();
  AdjustLightness();
  AdjustContrast();
  AdjustBrightness();
  AdjustLevels();
}

void RndColorXfm::Append(const Vector3& scale, const Vector3& offset) {
  colorXfm = colorXfm * Transform{Scaled(Vtn::Matrix3{}, scale), offset};
}

void RndColorXfm::AdjustLightness() {
  const float amount = lightness / kPercent;
  Append(Grey(1 - std::abs(amount)), Grey(std::max(amount, 0.0f)));
}

void RndColorXfm::AdjustContrast() {
  const float amount = std::clamp(contrast / kPercent, -1.0f, 1.0f);
  // The extremes stretch a channel 128 times, and squeeze it to a 127th.
  const float scale = amount > 0 ? 1 / (1 - 127.0f / 128 * amount) : 1 + 126.0f / 127 * amount;
  Append(Grey(scale), Grey(kMidGrey * (1 - scale)));
}

void RndColorXfm::AdjustBrightness() {
  Append(Grey(1), Grey((kPercent + brightness) / (2 * kPercent) - kMidGrey));
}

void RndColorXfm::AdjustLevels() {
  const Vector3 inRange = Rgb(levelInHi - levelInLo);
  const Vector3 outRange = Rgb(levelOutHi - levelOutLo);
  Vector3 scale;
  for (int i = 0; i < 3; ++i) scale[i] = inRange[i] == 0 ? 0 : outRange[i] / inRange[i];
  Append(scale, Rgb(levelOutLo) - Scaled(Rgb(levelInLo), scale));
}

bool RndColorXfm::HasEffect() const {
  constexpr int kWhite = 0xFFFFFF;
  return hue != 0 || saturation != 0 || lightness != 0 || contrast != 0 || brightness != 0 ||
         levelInLo.Pack() != 0 || levelOutLo.Pack() != 0 || levelInHi.Pack() != kWhite ||
         levelOutHi.Pack() != kWhite;
}

bool RndColorXfm::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = RndColorXfm;
  static const PropertyTable<Self> kProperties{
      {"hue", &Self::hue, &Self::AdjustColorXfm},
      {"saturation", &Self::saturation, &Self::AdjustColorXfm},
      {"lightness", &Self::lightness, &Self::AdjustColorXfm},
      {"brightness", &Self::brightness, &Self::AdjustColorXfm},
      {"contrast", &Self::contrast, &Self::AdjustColorXfm},
      {"in_lo", &Self::levelInLo, &Self::AdjustColorXfm},
      {"in_hi", &Self::levelInHi, &Self::AdjustColorXfm},
      {"out_lo", &Self::levelOutLo, &Self::AdjustColorXfm},
      {"out_hi", &Self::levelOutHi, &Self::AdjustColorXfm},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool RndColorXfm::Load(BinStream& in) {
  if (const int rev = in.Get<int32_t>(); rev > 0) {
    in.SetFailed(MakeString("a colour transform of revision %d is too new", rev));
    return false;
  }
  in >> colorXfm >> hue >> saturation >> lightness >> contrast >> brightness;
  in >> levelInLo >> levelInHi >> levelOutLo >> levelOutHi;
  return true;
}

RndColorXfm Interp(const RndColorXfm& a, const RndColorXfm& b, float t) {
  RndColorXfm result{
      .hue = Interp(a.hue, b.hue, t),
      .saturation = Interp(a.saturation, b.saturation, t),
      .lightness = Interp(a.lightness, b.lightness, t),
      .contrast = Interp(a.contrast, b.contrast, t),
      .brightness = Interp(a.brightness, b.brightness, t),
      .levelInLo = Interp(a.levelInLo, b.levelInLo, t),
      .levelInHi = Interp(a.levelInHi, b.levelInHi, t),
      .levelOutLo = Interp(a.levelOutLo, b.levelOutLo, t),
      .levelOutHi = Interp(a.levelOutHi, b.levelOutHi, t),
  };
  result.AdjustColorXfm();
  return result;
}
