#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace Dideze {

/// Counts abnormal events, for a host that installs a table to watch them.
class BadEvents {
 public:
  enum _ID { SystemCorrupted = 4, ObjectInconsistency = 5, AddressLookup = 7, kIDCount };

  static inline std::atomic<BadEvents*> s_pInstance = nullptr;

  static void Signal(_ID id) {
    if (BadEvents* table = s_pInstance) ++table->mCounts[id];
  }
  uint32_t GetCount(_ID id) const { return mCounts[id]; }

 private:
  std::array<std::atomic<uint32_t>, kIDCount> mCounts{};
};

}  // namespace Dideze
