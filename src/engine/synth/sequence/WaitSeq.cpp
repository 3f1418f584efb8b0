#include "engine/synth/sequence/WaitSeq.h"

#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"

class WaitSeqInst : public SeqInst {
 public:
  explicit WaitSeqInst(WaitSeq& wait)
      : SeqInst(wait), mWaitMs(1000.0f * RandomVal(wait.mAvgWaitSeconds, wait.mWaitSpread)) {}

  void Stop() override { mEndMs.reset(); }
  bool IsRunning() const override { return mEndMs && NowMs() < *mEndMs; }
  void UpdateVolume() override {}
  void SetPan(float) override {}
  void SetTranspose(float) override {}

 private:
  static float NowMs() { return 1000.0f * TheTaskMgr->VideoSeconds(); }

  void StartImpl() override { mEndMs = NowMs() + mWaitMs; }

  const float mWaitMs;
  std::optional<float> mEndMs;
};

std::unique_ptr<SeqInst> WaitSeq::MakeInstImpl() { return std::make_unique<WaitSeqInst>(*this); }

bool WaitSeq::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WaitSeq> kProperties{
      {"avg_wait_seconds", &WaitSeq::mAvgWaitSeconds},
      {"wait_spread", &WaitSeq::mWaitSpread},
  };
  return kProperties.Sync<Sequence>(*this, value, path, index, op);
}

void WaitSeq::Load(BinStream& in) {
  constexpr int kRevision = 2;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  Sequence::Load(in);
  in >> mAvgWaitSeconds;
  if (rev >= 2) in >> mWaitSpread;
}

void WaitSeq::Copy(const Vtn::Object* from, CopyType type) {
  Sequence::Copy(from, type);
  const auto* wait = dynamic_cast<const WaitSeq*>(from);
  if (!wait || type == kCopyMerge) return;
  mAvgWaitSeconds = wait->mAvgWaitSeconds;
  mWaitSpread = wait->mWaitSpread;
}
