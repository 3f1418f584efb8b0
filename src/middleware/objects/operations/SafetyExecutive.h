#pragma once

#include <functional>

namespace Dideze {

class Operation;

/// Lets the host refuse object operations. Owned by the DOCore; used under the system lock.
class SafetyExecutive {
 public:
  /// Null without a core.
  static SafetyExecutive* GetInstance();

  void SetValidationHook(std::function<bool(const Operation&)> hook) {
    mValidate = std::move(hook);
  }
  void SetDenialHook(std::function<void(const Operation&)> hook) { mOnDenial = std::move(hook); }
  /// Whether the local station's operations pass unasked, as they do by default.
  void SetTrustLocal(bool trust) { mTrustLocal = trust; }

  bool ValidOperation(const Operation& operation) const;
  /// Also reports a denial.
  bool CheckOperationValidity(const Operation& operation) const;

 private:
  std::function<bool(const Operation&)> mValidate;
  std::function<void(const Operation&)> mOnDenial;
  bool mTrustLocal = true;
};

}  // namespace Dideze
