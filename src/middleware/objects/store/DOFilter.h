#pragma once

#include "middleware/base/RefCountedObject.h"
#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

class DuplicatedObject;

/// A predicate on objects, which may also narrow the handles that are worth a look. Shared by the
/// iterators and filters that use it.
class DOFilter : public RefCountedObject {
 public:
  virtual bool Filter(const DuplicatedObject* object) const = 0;
  /// By default, the verdict on the stored object; false when there is none.
  virtual bool Filter(DOHandle handle) const;
  virtual DOHandle GetMinimumValidHandle() const { return {}; }
  virtual DOHandle GetMaximumValidHandle() const { return DOHandle(UINT32_MAX); }
};

class CoreDOFilter : public DOFilter {
 public:
  bool Filter(const DuplicatedObject* object) const override;
  bool Filter(DOHandle handle) const override { return handle.IsACoreDO(); }
};

class UserDOFilter : public DOFilter {
 public:
  bool Filter(const DuplicatedObject* object) const override;
  bool Filter(DOHandle handle) const override { return handle.IsAUserDO(); }
};

/// Passes the objects of exactly one class.
class IsADOFilter : public DOFilter {
 public:
  explicit IsADOFilter(uint32_t classID) : mClassID(classID) {}

  bool Filter(const DuplicatedObject* object) const override;
  bool Filter(DOHandle handle) const override { return handle.IsA(mClassID); }
  DOHandle GetMinimumValidHandle() const override;
  DOHandle GetMaximumValidHandle() const override;

 private:
  uint32_t mClassID;
};

/// Passes the objects of a class and of those derived from it.
class IsAKindOfDOFilter : public DOFilter {
 public:
  explicit IsAKindOfDOFilter(uint32_t classID) : mClassID(classID) {}

  bool Filter(const DuplicatedObject* object) const override;
  bool Filter(DOHandle handle) const override { return handle.IsAKindOf(mClassID); }
  DOHandle GetMinimumValidHandle() const override;
  DOHandle GetMaximumValidHandle() const override;

 private:
  uint32_t mClassID;
};

class IsADuplicationMasterDOFilter : public DOFilter {
 public:
  using DOFilter::Filter;
  bool Filter(const DuplicatedObject* object) const override;
};

class IsAWellKnownDOFilter : public DOFilter {
 public:
  explicit IsAWellKnownDOFilter(bool wellKnown) : mWellKnown(wellKnown) {}

  using DOFilter::Filter;
  bool Filter(const DuplicatedObject* object) const override;

 private:
  bool mWellKnown;
};

class OrDOFilter : public DOFilter {
 public:
  OrDOFilter(Ref<DOFilter> a, Ref<DOFilter> b) : mA(std::move(a)), mB(std::move(b)) {}

  bool Filter(const DuplicatedObject* object) const override {
    return mA->Filter(object) || mB->Filter(object);
  }
  bool Filter(DOHandle handle) const override { return mA->Filter(handle) || mB->Filter(handle); }
  DOHandle GetMinimumValidHandle() const override;
  DOHandle GetMaximumValidHandle() const override;

 private:
  Ref<DOFilter> mA;
  Ref<DOFilter> mB;
};

class AndDOFilter : public DOFilter {
 public:
  AndDOFilter(Ref<DOFilter> a, Ref<DOFilter> b) : mA(std::move(a)), mB(std::move(b)) {}

  bool Filter(const DuplicatedObject* object) const override {
    return mA->Filter(object) && mB->Filter(object);
  }
  bool Filter(DOHandle handle) const override { return mA->Filter(handle) && mB->Filter(handle); }
  DOHandle GetMinimumValidHandle() const override;
  DOHandle GetMaximumValidHandle() const override;

 private:
  Ref<DOFilter> mA;
  Ref<DOFilter> mB;
};

class NotDOFilter : public DOFilter {
 public:
  explicit NotDOFilter(Ref<DOFilter> filter) : mFilter(std::move(filter)) {}

  bool Filter(const DuplicatedObject* object) const override { return !mFilter->Filter(object); }
  bool Filter(DOHandle handle) const override { return !mFilter->Filter(handle); }

 private:
  Ref<DOFilter> mFilter;
};

}  // namespace Dideze
