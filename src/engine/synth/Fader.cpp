#include "engine/synth/Fader.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/FaderGroup.h"

constinit std::vector<FaderTask*> FaderTask::sTasks;

void FaderTask::PollAll() {
  // Backwards, because a task that ends leaves the list.
  for (size_t i = sTasks.size(); i-- > 0;) sTasks[i]->Poll();
}

FaderTask::FaderTask(Fader& fader, float targetDb, float ms)
    : mFader(fader),
      mLevel(fader.GetVal(), targetDb, 0.0f, ms),
      mTargetDb(targetDb),
      mDurationMs(ms) {
  sTasks.push_back(this);
  mTimer.Start();
}

FaderTask::~FaderTask() { std::erase(sTasks, this); }

void FaderTask::Poll() {
  const float elapsed = mTimer.Ms();
  if (mDurationMs > 0.0f && elapsed <= mDurationMs) {
    mFader.UpdateLevel(mLevel.Eval(elapsed));
  } else {
    mFader.SetVal(mTargetDb);
  }
}

Fader::~Fader() {
  while (!mClients.empty()) mClients.back()->Remove(this);
}

void Fader::SetVal(float db) {
  CancelFade();
  UpdateLevel(db);
}

void Fader::UpdateLevel(float db) {
  mLevel = db;
  for (FaderGroup* group : mClients) group->SetDirty();
}

DataNode Fader::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Fader> kMessages{
      {"set_val", &Fader::SetVal},
      {"fade", &Fader::DoFade},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool Fader::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Fader> kProperties{
      {"level", &Fader::mLevel, &Fader::SetVal},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void Fader::Load(BinStream& in) {
  constexpr int kRevision = 0;
  if (in.Get<int32_t>() > kRevision) return;
  Vtn::Object::Load(in);
  SetVal(in.Get<float>());
}

void Fader::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* fader = dynamic_cast<const Fader*>(from)) SetVal(fader->mLevel);
}
