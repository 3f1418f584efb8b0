#include "middleware/crypto/JobDeriveKey.h"

#include <algorithm>

#include "middleware/core/CallContext.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/crypto/KeyDerivation.h"

namespace Dideze {
namespace {

/// The clock is read between batches, each of which takes some microseconds.
constexpr uint32_t kIterationsPerBatch = 64;

}  // namespace

JobDeriveKey::JobDeriveKey(uint32_t callID, std::unique_ptr<ChecksumAlgorithm> algorithm,
                           std::span<const uint8_t> input, uint32_t iterations, Key* result,
                           KeyCache* cache)
    : Job("JobDeriveKey"),
      mCallID(callID),
      mAlgorithm(std::move(algorithm)),
      mInput(input),
      mWork(input),
      mIterations(iterations),
      mResult(result),
      mCache(cache) {}

void JobDeriveKey::Execute() {
  const bool isFirstSlice = mIterationsDone == 0;
  if (isFirstSlice && mCache && mCache->RetrieveKey(mIterations, mInput.GetContent(), &mWork)) {
    return CompleteJob();
  }
  Iterate();
  if (mIterationsDone < mIterations) return SetToWaiting(0);
  if (mCache) mCache->AddKey(mIterations, mInput.GetContent(), mWork);
  CompleteJob();
}

void JobDeriveKey::Iterate() {
  do {
    const uint32_t batch = std::min(mIterations - mIterationsDone, kIterationsPerBatch);
    mWork = mAlgorithm->DeriveKey(mWork.GetContent(), batch);
    mIterationsDone += batch;
  } while (mIterationsDone < mIterations &&
           Time::ConvertDeadlineToTimeout(GetExecutionDeadline()) > 0);
}

void JobDeriveKey::CompleteJob() {
  if (CallContext* context = CallContextRegister::GetInstance()->GetCallContext(mCallID)) {
    *mResult = mWork;
    context->SignalSuccess();
  }
  SetToComplete();
}

}  // namespace Dideze
