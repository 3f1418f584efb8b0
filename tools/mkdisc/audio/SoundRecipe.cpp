#include "mkdisc/audio/SoundRecipe.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "engine/math/Rand.h"
#include "engine/math/Scalar.h"

namespace mkdisc {
namespace {

constexpr int kRate = 48000;
constexpr double kTurn = 2 * std::numbers::pi;
constexpr double kHighestHz = 20000;
constexpr float kLongestSeconds = 30;
constexpr float kPeakDb = -3;
/// A layer has fallen this far when it ends.
constexpr float kDecayDb = -50;
/// It is also faded over this long, lest it click.
constexpr double kFadeSeconds = 0.004;

enum class Wave { kSine, kTriangle, kSquare, kSaw, kNoise };
constexpr std::array<std::string_view, 5> kWaveNames{"sine", "triangle", "square", "saw", "noise"};

struct Wobble {
  double At(double seconds) const { return depth * std::sin(kTurn * hz * seconds); }

  double hz = 0;
  double depth = 0;
};

/// A state-variable filter of two poles, whose frequency may glide.
class Filter {
 public:
  enum class Kind { kLowPass, kBandPass, kHighPass };

  Filter(Kind kind, const DataArray* option)
      : mKind(kind),
        mFromHz(option->Float(1)),
        mToHz(option->Size() > 2 ? option->Float(2) : mFromHz),
        mDamping(kind == Kind::kBandPass ? 0.4 : std::numbers::sqrt2) {}

  double Process(double x, double progress) {
    const double hz = std::clamp(mFromHz * std::pow(mToHz / mFromHz, progress), 1.0, kHighestHz);
    const double g = std::tan(kTurn / 2 * hz / kRate);
    const double high = (x - (mDamping + g) * mBand - mLow) / (1 + g * (mDamping + g));
    const double band = mBand + g * high;
    const double low = mLow + g * band;
    mBand = band + g * high;
    mLow = low + g * band;
    return mKind == Kind::kLowPass ? low : mKind == Kind::kHighPass ? high : band;
  }

