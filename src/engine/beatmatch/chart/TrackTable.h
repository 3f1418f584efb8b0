#pragma once

#include <memory>
#include <vector>

/// One T for each chart track. A track that is duplicated for another player shares its source's.
template <class T>
class TrackTable {
 public:
  template <class... Args>
  void Add(const Args&... args) {
    mEntries.push_back(std::make_shared<T>(args...));
  }
  void Share(int source) { mEntries.push_back(mEntries[source]); }

  int Size() const { return static_cast<int>(mEntries.size()); }
  T& operator[](int track) const { return *mEntries[track]; }

 private:
  std::vector<std::shared_ptr<T>> mEntries;
};
