#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <vector>

#include "middleware/base/CriticalSection.h"

namespace Dideze {

template <class T>
using qList = std::list<T>;
template <class T>
using qVector = std::vector<T>;
template <class K, class V, class Less = std::less<K>>
using qMap = std::map<K, V, Less>;
template <class K, class V, class Less = std::less<K>>
using qMultiMap = std::multimap<K, V, Less>;
template <class T>
using Holder = std::unique_ptr<T>;
template <class T>
using AtomicValue = std::atomic<T>;

/// A list that threads share. Whoever touches it holds GetLock.
template <class T>
class qProtectedList : public qList<T> {
 public:
  const CriticalSection& GetLock() const { return mLock; }

  qList<T> Snapshot() const {
    ScopedCS lock(mLock);
    return *this;
  }

 private:
  CriticalSection mLock;
};

}  // namespace Dideze
