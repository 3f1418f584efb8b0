#include "support/audio/Singer.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "platform/audio/usb/VirtualMicrophone.h"

void SyntheticVoice::Sing(float note, const Style& style) {
  mNote = note;
  mStyle = style;
}

void SyntheticVoice::Fill(std::span<int16_t> samples, int sampleRate) {
  constexpr double kTurn = 2 * std::numbers::pi;
  constexpr double kHarmonics[] = {0.6, 0.35, 0.2, 0.1, 0.05};
  for (int16_t& sample : samples) {
    double value = mStyle.breath * mRandom.Float(-1, 1);
    if (mNote > 0) {
      const double bend = mStyle.vibratoSemitones * std::sin(kTurn * mStyle.vibratoHz * mSeconds);
      mAngle += kTurn * 440 * std::exp2((mNote + bend - 69) / 12) / sampleRate;
      int n = 0;
      for (const double level : kHarmonics) value += level * std::sin(++n * mAngle);
    }
    mSeconds += 1.0 / sampleRate;
    sample = static_cast<int16_t>(INT16_MAX * std::clamp(mStyle.amplitude * value, -1.0, 1.0));
  }
}

Singer::Singer()
    : mMicrophone(std::make_shared<platform::VirtualMicrophone>(
          [this](std::span<int16_t> samples, int sampleRate) { Fill(samples, sampleRate); })) {
  platform::UsbHost::Plug(mMicrophone);
}

Singer::~Singer() { mMicrophone->Unplug(); }
