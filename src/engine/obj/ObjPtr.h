#pragma once

// References between objects. None owns its target, and none can dangle: an object knows who refers
// to it and tells them when it is replaced or deleted. A reference is held on behalf of an owner,
// in whose directory it finds its target by name when it is loaded:
//
//   ObjPtr<RndMat> mMat{this};
//
// The target's class needs to be complete only where a reference is assigned or loaded.

#include <iterator>
#include <list>
#include <vector>

#include "engine/obj/Object.h"

/// A link in an object's list of those who refer to it.
class ObjRef {
 public:
  ObjRef() = default;
  ObjRef(const ObjRef&) = delete;
  ObjRef& operator=(const ObjRef&) = delete;
  virtual ~ObjRef() { Link(nullptr); }

  /// The object that holds this reference, if one does.
  virtual Vtn::Object* RefOwner() const = 0;
  /// The target is being replaced, or deleted (`to` is null). A reference that still has a deleted
  /// target after this call is dropped.
  virtual void Replace(Vtn::Object* from, Vtn::Object* to) = 0;

  Vtn::Object* Target() const { return mTarget; }
  /// Safe on a dying object, which can no longer be cast.
  bool Is(const Vtn::Object* object) const { return mTarget == object; }

 protected:
  /// Leaves the list of the present target and joins that of `target`, which may be null.
  void Link(Vtn::Object* target);

 private:
  friend class Vtn::Object;

  Vtn::Object* mTarget = nullptr;
  ObjRef* mPrev = nullptr;
  ObjRef* mNext = nullptr;
};

/// Converts an object to a reference's class, or to null.
using ObjCast = void* (*)(Vtn::Object*);

template <class T>
void* CastObject(Vtn::Object* object) {
  return dynamic_cast<T*>(object);
}

/// All of ObjPtr that does not depend on the target's class.
class ObjPtrBase : public ObjRef {
 public:
  /// A copy is held for the same owner; assignment keeps the owner and takes only the target.
  ObjPtrBase(const ObjPtrBase& other);
  ObjPtrBase& operator=(const ObjPtrBase& other);

  Vtn::Object* RefOwner() const override { return mOwner; }
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  /// Writes the target's name.
  void Save(BinStream& out) const;

 protected:
  explicit ObjPtrBase(Vtn::Object* owner) : mOwner(owner) {}

  void* Typed() const { return Target() ? mTyped : nullptr; }
  void Bind(Vtn::Object* target, void* typed, ObjCast cast);
  void Bind(Vtn::Object* target, ObjCast cast) { Bind(target, cast(target), cast); }
  bool Load(BinStream& in, ObjCast cast, bool warn);

 private:
  Vtn::Object* mOwner = nullptr;
  void* mTyped = nullptr;  ///< The target as the reference's class; casting each time is slow.
  ObjCast mCast = nullptr;
};

/// A reference that follows a replacement of its target and becomes null when the target dies.
template <class T>
class ObjPtr : public ObjPtrBase {
 public:
  /// A reference outside any object has no owner, and cannot be loaded.
  explicit ObjPtr(Vtn::Object* owner = nullptr) : ObjPtrBase(owner) {}
  ObjPtr(Vtn::Object* owner, T* target) : ObjPtrBase(owner) { *this = target; }

  ObjPtr& operator=(T* target) {
    Bind(target, target, &CastObject<T>);
    return *this;
  }

  T* Get() const { return static_cast<T*>(Typed()); }
  T* operator->() const { return Get(); }
  operator T*() const { return Get(); }

  /// Reads a name and looks it up in the owner's directory. Returns false, and with `warn` reports
  /// it, when a name was given and no T has it.
  bool Load(BinStream& in, bool warn = true) { return ObjPtrBase::Load(in, &CastObject<T>, warn); }
};

/// A reference whose owner decides, in its Replace, what follows when the target is replaced or
/// dies.
template <class T>
class ObjOwnerPtr : public ObjPtr<T> {
 public:
  using ObjPtr<T>::ObjPtr;
  using ObjPtr<T>::operator=;

  void Replace(Vtn::Object* from, Vtn::Object* to) override { this->RefOwner()->Replace(from, to); }
};

/// What an ObjPtrList does with an entry whose target dies.
enum ObjListMode : int {
  kObjListNoNull,        ///< Removes it.
  kObjListAllowNull,     ///< Keeps it, empty.
  kObjListOwnerControl,  ///< Leaves this, and replacements, to the owner's Replace.
};

/// All of ObjPtrList that does not depend on the targets' class.
class ObjPtrListBase {
 public:
  ObjPtrListBase(const ObjPtrListBase& other);
  ObjPtrListBase& operator=(const ObjPtrListBase& other);

  int size() const { return static_cast<int>(mEntries.size()); }
  bool empty() const { return mEntries.empty(); }
  void clear() { mEntries.clear(); }
  void pop_front() { mEntries.pop_front(); }
  void pop_back() { mEntries.pop_back(); }
  // These three are safe on a dying object.
  bool contains(const Vtn::Object* object) const { return IndexOf(object) >= 0; }
  /// -1 when it is not there.
  int IndexOf(const Vtn::Object* object) const;
  /// Removes every entry of the object, and returns whether there was one.
  bool remove(const Vtn::Object* object);

  Vtn::Object* Owner() const { return mOwner; }
  /// Writes the count and the targets' names.
  void Save(BinStream& out) const;

