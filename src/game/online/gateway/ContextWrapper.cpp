#include "game/online/gateway/ContextWrapper.h"

#include <algorithm>

#include "engine/system/Timer.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"
#include "middleware/rmc/ProtocolCallContext.h"

ContextWrapper::ContextWrapper() = default;
ContextWrapper::~ContextWrapper() = default;

void ContextWrapper::SetCallbackObject(Vtn::Object* callback, Updatable* filler, int callerValue) {
  mCallback = callback;
  mFiller = filler;
  mCallerValue = callerValue;
  mContext = std::make_unique<Dideze::ProtocolCallContext>();
  mStartMs = SystemMs();
}

void ContextWrapper::AdoptFiller(std::unique_ptr<Updatable> filler) {
  mFiller = filler.get();
  mOwnedFiller = std::move(filler);
}

bool ContextWrapper::HasTimedOut() const {
  return mContext && mContext->CallIsInProgress() && SystemMs() - mStartMs > kTimeoutMs;
}

void ContextWrapper::Poll() {
  if (mContext && mContext->CallIsComplete()) {
    Complete(mContext->GetState() == Dideze::CallContext::CallSuccess);
  }
}

// The slot is free before the callback hears, since that may cancel calls and make new ones.
void ContextWrapper::Complete(bool success) {
  Vtn::Object* callback = mCallback;
  OrbhallOpCompleteMsg completion(success, OrbhallOpCompleteMsg::kCallFailed, mCallerValue);
  if (success && callback && mFiller) mFiller->Update(&completion);
  Reset();
  if (callback) callback->Handle(completion, true);
}

void ContextWrapper::Reset() {
  mContext.reset();
  mCallback = nullptr;
  mFiller = nullptr;
  mOwnedFiller.reset();
}

ContextWrapper* ContextWrapperPool::NewContextWrapper(Vtn::Object* callback, Updatable* filler,
                                                      int callerValue) {
  for (ContextWrapper& slot : mSlots) {
    if (slot.GetContext()) continue;
    slot.SetCallbackObject(callback, filler, callerValue);
    return &slot;
  }
  const OrbhallOpCompleteMsg refusal(false, OrbhallOpCompleteMsg::kNoFreeContext, callerValue);
  if (callback) callback->Handle(refusal, true);
  return nullptr;
}

void ContextWrapperPool::CancelOutstandingContexts(const Vtn::Object* callback) {
  for (ContextWrapper& slot : mSlots) {
    if (slot.IsFor(callback)) slot.Reset();
  }
}

void ContextWrapperPool::FailAllContexts() {
  for (ContextWrapper& slot : mSlots) {
    if (slot.GetContext()) slot.Fail();
  }
}

void ContextWrapperPool::Poll() {
  for (ContextWrapper& slot : mSlots) slot.Poll();
}

bool ContextWrapperPool::HasTimedOut() const {
  return std::ranges::any_of(mSlots, &ContextWrapper::HasTimedOut);
}