 private:
  Kind mKind;
  double mFromHz;
  double mToHz;
  double mDamping;
  double mBand = 0;
  double mLow = 0;
};

struct Layer {
  Wave wave = Wave::kSine;
  double seconds = 0;
  double fromHz = 1;
  double toHz = 1;
  double start = 0;
  double gain = 1;
  double attack = 0.001;
  double hold = 0;
  Wobble vibrato;  ///< In semitones.
  Wobble tremolo;
  std::vector<Filter> filters;
};

double ReadSeconds(const DataArray* entry) {
  const float seconds = entry->Float(1);
  if (seconds >= 0 && seconds <= kLongestSeconds) return seconds;
  ScriptError(entry, "a time is from 0 to %g seconds", kLongestSeconds);
  return 0;
}

/// A number of hertz, or a note such as C5, Fs4 or Bb3.
double ReadHz(const DataArray* entry, int index) {
  constexpr std::string_view kScale = "C.D.EF.G.A.B";
  if (index >= entry->Size() || entry->Node(index).Type() != kDataSymbol) {
    return std::clamp<double>(entry->Float(index), 1, kHighestHz);
  }
  const std::string_view name = entry->Sym(index).View();
  const std::string_view sign = name.size() > 2 ? name.substr(1, name.size() - 2) : "";
  if (name.size() < 2 || name[0] < 'A' || name[0] > 'G' || name.back() < '0' || name.back() > '9' ||
      !(sign.empty() || sign == "s" || sign == "b")) {
    ScriptError(entry, "%s is no note", name);
    return 1;
  }
  const int step = static_cast<int>(kScale.find(name[0])) + (sign == "s") - (sign == "b");
  return 440 * std::exp2(name.back() - '4' + (step - 9) / 12.0);
}

void ReadOption(const DataArray* option, Layer& layer) {
  const std::string_view name = option->Sym(0).View();
  if (name == "at") {
    layer.start = ReadSeconds(option);
  } else if (name == "gain") {
    layer.gain = DbToRatio(option->Float(1));
  } else if (name == "attack") {
    layer.attack = ReadSeconds(option);
  } else if (name == "hold") {
    layer.hold = ReadSeconds(option);
  } else if (name == "to") {
    layer.toHz = ReadHz(option, 1);
  } else if (name == "vibrato") {
    layer.vibrato = {option->Float(1), option->Float(2)};
  } else if (name == "tremolo") {
    layer.tremolo = {option->Float(1), option->Float(2)};
  } else if (name == "lowpass") {
    layer.filters.emplace_back(Filter::Kind::kLowPass, option);
  } else if (name == "bandpass") {
    layer.filters.emplace_back(Filter::Kind::kBandPass, option);
  } else if (name == "highpass") {
    layer.filters.emplace_back(Filter::Kind::kHighPass, option);
  } else {
    ScriptError(option, "a sound's layer has no option %s", name);
  }
}

Layer ReadLayer(const DataArray* entry) {
  Layer layer;
  const auto name = std::ranges::find(kWaveNames, entry->Sym(0).View());
  if (name == kWaveNames.end()) {
    ScriptError(entry, "there is no wave %s", entry->Sym(0));
    return layer;
  }
  layer.wave = static_cast<Wave>(name - kWaveNames.begin());
  layer.seconds = ReadSeconds(entry);
  int next = 2;
  if (layer.wave != Wave::kNoise) layer.fromHz = layer.toHz = ReadHz(entry, next++);
  for (; next < entry->Size(); ++next) ReadOption(entry->Array(next), layer);
  return layer;
}

double HarmonicLevel(Wave wave, int n) {
  if (wave == Wave::kSaw) return 1.0 / n;
  if (n % 2 == 0) return 0;
  return wave == Wave::kSquare ? 1.0 / n : (n % 4 == 1 ? 1.0 : -1.0) / (n * n);
}

/// A sum of harmonics, since the plain shapes would alias.
double Oscillate(Wave wave, double angle, double hz) {
  constexpr double kMaxHarmonics = 64;
  const double harmonics = wave == Wave::kSine ? 1 : std::min(kHighestHz / hz, kMaxHarmonics);
  double sum = 0;
  for (int n = 1; n <= harmonics; ++n) sum += HarmonicLevel(wave, n) * std::sin(n * angle);
  return sum;
}

double Envelope(const Layer& layer, double t) {
  const double decayStart = layer.attack + layer.hold;
  const double decayed = t > decayStart ? (t - decayStart) / (layer.seconds - decayStart) : 0;
  const double rise = t < layer.attack ? t / layer.attack : 1;
  const double fade = std::min((layer.seconds - t) / kFadeSeconds, 1.0);
  return rise * DbToRatio(static_cast<float>(kDecayDb * decayed)) * fade;
}

void AddLayer(Layer layer, Rand& random, std::vector<float>& sound) {
  const auto first = static_cast<size_t>(layer.start * kRate);
  const auto count = static_cast<size_t>(layer.seconds * kRate);
  sound.resize(std::max(sound.size(), first + count));
  double angle = 0;
  for (size_t i = 0; i < count; ++i) {
    const double t = static_cast<double>(i) / kRate;
    const double progress = t / layer.seconds;
    const double hz = layer.fromHz * std::pow(layer.toHz / layer.fromHz, progress) *
                      std::exp2(layer.vibrato.At(t) / 12);
    double x = layer.wave == Wave::kNoise ? random.Float(-1, 1) : Oscillate(layer.wave, angle, hz);
    angle += kTurn * hz / kRate;
    for (Filter& filter : layer.filters) x = filter.Process(x, progress);
    x *= layer.gain * Envelope(layer, t) * (1 + layer.tremolo.At(t));
    sound[first + i] += static_cast<float>(x);
  }
}

}  // namespace

AudioClip SynthesizeSound(const DataArray* layers) {
  std::vector<float> sound;
  Rand random;
  for (int i = 0; i < layers->Size(); ++i) AddLayer(ReadLayer(layers->Array(i)), random, sound);

  float peak = 0;
  for (const float sample : sound) peak = std::max(peak, std::abs(sample));
  if (peak == 0) {
    ScriptError(layers, "the sound is silent");
    return {kRate, {{0.0f}}};
  }
  const float gain = DbToRatio(kPeakDb) / peak;
  for (float& sample : sound) sample *= gain;
  return {kRate, {std::move(sound)}};
}

}  // namespace mkdisc
