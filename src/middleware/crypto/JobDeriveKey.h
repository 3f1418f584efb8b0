#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "middleware/core/Job.h"
#include "middleware/crypto/ChecksumAlgorithm.h"

namespace Dideze {

/// Derives a key a slice at a time, then completes the call that waits for it.
class JobDeriveKey : public Job {
 public:
  JobDeriveKey(uint32_t callID, std::unique_ptr<ChecksumAlgorithm> algorithm,
               std::span<const uint8_t> input, uint32_t iterations, Key* result, KeyCache* cache);

 private:
  void Execute() override;
  void Iterate();
  void CompleteJob();

  uint32_t mCallID;
  std::unique_ptr<ChecksumAlgorithm> mAlgorithm;
  Key mInput;
  Key mWork;
  uint32_t mIterations;
  uint32_t mIterationsDone = 0;
  Key* mResult;
  KeyCache* mCache;
};

}  // namespace Dideze
