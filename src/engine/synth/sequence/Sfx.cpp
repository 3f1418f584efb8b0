#include "engine/synth/sequence/Sfx.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/Synth.h"
#include "engine/synth/sequence/FxSend.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/synth/voice/SynthSample.h"
#include "engine/synth/voice/Voice.h"

void SfxMap::Load(BinStream& in, int rev) {
  in >> sample;
  if (rev >= 3) in >> volume >> pan >> transpose >> fxCore;
  if (rev >= 4) in >> adsr;
}

bool SfxMap::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<SfxMap> kProperties{
      {"sample", &SfxMap::sample},       {"volume", &SfxMap::volume},  {"pan", &SfxMap::pan},
      {"transpose", &SfxMap::transpose}, {"fx_core", &SfxMap::fxCore}, {"adsr", &SfxMap::adsr},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

Sfx::Sfx() {
  Faders().Add(TheSynth->MasterFader());
  Faders().Add(TheSynth->SfxFader());
}

std::unique_ptr<SeqInst> Sfx::MakeInstImpl() { return std::make_unique<SfxInst>(*this); }

bool Sfx::IsPlaying() const {
  return std::any_of(Instances().begin(), Instances().end(),
                     [](const SeqInst* instance) { return instance->IsRunning(); });
}

void Sfx::Pause(bool pause) {
  for (SeqInst* instance : Instances()) static_cast<SfxInst*>(instance)->Pause(pause);
}

void Sfx::StopPaused() {
  for (SeqInst* instance : Instances()) {
    if (static_cast<SfxInst*>(instance)->IsPaused()) instance->Stop();
  }
}

void Sfx::SetSend(FxSend* send) {
  mSend = send;
  for (SeqInst* instance : Instances()) static_cast<SfxInst*>(instance)->SetSend(send);
}

DataNode Sfx::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Sfx> kMessages{
      {"add_map", [](Sfx& self) { self.mMaps.emplace_back(); }},
  };
  return kMessages.Dispatch<Sequence>(*this, msg, warn);
}

bool Sfx::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Sfx> kProperties{
      {"sfxmaps", &Sfx::mMaps},
      {"send", &Sfx::mSend, &Sfx::SetSend},
      {"faders", &Sfx::Faders},
  };
  return kProperties.Sync<Sequence>(*this, value, path, index, op);
}

void Sfx::Load(BinStream& in) {
  constexpr int kRevision = 9;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  if (rev >= 6) {
    Sequence::Load(in);
  } else if (rev >= 2) {
    Vtn::Object::Load(in);
  }
  mMaps.resize(in.ReadCount(sizeof(int32_t)));
  for (SfxMap& map : mMaps) map.Load(in, rev);
  if (rev >= 5) in >> mSend;
  if (rev >= 5 && rev <= 7) in.Skip(sizeof(int32_t));
  if (rev >= 9) Faders().Load(in);
}

void Sfx::Copy(const Vtn::Object* from, CopyType type) {
  Sequence::Copy(from, type);
  const auto* sfx = dynamic_cast<const Sfx*>(from);
  if (!sfx || sfx == this) return;
  if (type != kCopyMerge) mMaps = sfx->mMaps;
  mSend = sfx->mSend;
}

SfxInst::SfxInst(Sfx& sfx) : SeqInst(sfx) {
  for (const SfxMap& map : sfx.Maps()) {
    std::unique_ptr<SampleInst> sample = map.sample ? map.sample->NewInst() : nullptr;
    if (!sample) continue;
    sample->SetBankVolume(map.volume + RandomVolume());
    sample->SetBankPan(map.pan + RandomPan());
    sample->SetBankSpeed(CalcSpeedFromTranspose(map.transpose + RandomTranspose()));
    sample->SetFXCore(map.fxCore);
    sample->SetADSR(map.adsr);
    sample->SetSend(sfx.Send());
    mSamples.push_back(std::move(sample));
  }
}

SfxInst::~SfxInst() = default;

void SfxInst::StartImpl() {
  const Voice::Batch together;
  for (const auto& sample : mSamples) sample->Start();
}

void SfxInst::Stop() {
  for (const auto& sample : mSamples) sample->Stop();
}

bool SfxInst::IsRunning() const {
  return std::ranges::any_of(mSamples, [](const auto& sample) { return sample->IsPlaying(); });
}

void SfxInst::Pause(bool pause) {
  mPaused = pause;
  for (const auto& sample : mSamples) sample->Pause(pause);
}

void SfxInst::UpdateVolume() {
  const float volume = FadedVolume();
  for (const auto& sample : mSamples) sample->SetVolume(volume);
}

void SfxInst::SetPan(float pan) {
  for (const auto& sample : mSamples) sample->SetPan(pan);
}

void SfxInst::SetTranspose(float semitones) { SetSpeed(CalcSpeedFromTranspose(semitones)); }

void SfxInst::SetSpeed(float speed) {
  for (const auto& sample : mSamples) sample->SetSpeed(speed);
}

void SfxInst::SetSend(FxSend* send) {
  for (const auto& sample : mSamples) sample->SetSend(send);
}
