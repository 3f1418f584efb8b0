#pragma once

#include <array>
#include <optional>

#include "engine/synth/mic/Mic.h"
#include "engine/synth/mic/MicMonitor.h"

/// A slot that hears one of the USB driver's microphones. When that is pulled out it takes any
/// other that is free, and goes on by itself. SynthWii owns one for each pad.
class MicWii : public Mic {
 public:
  static constexpr int kSampleRate = 48000;
  static constexpr int kUnassigned = -1;

  /// Whether the driver has a microphone of that number.
  static bool MicConnected(int usb);
  /// One that no slot has.
  static std::optional<int> FindFree();

  ~MicWii() override;

  void AssignUSBMic(int usb) { mUsb = usb; }
  /// The number of the USB microphone.
  int GetAssignedPad() const { return mUsb; }
  void Poll();

  void Start() override;
  void Stop() override;
  bool IsRunning() const override { return mRunning; }
  Type GetType() const override { return MicConnected(mUsb) ? kUSBMic : kDisconnected; }
  std::span<const int16_t> GetBuf() override { return std::span(mBuffer).first(mBufferSamples); }
  int GetSampleRate() const override { return kSampleRate; }
  void SetGain(float gain) override;
  float GetGain() const override { return mGain; }

  void StartPlayback() override;
  void StopPlayback() override { mMonitor.reset(); }
  bool IsPlaying() const override { return mRunning; }
  void SetMute(bool mute) override { mMuted = mute; }
  void SetVolume(float db) override;
  /// An amplitude ratio.
  float GetVolume() const { return mVolume; }
  /// Whether the monitor feeds the effect buses.
  void SetFX(bool on);
  bool GetFX() const { return mFX; }

  void SetDMA(bool dma) override { mDMA = dma; }
  bool GetDMA() const override { return mDMA; }
  void SetEarpieceVolume(float volume) override { mEarpieceVolume = volume; }
  float GetEarpieceVolume() const override { return mEarpieceVolume; }
  bool GetCompressor() const override { return true; }

 private:
  void Open();
  void Close();
  void PollConnection();
  void SetConnected(bool connected);
  void TakeFreeMic();
  void Update();

  int mUsb = kUnassigned;
  std::optional<int> mHandle;
  bool mRunning = false;
  bool mProbeFailed = false;  ///< The last Start found no microphone, and is to be tried again.
  bool mConnected = false;
  std::array<int16_t, 4096> mBuffer{};
  size_t mBufferSamples = 0;
  float mGain = 8191.0f;  ///< Outside the range, so the device keeps to the middle of its own.

  std::optional<MicMonitor> mMonitor;
  float mVolume = 1.0f;
  bool mMuted = false;
  bool mFX = false;

  bool mDMA = false;
  float mEarpieceVolume = 16383.0f;
};
