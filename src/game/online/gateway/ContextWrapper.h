#pragma once

#include <array>
#include <memory>

#include "engine/obj/ObjPtr.h"
#include "game/online/gateway/Updatable.h"

namespace Dideze {
class ProtocolCallContext;
}

/// One call to the online service: the middleware's state of it, who is to hear of its end, and
/// what takes in the answer first. A slot of the ContextWrapperPool.
class ContextWrapper {
 public:
  static constexpr int64_t kTimeoutMs = 30'000;

  ContextWrapper();
  ~ContextWrapper();

  /// Makes the slot busy. Both pointers may be null; the filler is lent until the call ends.
  void SetCallbackObject(Vtn::Object* callback, Updatable* filler, int callerValue);
  /// Gives the call a filler that ends with it.
  void AdoptFiller(std::unique_ptr<Updatable> filler);

  /// Null while the slot is free.
  Dideze::ProtocolCallContext* GetContext() const { return mContext.get(); }
  bool IsFor(const Vtn::Object* callback) const { return mCallback.Is(callback); }
  bool HasTimedOut() const;

  /// Reports a call that has ended.
  void Poll();
  /// Reports a failure, whatever has become of the call.
  void Fail() { Complete(false); }
  /// Drops the call without a word.
  void Reset();

 private:
  void Complete(bool success);

  ObjPtr<Vtn::Object> mCallback;
  Updatable* mFiller = nullptr;
  std::unique_ptr<Updatable> mOwnedFiller;
  int mCallerValue = -1;
  int64_t mStartMs = 0;
  /// Ends before the filler, into which the network thread writes.
  std::unique_ptr<Dideze::ProtocolCallContext> mContext;
};

/// All the calls that can be outstanding at once. A member of the gateway.
class ContextWrapperPool {
 public:
  static constexpr int kSize = 20;

  /// Null when no slot is free, which the callback has then been told.
  ContextWrapper* NewContextWrapper(Vtn::Object* callback, Updatable* filler, int callerValue);
  void CancelOutstandingContexts(const Vtn::Object* callback);
  void FailAllContexts();

  void Poll();
  bool HasTimedOut() const;

 private:
  std::array<ContextWrapper, kSize> mSlots;
};
