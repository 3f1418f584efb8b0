#pragma once

#include <atomic>
#include <cstdint>

namespace Dideze {

/// Is told when calls of some kind begin and end.
class CallPolicy {
 public:
  class CallScope {
   public:
    [[nodiscard]] explicit CallScope(CallPolicy& policy) : mPolicy(policy) {
      mPolicy.BeginCallImpl();
    }
    CallScope(const CallScope&) = delete;
    CallScope& operator=(const CallScope&) = delete;
    ~CallScope() { mPolicy.EndCallImpl(); }

   private:
    CallPolicy& mPolicy;
  };

  virtual ~CallPolicy() = default;

 private:
  virtual void BeginCallImpl() = 0;
  virtual void EndCallImpl() = 0;
};

/// Knows which thread is inside the calls, and how deep. Scopes are opened under the system lock;
/// any thread may ask.
class SingleThreadCallPolicy : public CallPolicy {
 public:
  bool CurrentThreadIsDispatchingJobs() const;
  uint32_t GetNestingLevel() const { return mNestingLevel; }

 private:
  void BeginCallImpl() override;
  void EndCallImpl() override;

  std::atomic<uint32_t> mNestingLevel = 0;
  std::atomic<uint32_t> mDispatchingThread = 0;
};

}  // namespace Dideze
