#include "engine/synth/Synth.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/file/BufFile.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/synth/Fader.h"
#include "engine/synth/SynthPollable.h"
#include "engine/synth/mic/MicNull.h"
#include "engine/synth/sequence/FxSendKinds.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/synth/sequence/SynthDir.h"
#include "engine/synth/sequence/SynthEmitter.h"
#include "engine/synth/stream/StreamNull.h"
#include "engine/synth/stream/StreamReader.h"
#include "engine/synth/voice/SynthSample.h"
#include "engine/synth/voice/WiiFX.h"
#include "engine/system/SystemConfig.h"

Synth* TheSynth = nullptr;

namespace {

constexpr int kNumFXCores = 2;

/// Null when there is no renderer.
RndOverlay* Hud() { return RndOverlay::Find("synth_hud"); }

std::unique_ptr<Loader> WavFactory(const FilePath& path, LoaderPos pos) {
  return std::make_unique<FileLoader>(path, Synth::CacheWav(path), pos);
}

std::unique_ptr<Synth> ChooseSynth() {
  if (!SystemConfig("synth")->Find<bool>("use_null_synth")) {
    std::unique_ptr<Synth> synth = Synth::New();
    if (!synth->Fail()) return synth;
  }
  return std::make_unique<Synth>();
}

/// A slot that does not exist answers zero.
template <class Operation>
auto CallMic(Synth& synth, int slot, Operation operation) {
  Mic* mic = synth.GetMic(slot);
  return mic ? (mic->*operation)() : std::invoke_result_t<Operation, Mic>();
}

}  // namespace

void SynthInit() {
  TheWiiFX = new WiiFX;
  TheSynth = ChooseSynth().release();
  TheSynth->Init();
  TheSynth->SetMic(SystemConfig("synth", "mic"));
  TheSynth->SetFX(SystemConfig("synth", "fx"));
}

void SynthTerminate() {
  TheSynth->Poll();
  TheSynth->Terminate();
  delete std::exchange(TheSynth, nullptr);
  delete std::exchange(TheWiiFX, nullptr);
}

float CalcSpeedFromTranspose(float semitones) { return std::exp2(semitones / 12.0f); }

String Synth::CacheWav(std::string_view path) {
  if (path.empty()) return {};
  return MakeString("%s/gen/%s.%s_%s", FileGetPath(path), FileGetBase(path), FileGetExt(path),
                    PlatformSymbol(kSystemPlatform));
}

Synth::Synth() : mNumMics(std::max(SystemConfig("synth")->FindOr("mics", 0), 0)) {
  Vtn::Object::SetName("synth", ObjectDir::sMainDir);
}

Synth::~Synth() = default;

void Synth::Init() {
  Register<Fader, Sfx, SynthDir, Vtn::Object, SynthEmitter>();
  Register<FxSendReverb, FxSendDelay, FxSendDistortion, FxSendCompress, FxSendEQ, FxSendFlanger,
           FxSendFeedback, FxSendChorus, FxSendPitchShift, FxSendWah>();
  SynthSample::Init();
  Sequence::Init();
  for (int slot = 0; slot < mNumMics; ++slot) mMics.push_back(std::make_unique<MicNull>());
  mMasterFader = Vtn::Object::New<Fader>();
  mSfxFader = Vtn::Object::New<Fader>();
  mMuted = SystemConfig("synth")->Find<bool>("mute");
  TheLoadMgr->RegisterFactory("wav", WavFactory);
  if (RndOverlay* hud = Hud()) hud->SetCallback(this);
}

void Synth::Terminate() {
  if (RndOverlay* hud = Hud()) hud->SetCallback(nullptr);
  mMics.clear();
  mMasterFader.reset();
  mSfxFader.reset();
}

void Synth::Poll() {
  FaderTask::PollAll();
  if (mMuted) SetMasterVolume(kSilentDb);
  SynthPollable::PollAll();
}

void Synth::SetMasterVolume(float db) { mMasterFader->SetVal(db); }

float Synth::GetMasterVolume() const { return mMasterFader->GetVal(); }

void Synth::RegisterBank(ObjectDir* bank) {
  if (bank) mBanks.push_back(bank);
}

void Synth::UnregisterBank(ObjectDir* bank) { std::erase(mBanks, bank); }

Vtn::Object* Synth::FindInBank(ObjectDir& bank, std::string_view name) {
  return bank.FindObject(name, false);
}

void Synth::Play(std::string_view name) {
  if (Sequence* sequence = Find<Sequence>(name)) sequence->Play();
}

void Synth::StopAllSfx() {
  SynthPollable::ForEach<Sequence>([](Sequence& sequence) { sequence.Stop(); });
}

void Synth::PauseAllSfx(bool pause) {
  SynthPollable::ForEach<Sfx>([pause](Sfx& sfx) { sfx.Pause(pause); });
}

void Synth::StopPausedSfx() {
  SynthPollable::ForEach<Sfx>([](Sfx& sfx) { sfx.StopPaused(); });
}

std::unique_ptr<Stream> Synth::NewStream(std::string_view, float startMs, float) {
  return std::make_unique<StreamNull>(startMs);
}

std::unique_ptr<Stream> Synth::NewBufStream(std::span<const uint8_t>, Symbol, float startMs) {
  return std::make_unique<StreamNull>(startMs);
}

Synth::StreamFile Synth::NewStreamFile(std::string_view) {
  static constexpr uint8_t kZeros[16] = {};
  return {std::make_unique<BufFile>(kZeros), kFakeKind};
}

