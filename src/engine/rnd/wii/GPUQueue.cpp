#include "engine/rnd/wii/GPUQueue.h"

#include <algorithm>

#include "engine/system/MakeString.h"
#include "engine/system/TextStream.h"

namespace {

constexpr size_t kGranule = 32;

}  // namespace

void GPUQueue::Init(size_t bytes) {
  mBase = std::make_unique_for_overwrite<std::byte[]>(bytes);
  mSize = bytes;
}

void GPUQueue::Begin(TextStream* report) {
  if (report)
    *report << MakeString("GPU: Reqs:%d  Cur:%d  Max:%d\n", mRequests, mBytes, mMostBytes);
  if (mBytes > mSize) Init(2 * mBytes);
  mOverflow.clear();
  mRequests = 0;
  mBytes = 0;
}

void GPUQueue::End() { mMostBytes = std::max(mMostBytes, mBytes); }

void* GPUQueue::AcquireBytes(size_t bytes) {
  const size_t offset = mBytes;
  mBytes += (bytes + kGranule - 1) / kGranule * kGranule;
  ++mRequests;
  if (mBytes <= mSize) return mBase.get() + offset;
  return mOverflow.emplace_back(std::make_unique_for_overwrite<std::byte[]>(bytes)).get();
}
