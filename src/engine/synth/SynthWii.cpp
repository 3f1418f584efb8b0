#include "engine/synth/SynthWii.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/file/BufFile.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/mic/MicWii.h"
#include "engine/synth/mic/usbmic/UsbMic.h"
#include "engine/synth/stream/BinkReader.h"
#include "engine/synth/stream/StandardStream.h"
#include "engine/synth/stream/StreamReceiverWii.h"
#include "engine/synth/stream/VorbisReader.h"
#include "engine/synth/stream/WavReader.h"
#include "engine/synth/voice/SynthSampleWii.h"
#include "engine/synth/voice/Voice.h"
#include "engine/synth/voice/WiiFX.h"
#include "engine/system/Debug.h"
#include "engine/system/Memory.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"

SynthWii* TheWiiSynth = nullptr;

std::unique_ptr<Synth> Synth::New() { return std::make_unique<SynthWii>(); }

SynthWii::SynthWii() { TheWiiSynth = this; }

SynthWii::~SynthWii() { TheWiiSynth = nullptr; }

void SynthWii::Init() {
  Synth::Init();
  SynthSampleWii::Init();
  StreamReceiverWii::Init();

  mMixer = std::make_unique<platform::Mixer>();
  if (!platform::Clock::IsStepped() && !mMixer->OpenSoundCard()) {
    Log("No sound card was found, so the game is silent until there is one.\n");
  }
  Voice::SetMixer(mMixer.get());
  TheWiiFX->Init(*mMixer);
  micInit(MemAlloc, MemFree);
  for (int slot = 0; slot < GetNumMics(); ++slot) mWiiMics.push_back(std::make_unique<MicWii>());
}

void SynthWii::Terminate() {
  mWiiMics.clear();
  micShutdown();
  TheWiiFX->Terminate();
  Voice::SetMixer(nullptr);
  mMixer.reset();
  Synth::Terminate();
}

void SynthWii::Poll() {
  mMixer->Poll();
  Voice::SynthPollAll();
  Synth::Poll();
  micPoll();
  for (const auto& mic : mWiiMics) mic->Poll();
}

void SynthWii::SetMono(bool on) { mMixer->SetMono(on); }

Mic* SynthWii::GetMic(int slot) {
  return slot >= 0 && slot < std::ssize(mWiiMics) ? mWiiMics[slot].get() : nullptr;
}

int SynthWii::GetNumConnectedMics() {
  int count = 0;
  for (int usb = 0; usb < GetNumMics(); ++usb) count += MicWii::MicConnected(usb);
  return count;
}

void SynthWii::AssignUSBMic(int microphone, int user) {
  const auto assign = [](MicWii& mic, int usb) {
    mic.Stop();
    mic.AssignUSBMic(usb);
  };
  for (const auto& mic : mWiiMics) {
    if (mic->GetAssignedPad() == microphone) assign(*mic, MicWii::kUnassigned);
  }
  const int pad = user < 0 ? -1 : JoypadGetUsersPadNum(user);
  if (GetMic(pad)) assign(*mWiiMics[pad], microphone);
}

void SynthWii::PauseVoices(bool pause) { Voice::PauseAll(pause); }

std::unique_ptr<Stream> SynthWii::NewStream(std::string_view name, float startMs,
                                            float bufferSeconds) {
  auto [file, kind] = NewStreamFile(name);
  if (kind == kFakeKind) return nullptr;
  return std::make_unique<StandardStream>(std::move(file), startMs, bufferSeconds, kind);
}

std::unique_ptr<Stream> SynthWii::NewBufStream(std::span<const uint8_t> bytes, Symbol kind,
                                               float startMs) {
  return std::make_unique<StandardStream>(std::make_unique<BufFile>(bytes), startMs, 0.0f, kind);
}

Synth::StreamFile SynthWii::NewStreamFile(std::string_view name) {
  for (const char* kind : {"bik", "mogg", "wav"}) {
    if (std::unique_ptr<File> file = NewFile(MakeString("%s.%s", name, kind))) {
      return {std::move(file), kind};
    }
  }
  return Synth::NewStreamFile(name);
}

std::unique_ptr<StreamReader> SynthWii::NewStreamDecoder(File& file, StandardStream& stream,
                                                         Symbol kind) {
  if (kind == "bik") return std::make_unique<BinkReader>(file, stream);
  if (kind == "mogg") return std::make_unique<VorbisReader>(file, stream);
  if (kind == "wav") return std::make_unique<WavReader>(file, stream);
  return nullptr;
}

DataNode SynthWii::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SynthWii> kMessages{
      {"debug", [](SynthWii&) {}},
      {"home_pause_voices", &SynthWii::HomePauseVoices},
  };
  return kMessages.Dispatch<Synth>(*this, msg, warn);
}
