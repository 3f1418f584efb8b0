#pragma once

#include <cstdint>
#include <functional>
#include <map>

#include "middleware/base/Registration.h"
#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// The calling thread's number: never 0, and never given to another thread.
uint32_t GetCurrentThreadID();

/// Lets a finishing thread drop its values from every ThreadVariable.
struct ThreadVariableList {
  using Entry = const std::function<void()>;

  static void ClearValue() {
    Registration<Entry>::ForEach([](Entry& clear) { clear(); });
  }
};

/// A value for each thread. Unlike a thread_local it can be a member, and ends with its owner.
template <class T>
class ThreadVariable {
 public:
  explicit ThreadVariable(T initial = {}) : mDefault(std::move(initial)) {}

  /// The calling thread's value, valid until that thread clears it.
  T& GetRef() const {
    ScopedCS lock(mLock);
    return mValues.try_emplace(GetCurrentThreadID(), mDefault).first->second;
  }
  ThreadVariable& operator=(const T& value) {
    GetRef() = value;
    return *this;
  }
  void ClearValue() {
    ScopedCS lock(mLock);
    mValues.erase(GetCurrentThreadID());
  }

 private:
  const T mDefault;
  CriticalSection mLock;
  mutable std::map<uint32_t, T> mValues;
  ThreadVariableList::Entry mClear = [this] { ClearValue(); };
  Registration<ThreadVariableList::Entry> mRegistration{&mClear};
};

}  // namespace Dideze
