#include "engine/synth/voice/SynthSample.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/BufStream.h"
#include "engine/synth/Synth.h"
#include "engine/synth/voice/SampleInst.h"
#include "engine/system/Debug.h"
#include "engine/system/Memory.h"

namespace {

void* SampleAlloc(size_t bytes) { return MemAlloc(bytes); }

}  // namespace

void SynthSample::Init() {
  Register<SynthSample>();
  SampleData::SetAllocator(SampleAlloc, MemFree);
}

SynthSample::SynthSample() = default;

SynthSample::~SynthSample() = default;

std::unique_ptr<SampleInst> SynthSample::NewInst() { return nullptr; }

void SynthSample::SetFile(std::string_view name) {
  mFile = FilePath(name);
  Sync();
}

void SynthSample::Sync() {
  mData.Reset();
  std::unique_ptr<Loader> loader = std::move(mLoader);
  if (!loader || loader->Path() != mFile) loader = TheLoadMgr->AddLoader(mFile, kLoadFront);
  auto* fileLoader = dynamic_cast<FileLoader*>(loader.get());
  if (!fileLoader) return;

  TheLoadMgr->PollUntilLoaded(fileLoader);
  if (fileLoader->Failed()) return Warn("Can't read the sample %s", mFile.Str());
  const std::vector<uint8_t> bytes = fileLoader->GetBuffer();
  BufStream in(bytes, /*littleEndian=*/true);
  mData.Load(in, mFile);
  if (in.Fail()) Warn("%s is damaged: %s", mFile.Str(), in.FailReason());
}

int SynthSample::GetPlatformSize(Platform platform) const {
  return mData.SizeAs(platform == kPlatformPS2 ? SampleData::kSmallBlocks
                                               : SampleData::kLittleEndianPcm);
}

String SynthSample::OnBankSize(Platform platform) const {
  constexpr int64_t kKilobyte = 1024;
  if (!Dir()) return "0";
  return MakeString("%i kB", (TheSynth->GetSampleMem(Dir(), platform) + kKilobyte - 1) / kKilobyte);
}

bool SynthSample::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<SynthSample> kProperties{
      {"file", [](SynthSample& self) { return self.mFile.RelativeToRoot(); },
       &SynthSample::SetFile},
      {"looped", &SynthSample::mLooped},
      {"loop_start_sample", &SynthSample::mLoopStart},
      {"loop_end_sample", &SynthSample::mLoopEnd},
      {"sample_rate", &SynthSample::GetSampleRate},
      {"size_ps2", [](SynthSample& self) { return self.GetPlatformSize(kPlatformPS2); }},
      {"bank_size_kb_ps2", [](SynthSample& self) { return self.OnBankSize(kPlatformPS2); }},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void SynthSample::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void SynthSample::PreLoad(BinStream& in) {
  constexpr int kRevision = 5;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  if (rev >= 2) Vtn::Object::Load(in);
  in >> mFile >> mLooped >> mLoopStart;
  if (rev >= 3) in >> mLoopEnd;

  if (TheLoadMgr->CacheMode()) {
    if (rev >= 5) mData.Load(in, mFile);
  } else if (rev >= 4) {
    mLoader = TheLoadMgr->AddLoader(mFile, kLoadFront);
  }
}

void SynthSample::PostLoad(BinStream&) {
  if (!TheLoadMgr->CacheMode()) Sync();
}

void SynthSample::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* sample = dynamic_cast<const SynthSample*>(from);
  if (sample && type != kCopyMerge) {
    mFile = sample->mFile;
    mLooped = sample->mLooped;
    mLoopStart = sample->mLoopStart;
    mLoopEnd = sample->mLoopEnd;
  }
  Sync();
}
