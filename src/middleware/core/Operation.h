#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "middleware/core/StateMachine.h"

namespace Dideze {

/// A number or a pointer that is kept for a caller, who alone knows which it is.
using UserContext = uintptr_t;

/// A unit of work that is announced before and after it happens. It is also an event for state
/// machines, with its type as the signal.
class Operation : public StateMachine::QEvent {
 public:
  enum _Event { Begin = 0, End = 1, Description = 4 };

  /// When set, decides which operations are traced.
  static inline std::atomic<bool (*)(const Operation&)> s_pfTraceFilter = nullptr;

  /// `origin` is the handle of the station that caused the operation.
  explicit Operation(uint32_t origin) : mOrigin(origin) {}

  virtual uint32_t GetType() const = 0;
  virtual const char* GetClassNameString() const = 0;
  uint16_t GetSignal() const override { return static_cast<uint16_t>(GetType()); }

  uint32_t GetOrigin() const { return mOrigin; }
  UserContext GetUserData() const { return mUserData; }
  void SetUserData(UserContext data) { mUserData = data; }

  /// Only while operations are being traced.
  void Trace(_Event event) const;
  void Trace(uint32_t flags) const { TraceImpl(Description, flags); }

 protected:
  virtual void TraceImpl(_Event event, uint32_t flags) const = 0;

 private:
  uint32_t mOrigin;
  UserContext mUserData = 0;
};

/// Is told of operations: as they begin if its priority is negative, as they end if it is positive.
class OperationCallback : public VirtualRootObject {
 public:
  static constexpr int32_t kMaxPriority = 1024;

  explicit OperationCallback(int32_t priority) : mPriority(priority) {}

  int32_t GetPriority() const { return mPriority; }
  virtual void CallMethod(Operation* operation) = 0;

 private:
  int32_t mPriority;
};

/// The nested operations in progress, and the callbacks that hear of them. It owns neither.
/// Operations begin and end under the system lock.
class OperationManager {
 public:
  /// Callbacks are called in ascending priority, and in order of registration within one.
  void RegisterCallback(OperationCallback* callback);
  bool UnregisterCallback(OperationCallback* callback);
  /// Calls those whose priority lies from `low` to `high`.
  void InvokeCallbacks(int32_t low, int32_t high, Operation* operation);

  void OperationBegins(Operation* operation);
  void OperationEnds(Operation* operation);
  /// These two begin an operation, and end the innermost, without telling anyone.
  void PushOperation(Operation* operation) { mOperations.push_back(operation); }
  void PopOperation();
  /// The innermost, or null.
  Operation* GetCurrentOperation() const;

 private:
  std::vector<OperationCallback*> mCallbacks;
  std::vector<Operation*> mOperations;
};

}  // namespace Dideze
