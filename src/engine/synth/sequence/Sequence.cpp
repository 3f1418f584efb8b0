#include "engine/synth/sequence/Sequence.h"

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/Fader.h"
#include "engine/synth/sequence/GroupSeq.h"
#include "engine/synth/sequence/WaitSeq.h"
#include "engine/system/ScopedValue.h"

float RandomVal(float average, float spread) {
  return spread == 0.0f ? average : RandomFloat(average - spread, average + spread);
}

void Sequence::Init() {
  Register<SfxSeq, WaitSeq, RandomGroupSeq, SerialGroupSeq, ParallelGroupSeq>();
}

Sequence::Sequence() = default;

Sequence::~Sequence() {
  while (!mInstances.empty()) delete mInstances.front();
}

SeqInst* Sequence::MakeInst() {
  if (mMakingInst) return nullptr;
  const ScopedValue making(mMakingInst, true);
  SeqInst* instance = MakeInstImpl().release();
  if (!instance) return nullptr;
  mInstances.push_back(instance);
  StartPolling();
  return instance;
}

void Sequence::Play(float volume, float pan, float transpose) {
  SeqInst* instance = MakeInst();
  if (!instance) return;
  instance->SetVolume(volume);
  instance->SetPan(pan);
  instance->SetTranspose(transpose);
  instance->Start();
}

void Sequence::Stop() {
  for (SeqInst* instance : mInstances) instance->Stop();
}

void Sequence::SynthPoll() {
  for (auto next = mInstances.begin(); next != mInstances.end();) {
    SeqInst* instance = *next++;
    instance->Poll();
    if (instance->Started() && !instance->IsRunning()) delete instance;
  }
  for (SeqInst* instance : mInstances) instance->UpdateVolume();
  if (mInstances.empty()) CancelPolling();
}

DataNode Sequence::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Sequence> kMessages{
      {"play", &Sequence::OnPlay},
      {"stop", &Sequence::Stop},
      {"add_fader",
       [](Sequence& self, Vtn::Object* fader) { self.mFaders.Add(dynamic_cast<Fader*>(fader)); }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void Sequence::OnPlay(DataArray* msg) {
  const float volume = msg->FindOr("volume", 0.0f);
  const float pan = msg->FindOr("pan", 0.0f);
  const float transpose = msg->FindOr("transpose", 0.0f);
  Play(volume, pan, transpose);
}

bool Sequence::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Sequence> kProperties{
      {"avg_volume", &Sequence::mAvgVolume},
      {"volume_spread", &Sequence::mVolSpread},
      {"avg_transpose", &Sequence::mAvgTranspose},
      {"transpose_spread", &Sequence::mTransposeSpread},
      {"avg_pan", &Sequence::mAvgPan},
      {"pan_spread", &Sequence::mPanSpread},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void Sequence::Load(BinStream& in) {
  constexpr int kRevision = 1;
  if (in.Get<int32_t>() <= kRevision) LoadAveragesAndSpreads(in);
}

void Sequence::LoadAveragesAndSpreads(BinStream& in) {
  in >> mAvgVolume >> mVolSpread >> mAvgTranspose >> mTransposeSpread >> mAvgPan >> mPanSpread;
}

void Sequence::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* sequence = dynamic_cast<const Sequence*>(from);
  if (!sequence || type == kCopyMerge) return;
  mAvgVolume = sequence->mAvgVolume;
  mVolSpread = sequence->mVolSpread;
  mAvgTranspose = sequence->mAvgTranspose;
  mTransposeSpread = sequence->mTransposeSpread;
  mAvgPan = sequence->mAvgPan;
  mPanSpread = sequence->mPanSpread;
}

SeqInst::SeqInst(Sequence& owner)
    : mOwner(owner),
      mRandomVolume(RandomVal(owner.GetAvgVolume(), owner.GetVolSpread())),
      mRandomPan(RandomVal(owner.GetAvgPan(), owner.GetPanSpread())),
      mRandomTranspose(RandomVal(owner.GetAvgTranspose(), owner.GetTransposeSpread())) {}

void SeqInst::Start() {
  mStarted = true;
  StartImpl();
}

void SeqInst::SetVolume(float db) {
  mVolume = db;
  UpdateVolume();
}