std::unique_ptr<StreamReader> Synth::NewStreamDecoder(File&, StandardStream&, Symbol) {
  return nullptr;
}

Mic* Synth::GetMic(int slot) {
  return slot >= 0 && slot < std::ssize(mMics) ? mMics[slot].get() : nullptr;
}

void Synth::StopAllMics() {
  for (int slot = 0; slot < mNumMics; ++slot) GetMic(slot)->Stop();
}

void Synth::StopPlaybackAllMics() {
  for (int slot = 0; slot < mNumMics; ++slot) GetMic(slot)->StopPlayback();
}

void Synth::SetMic(const DataArray* config) {
  for (int slot = 0; slot < mNumMics; ++slot) GetMic(slot)->Set(config);
  SetMicFX(config->Find<bool>("fx"));
  SetMicVolume(config->Find<float>("volume"));
}

void Synth::SetFX(const DataArray* config) {
  SetFXChain(config->Find<bool>("chain"));
  for (int core = 0; core < kNumFXCores; ++core) {
    const DataArray* settings = config->FindArray(MakeString("core_%i", core));
    SetFXMode(core, settings->Find<FXMode>("mode"));
    SetFXVolume(core, settings->Find<float>("volume"));
    SetFXDelay(core, settings->Find<float>("delay"));
    SetFXFeedback(core, settings->Find<float>("feedback"));
  }
}

int Synth::GetSampleMem(ObjectDir* dir, Platform platform) const {
  if (!dir) return 0;
  int64_t bytes = 0;
  for (const SynthSample* sample : ObjDirItr<SynthSample>(dir, true)) {
    bytes += sample->GetPlatformSize(platform);
  }
  return static_cast<int>(std::min<int64_t>(bytes, INT32_MAX));
}

int Synth::GetFXOverhead() const {
  constexpr int kFixedBytes = 131072;
  constexpr int kWorkAreaBytes[] = {128,   9920,  8000,  19496, 28640,
                                    44512, 63168, 98368, 98368, 15360};
  const size_t mode = SystemConfig("synth", "fx", "core_0")->Find<int>("mode");
  return kFixedBytes + (mode < std::size(kWorkAreaBytes) ? kWorkAreaBytes[mode] : 0);
}

int Synth::GetSPUOverhead() const {
  constexpr int kFixedBytes = 20496;
  constexpr int kBufferBytes = 2048;
  const int buffers = SystemConfig("synth", "iop")->Find<int>("spu_buffers");
  return buffers * kBufferBytes + kFixedBytes + GetFXOverhead();
}

void Synth::ToggleHud() {
  RndOverlay* hud = Hud();
  if (!hud) return;
  hud->SetShowing(!hud->Showing());
  EnableLevels(hud->Showing());
}

float Synth::UpdateOverlay(RndOverlay*, float y) {
  constexpr float kLeftPixels = 100.0f;
  constexpr float kLinePixels = 12.0f;

  const float height = static_cast<float>(TheRnd->Height());
  float pixelY = y * height;
  SynthPollable::ForEach<Sfx>([&pixelY](const Sfx& sound) {
    TheRnd->DrawString(sound.Name(), {kLeftPixels, pixelY}, {1, 1, 1, 1});
    pixelY += kLinePixels;
  });
  return pixelY / height;
}

DataNode Synth::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Synth> kMessages{
      {"play", &Synth::OnPassToBankObject},
      {"stop", &Synth::OnPassToBankObject},
      {"stop_all_sfx", &Synth::StopAllSfx},
      {"pause_all_sfx", &Synth::PauseAllSfx},
      {"start_mic", [](Synth& self, int slot) { CallMic(self, slot, &Mic::Start); }},
      {"stop_mic", [](Synth& self, int slot) { CallMic(self, slot, &Mic::Stop); }},
      {"is_mic_connected",
       [](Synth& self, int slot) {
         return CallMic(self, slot, &Mic::GetType) != Mic::kDisconnected;
       }},
      {"is_mic_running",
       [](Synth& self, int slot) { return CallMic(self, slot, &Mic::IsRunning); }},
      {"is_mic_user_talking",
       [](Synth& self, int slot) { return CallMic(self, slot, &Mic::IsUserTalking); }},
      {"mic_user_percent_talking",
       [](Synth& self, int slot) { return CallMic(self, slot, &Mic::PercentTalking); }},
      {"stop_playback_all_mics", &Synth::StopPlaybackAllMics},
      {"num_connected_mics", &Synth::GetNumConnectedMics},
      {"did_mics_change", &Synth::DidMicsChange},
      {"reset_mics_changed", &Synth::ResetMicsChanged},
      {"set_mic_volume", &Synth::SetMicVolume},
      {"set_fx", [](Synth& self, DataArrayPtr config) { self.SetFX(config); }},
      {"set_fx_vol", &Synth::SetFXVolume},
      {"master_vol", &Synth::GetMasterVolume},
      {"set_master_vol", &Synth::SetMasterVolume},
      {"find", &Synth::Find<>},
      {"toggle_hud", &Synth::ToggleHud},
      {"get_sample_mem", &Synth::GetSampleMem},
      {"spu_overhead", &Synth::GetSPUOverhead},
      {"set_headset_target", [](Synth&) {}},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void Synth::OnPassToBankObject(DataArray* msg) {
  if (Vtn::Object* object = Find(msg->Str(Message::kFirstArg))) object->Handle(msg, true);
}