 protected:
  class Entry final : public ObjPtrBase {
   public:
    explicit Entry(ObjPtrListBase& list) : ObjPtrBase(list.mOwner), mList(list) {}
    using ObjPtrBase::Bind;
    using ObjPtrBase::Load;
    using ObjPtrBase::Typed;
    void Replace(Vtn::Object* from, Vtn::Object* to) override;

   private:
    ObjPtrListBase& mList;
  };
  using Position = std::list<Entry>::const_iterator;

  ObjPtrListBase(Vtn::Object* owner, ObjListMode mode) : mOwner(owner), mMode(mode) {}

  Position Insert(Position before, Vtn::Object* target, ObjCast cast);
  void Load(BinStream& in, ObjCast cast, bool warn);
  bool Sync(DataNode& value, DataArray* path, int index, PropOp op, ObjCast cast);

  std::list<Entry> mEntries;

 private:
  Vtn::Object* mOwner = nullptr;
  ObjListMode mMode = kObjListNoNull;
};

/// An ordered list of references. It iterates as T*, and an entry may be null. As in std::list,
/// removing an entry invalidates only the iterators to it.
template <class T>
class ObjPtrList : public ObjPtrListBase {
 public:
  class iterator {
   public:
    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = T*;
    using reference = T*;
    using pointer = void;

    iterator() = default;
    T* operator*() const { return static_cast<T*>(mAt->Typed()); }
    iterator& operator++() { return *this = iterator(std::next(mAt)); }
    iterator& operator--() { return *this = iterator(std::prev(mAt)); }
    iterator operator++(int) { return iterator(mAt++); }
    iterator operator--(int) { return iterator(mAt--); }
    bool operator==(const iterator&) const = default;

   private:
    friend ObjPtrList;
    explicit iterator(Position at) : mAt(at) {}

    Position mAt;
  };

  explicit ObjPtrList(Vtn::Object* owner = nullptr, ObjListMode mode = kObjListNoNull)
      : ObjPtrListBase(owner, mode) {}

  iterator begin() const { return iterator(mEntries.begin()); }
  iterator end() const { return iterator(mEntries.end()); }
  T* front() const { return *begin(); }
  T* back() const { return *--end(); }
  /// Null for an index outside the list. Takes linear time.
  T* At(int index) const {
    return index >= 0 && index < size() ? *std::next(begin(), index) : nullptr;
  }
  /// An end iterator when the object is not there. Safe on a dying object.
  iterator find(const Vtn::Object* object) const {
    Position at = mEntries.begin();
    while (at != mEntries.end() && !at->Is(object)) ++at;
    return iterator(at);
  }

  iterator insert(iterator before, T* target) {
    return iterator(Insert(before.mAt, target, &CastObject<T>));
  }
  void push_back(T* target) { insert(end(), target); }
  void push_front(T* target) { insert(begin(), target); }
  iterator erase(iterator at) { return iterator(mEntries.erase(at.mAt)); }
  void Set(iterator at, T* target) { const_cast<Entry&>(*at.mAt).Bind(target, &CastObject<T>); }
  /// A stable sort by `less(T*, T*)`.
  template <class Less>
  void sort(Less less) {
    mEntries.sort([&](const Entry& a, const Entry& b) {
      return less(static_cast<T*>(a.Typed()), static_cast<T*>(b.Typed()));
    });
  }

  /// Reads a count and that many names. An empty name makes a null entry; one that no T has is
  /// skipped, and with `warn` reported.
  void Load(BinStream& in, bool warn = true) { ObjPtrListBase::Load(in, &CastObject<T>, warn); }
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
    return Sync(value, path, index, op, &CastObject<T>);
  }
};

/// A standard container of values that hold references: each element is constructed with the owner,
/// and stays with that owner whatever is assigned to it.
template <class Container>
class ObjContainer : public Container {
 public:
  using Element = typename Container::value_type;

  explicit ObjContainer(Vtn::Object* owner) : mOwner(owner) {}
  ObjContainer(const ObjContainer&) = default;
  ObjContainer& operator=(const ObjContainer& other) {
    resize(other.size());
    auto to = this->begin();
    for (const Element& element : other) *to++ = element;
    return *this;
  }

  void resize(size_t size) {
    while (this->size() > size) this->pop_back();
    while (this->size() < size) emplace_back();
  }
  Element& emplace_back() { return Container::emplace_back(mOwner); }
  auto emplace(typename Container::const_iterator before) {
    return Container::emplace(before, mOwner);
  }
  template <class Value>
  void push_back(Value value) {
    emplace_back() = value;
  }

  Vtn::Object* Owner() const { return mOwner; }

 private:
  Vtn::Object* mOwner = nullptr;
};

template <class T>
using ObjVector = ObjContainer<std::vector<T>>;
template <class T>
using ObjList = ObjContainer<std::list<T>>;

template <class T>
BinStream& operator>>(BinStream& in, ObjPtr<T>& reference) {
  reference.Load(in);
  return in;
}

template <class T>
BinStream& operator>>(BinStream& in, ObjPtrList<T>& list) {
  list.Load(in);
  return in;
}

inline BinStream& operator<<(BinStream& out, const ObjPtrBase& reference) {
  reference.Save(out);
  return out;
}

inline BinStream& operator<<(BinStream& out, const ObjPtrListBase& list) {
  list.Save(out);
  return out;
}

template <class T>
struct DataConvert<ObjPtr<T>> : DataConvert<T*> {
  static DataNode To(const ObjPtr<T>& reference) { return reference.Target(); }
};

template <class T>
struct DataConvert<ObjOwnerPtr<T>> : DataConvert<ObjPtr<T>> {};
