#include "engine/synth/voice/SynthSampleWii.h"

#include "engine/synth/voice/SampleInstWii.h"
#include "engine/system/Memory.h"

namespace {

void* SampleAlloc(size_t bytes) {
  const ScopedHeap heap("main");
  return MemAlloc(bytes);
}

}  // namespace

void SynthSampleWii::Init() {
  Register<SynthSampleWii>();
  SampleData::SetAllocator(SampleAlloc, MemFree);
}

std::unique_ptr<SampleInst> SynthSampleWii::NewInst() {
  if (!GetData()) return nullptr;
  return std::make_unique<SampleInstWii>(*this);
}

float SynthSampleWii::LengthMs() const {
  if (!GetData() || GetSampleRate() <= 0) return 0.0f;
  return 500.0f * GetNumBytes() / GetSampleRate();
}
