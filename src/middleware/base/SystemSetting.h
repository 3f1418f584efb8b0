#pragma once

#include <cstdint>

#include "middleware/base/Registration.h"
#include "middleware/base/String.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// A named value that the host may change. Usually a static of the class that reads it; safe on
/// any thread.
template <class T>
class Setting {
 public:
  Setting(const char* name, T value) : mName(name), mValue(std::move(value)) {}

  const char* GetName() const { return mName; }
  T GetValue() const {
    ScopedCS lock(mLock);
    return mValue;
  }
  void SetValue(T value) {
    ScopedCS lock(mLock);
    mValue = std::move(value);
  }

 private:
  const char* mName;
  CriticalSection mLock;
  T mValue;
  Registration<Setting> mRegistration{this};
};

using SystemSetting = Setting<uint32_t>;
using TextSetting = Setting<String>;

}  // namespace Dideze
