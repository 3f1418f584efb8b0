#include "engine/synth/mic/MicWii.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/obj/ObjectDir.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/usbmic/UsbMic.h"

namespace {

constexpr micOpenParam kFormat{.bufferMs = 100, .sampleRate = MicWii::kSampleRate};

int DeviceVolume(float gain) {
  return static_cast<int16_t>(std::lround(usbmic::kMaxVolume * gain));
}

bool IsAssigned(int usb) {
  for (int slot = 0; slot < TheSynth->GetNumMics(); ++slot) {
    if (static_cast<MicWii*>(TheSynth->GetMic(slot))->GetAssignedPad() == usb) return true;
  }
  return false;
}

}  // namespace

bool MicWii::MicConnected(int usb) {
  micDesc desc;
  return micProbe(usb, &desc) == usbmic::kOk;
}

std::optional<int> MicWii::FindFree() {
  for (int usb = 0; usb < usbmic::kMaxMics; ++usb) {
    if (MicConnected(usb) && !IsAssigned(usb)) return usb;
  }
  return std::nullopt;
}

MicWii::~MicWii() { Close(); }

void MicWii::Start() {
  if (!mHandle && mUsb != kUnassigned) Open();
  if (mHandle && mMonitor) mMonitor.emplace(kSampleRate, mFX);
}

void MicWii::Open() {
  mProbeFailed = !MicConnected(mUsb);
  const int handle = micOpen(mUsb, &kFormat);
  if (handle < 0) return;

  mHandle = handle;
  mRunning = true;
  micSetVolume(handle,
               mGain >= 0.0f && mGain <= 1.0f ? DeviceVolume(mGain) : usbmic::kMaxVolume / 2);
  micSetMute(handle, false);
}

void MicWii::Stop() {
  Close();
  mRunning = mProbeFailed = false;
}

void MicWii::Close() {
  if (!mHandle) return;
  micClose(*std::exchange(mHandle, std::nullopt));
  mBufferSamples = 0;
  if (mMonitor) mMonitor->Silence();
}

void MicWii::SetGain(float gain) {
  if (std::exchange(mGain, gain) != gain && mHandle) micSetVolume(*mHandle, DeviceVolume(gain));
}

void MicWii::StartPlayback() {
  if (!mMonitor || !mRunning) Start();
  if (mMonitor) return;
  mMuted = false;
  mMonitor.emplace(kSampleRate, mFX);
}

void MicWii::SetVolume(float db) { mVolume = DbToRatio(db); }

void MicWii::SetFX(bool on) {
  mFX = on;
  if (mMonitor) mMonitor->SetFX(on);
}

void MicWii::Poll() {
  if (mMonitor) mMonitor->Poll(mMuted ? 0.0f : mVolume);
  if (mUsb != kUnassigned) PollConnection();
  Update();
}

void MicWii::PollConnection() {
  const bool found = MicConnected(mUsb);
  if (!found) Close();
  SetConnected(found);
  if (!found) TakeFreeMic();
}

void MicWii::SetConnected(bool connected) {
  if (std::exchange(mConnected, connected) == connected) return;
  if (Vtn::Object* ui = ObjectDir::sMainDir->FindObject("ui", false)) {
    ui->Handle(MicrophonesChangedMsg(), false);
  }
}

void MicWii::TakeFreeMic() {
  if (const std::optional<int> free = FindFree()) AssignUSBMic(*free);
}

void MicWii::Update() {
  if (!mHandle) {
    if (mRunning || mProbeFailed) Start();
    return;
  }
  int bytes = sizeof mBuffer;
  const bool read = micRead(*mHandle, mBuffer.data(), &bytes) == usbmic::kOk;
  mBufferSamples = read ? bytes / sizeof(int16_t) : 0;
  if (mMonitor) mMonitor->AddData(GetBuf());
}
