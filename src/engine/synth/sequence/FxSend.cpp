#include "engine/synth/sequence/FxSend.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/sequence/Sfx.h"
#include "engine/system/ScopedValue.h"

namespace {

bool LeadsTo(const FxSend* from, const FxSend* to) {
  std::vector<const FxSend*> visited;
  for (; from && std::ranges::count(visited, from) == 0; from = from->NextSend()) {
    if (from == to) return true;
    visited.push_back(from);
  }
  return false;
}

}  // namespace

std::vector<FxSend*> FxSend::Feeders() const {
  std::vector<FxSend*> feeders;
  for (const ObjRef* ref : Refs()) {
    auto* send = dynamic_cast<FxSend*>(ref->RefOwner());
    if (send && ref == &send->mNextSend) feeders.push_back(send);
  }
  return feeders;
}

bool FxSend::CheckChain(const FxSend* next, int stage) const {
  if (next && (LeadsTo(next, this) || next->mStage <= stage)) return false;
  return std::ranges::all_of(Feeders(),
                             [stage](const FxSend* feeder) { return feeder->mStage < stage; });
}

void FxSend::RebuildChain() {
  if (mRebuilding) return;
  const ScopedValue rebuilding(mRebuilding, true);
  Recreate();
  for (FxSend* feeder : Feeders()) feeder->RebuildChain();
  for (const ObjRef* ref : Refs()) {
    if (auto* sfx = dynamic_cast<Sfx*>(ref->RefOwner())) sfx->Stop();
  }
}

void FxSend::SetNextSend(FxSend* next) {
  if (next == mNextSend || !CheckChain(next, mStage)) return;
  mNextSend = next;
  RebuildChain();
}

void FxSend::SetStage(int stage) {
  if (stage == mStage || !CheckChain(mNextSend, stage)) return;
  mStage = stage;
  RebuildChain();
}

void FxSend::SetChannels(SendChannels channels) {
  if (std::exchange(mChannels, channels) != channels) RebuildChain();
}

void FxSend::SetInputGain(float db) {
  mInputGain = db;
  UpdateMix();
}

void FxSend::SetMix(float dryDb, float wetDb) {
  mDryGain = dryDb;
  mWetGain = wetDb;
  UpdateMix();
}

void FxSend::TestWithMic() {
  Mic* mic = TheSynth->GetMic(0);
  if (!mic) return;
  // Assigning stops the microphone, so it comes first.
  JoypadAssociateUserAndPad(0, 0);
  TheSynth->AssignUSBMic(0, 0);
  mic->Start();
  mic->StartPlayback();
  mic->SetFxSend(this);
}

void FxSend::Replace(Vtn::Object* from, Vtn::Object* to) {
  Vtn::Object::Replace(from, to);
  if (!mNextSend.Is(from)) return;
  mNextSend = nullptr;
  RebuildChain();
}

DataNode FxSend::Handle(DataArray* msg, bool warn) {
  static const MessageTable<FxSend> kMessages{{"test_with_mic", &FxSend::TestWithMic}};
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool FxSend::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<FxSend> kProperties{
      {"next_send", &FxSend::mNextSend, &FxSend::SetNextSend},
      {"stage", &FxSend::mStage, &FxSend::SetStage},
      {"dry_gain", &FxSend::mDryGain, &FxSend::UpdateMix},
      {"wet_gain", &FxSend::mWetGain, &FxSend::UpdateMix},
      {"input_gain", &FxSend::mInputGain, &FxSend::UpdateMix},
      {"channels", &FxSend::mChannels, &FxSend::RebuildChain},
      {"bypass", &FxSend::mBypass, &FxSend::UpdateMix},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool FxSend::LoadSend(BinStream& in) {
  constexpr int kRevision = 6;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return false;
  Vtn::Object::Load(in);

  const auto routing = [this] { return std::tuple(NextSend(), mStage, mChannels); };
  const auto before = routing();
  const String next = in.ReadName();
  mNextSend = Dir() ? dynamic_cast<FxSend*>(Dir()->FindObject(next, false)) : nullptr;
  in >> mStage;
  LoadMix(in, rev);
  if (routing() != before) RebuildChain();
  UpdateMix();
  return true;
}

void FxSend::LoadMix(BinStream& in, int rev) {
  if (rev >= 2 && rev <= 4) {
    const float wetPercent = in.Get<float>();
    mDryGain = RatioToDb((100.0f - wetPercent) / 100.0f);
    mWetGain = RatioToDb(wetPercent / 100.0f);
    if (rev >= 3) in >> mBypass;
  }
  if (rev >= 4) in >> mChannels;
  if (rev >= 5) in >> mDryGain >> mWetGain >> mInputGain;
  if (rev >= 6) in >> mBypass;
}

void FxSend::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* send = dynamic_cast<const FxSend*>(from);
  if (!send) return;
  mNextSend = send->NextSend();
  mStage = send->mStage;
  mBypass = send->mBypass;
  mDryGain = send->mDryGain;
  mWetGain = send->mWetGain;
  mInputGain = send->mInputGain;
  mChannels = send->mChannels;
}
