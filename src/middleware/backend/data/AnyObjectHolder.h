#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <vector>

#include "middleware/base/threads/CriticalSection.h"
#include "middleware/rmc/Codec.h"

namespace Dideze {

/// The part of a holder's wire form that follows the type name: a length, a word that is always 0,
/// and the object's fields. A failure inside the body fails the message around it.
namespace HolderBody {
/// How many bodies may lie within one another in a received message.
inline constexpr int kMaxDepth = 8;

void Add(Message& message, const std::function<void(Message&)>& addFields);
/// Skips what `extractFields` leaves unread.
void Extract(Message& message, const std::function<void(Message&)>& extractFields);
}  // namespace HolderBody

/// What the adapters of all families share.
class AnyObjectAdapterBase {
 protected:
  /// `family` names the objects in the log.
  explicit AnyObjectAdapterBase(const char* family) : mFamily(family) {}

  void LogInvalidClone(const String& type) const;
  void LogMissingPrototype(const String& type) const;

  CriticalSection mListLock;

 private:
  const char* mFamily;
};

/// Sends objects of one family under their type names, and builds received ones from the prototypes
/// that it owns. There is one for each family; safe on any thread.
template <class Root>
class AnyObjectAdapter : public AnyObjectAdapterBase {
 public:
  virtual ~AnyObjectAdapter() = default;

  /// Refuses a second prototype of a name, and one whose clones are of another kind.
  bool RegisterPrototype(std::unique_ptr<Root> prototype) {
    ScopedCS lock(mListLock);
    const String type = GetTypeOf(*prototype);
    if (FindPrototype(type)) return false;
    if (GetTypeOf(*prototype->Clone()) != type) {
      LogInvalidClone(type);
      return false;
    }
    mPrototypes.push_back(std::move(prototype));
    return true;
  }

  bool UnregisterPrototype(const String& type) {
    ScopedCS lock(mListLock);
    return std::erase_if(mPrototypes, [&](const auto& p) { return GetTypeOf(*p) == type; }) > 0;
  }

  void UnregisterAllPrototypes() {
    ScopedCS lock(mListLock);
    mPrototypes.clear();
  }

  const Root* FindPrototype(const String& type) const {
    ScopedCS lock(mListLock);
    for (const auto& prototype : mPrototypes) {
      if (GetTypeOf(*prototype) == type) return prototype.get();
    }
    return nullptr;
  }

  /// Null, and logged, for a type that has neither a prototype nor a stand-in.
  std::unique_ptr<Root> CreateObject(const String& type) const {
    ScopedCS lock(mListLock);
    const Root* prototype = FindPrototype(type);
    std::unique_ptr<Root> object = prototype ? prototype->Clone() : CreateStandIn(type);
    if (!object) LogMissingPrototype(type);
    return object;
  }

  void StreamIn(Message& message, const Root& object) const {
    AddValues(message, GetTypeOf(object));
    HolderBody::Add(message, [&](Message& body) { object.StreamIn(body); });
  }

  /// Null when the message has failed, or when the object's kind is unknown and was skipped.
  std::unique_ptr<Root> StreamOut(Message& message) const {
    String type;
    if (!ExtractValues(message, type)) return nullptr;
    std::unique_ptr<Root> object;
    HolderBody::Extract(message, [&](Message& body) {
      object = CreateObject(type);
      if (object) object->StreamOut(body);
    });
    return message.HasError() ? nullptr : std::move(object);
  }

 protected:
  using AnyObjectAdapterBase::AnyObjectAdapterBase;

  /// An empty `Dynamic` that answers to `type`, provided that its prototype is registered.
  template <class Dynamic>
  std::unique_ptr<Root> CreateDynamic(const String& type) const {
    return FindPrototype(Dynamic::kTypeName) ? std::make_unique<Dynamic>(type) : nullptr;
  }

 private:
  virtual String GetTypeOf(const Root& object) const = 0;
  virtual std::unique_ptr<Root> CreateStandIn(const String& type) const = 0;

  std::vector<std::unique_ptr<Root>> mPrototypes;
};

/// Owns at most one object of a family, and is the form in which remote calls carry it. Writing an
/// empty holder fails the message, as does any use of the wire while the family has no adapter.
template <class Root>
class AnyObjectHolder {
 public:
  static inline std::atomic<const AnyObjectAdapter<Root>*> s_pAnyAdapter = nullptr;

  AnyObjectHolder() = default;
  template <std::derived_from<Root> Kind>
  AnyObjectHolder(std::unique_ptr<Kind> object) : mObject(std::move(object)) {}
  AnyObjectHolder(AnyObjectHolder&&) = default;
  AnyObjectHolder& operator=(AnyObjectHolder&&) = default;

  Root* Get() const { return mObject.get(); }
  Root* operator->() const { return Get(); }
  explicit operator bool() const { return mObject != nullptr; }
  /// Null unless the object is of that kind.
  template <class Kind>
  Kind* As() const {
    return dynamic_cast<Kind*>(Get());
  }
  /// For an answer that may arrive after the object is gone.
  std::weak_ptr<Root> Watch() const { return mObject; }
  /// Holds the object's Clone.
  AnyObjectHolder Clone() const { return mObject ? mObject->Clone() : AnyObjectHolder(); }

  void Add(Message& message) const {
    const AnyObjectAdapter<Root>* adapter = s_pAnyAdapter;
    if (!adapter || !mObject) return message.SetError();
    adapter->StreamIn(message, *mObject);
  }

  void Extract(Message& message) {
    const AnyObjectAdapter<Root>* adapter = s_pAnyAdapter;
    if (!adapter) return message.SetError();
    mObject = adapter->StreamOut(message);
  }

 private:
  std::shared_ptr<Root> mObject;
};

/// Gives `Kind` its place in a family, from its `kTypeName` and, if it adds any, its `kFields`. On
/// the wire these follow the fields of `Base`.
template <class Kind, class Base>
class ObjectKind : public Base {
 public:
  bool IsA(std::string_view type) const override { return type == Kind::kTypeName; }
  bool IsAKindOf(std::string_view type) const override {
    return type == Kind::kTypeName || Base::IsAKindOf(type);
  }

  void StreamIn(Message& message) const override {
    Base::StreamIn(message);
    if constexpr (AddsFields()) AddValues(message, static_cast<const Kind&>(*this));
  }

  void StreamOut(Message& message) override {
    Base::StreamOut(message);
    if constexpr (AddsFields()) ExtractValues(message, static_cast<Kind&>(*this));
  }

 private:
  static constexpr bool AddsFields() {
    return !std::is_same_v<decltype(Kind::kFields), decltype(Base::kFields)>;
  }
};

}  // namespace Dideze
