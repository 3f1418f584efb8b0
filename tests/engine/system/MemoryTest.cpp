#include <gtest/gtest.h>

#include <cstring>
#include <thread>

#include "engine/system/Memory.h"

namespace {

TEST(MemoryTest, ABlockIsChargedToItsThreadsHeapAndKeepsItsAlignment) {
  const int fast = MemFindHeap("fast");
  const auto used = [=] { return MemHeapSize(fast) - MemFreeBlockStats(fast).largestBytes; };
  void* block = nullptr;
  void* otherThreads = nullptr;
  {
    const ScopedHeap heap("fast");
    block = MemAlloc(4, 128);
    std::thread([&] { otherThreads = MemAlloc(1000); }).join();
  }
  EXPECT_EQ(used(), 4);

  std::memcpy(block, "abc", 4);
  block = MemRealloc(block, 300);
  EXPECT_STREQ(static_cast<char*>(block), "abc");
  EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 128, 0u);
  EXPECT_EQ(used(), 300);

  MemFree(block);
  MemFree(otherThreads);
  EXPECT_EQ(used(), 0);
}

}  // namespace
