#pragma once

#include <vector>

#include "middleware/base/threads/CriticalSection.h"

namespace Dideze {

/// Keeps its owner in the process-wide list of all objects of type T. It is declared as the owner's
/// last member, so that only whole objects are listed.
template <class T>
class Registration {
 public:
  explicit Registration(T* owner) : mOwner(owner) {
    ScopedCS lock(GetList().lock);
    GetList().owners.push_back(owner);
  }
  Registration(const Registration&) = delete;
  Registration& operator=(const Registration&) = delete;
  ~Registration() {
    ScopedCS lock(GetList().lock);
    std::erase(GetList().owners, mOwner);
  }

  /// Visits the living objects, oldest first. The visitor must not create or destroy any.
  template <class Visitor>
  static void ForEach(Visitor visit) {
    ScopedCS lock(GetList().lock);
    for (T* owner : GetList().owners) visit(*owner);
  }

 private:
  struct List {
    CriticalSection lock;
    std::vector<T*> owners;
  };

  /// Never destroyed, since owners may be statics themselves.
  static List& GetList() {
    static List* const sList = new List;
    return *sList;
  }

  T* mOwner;
};

}  // namespace Dideze
