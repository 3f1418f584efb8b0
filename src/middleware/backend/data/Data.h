#pragma once

#include "middleware/backend/data/AnyObjectHolder.h"

namespace Dideze {

/// A value whose kind is known only at run time. Owned by a DataHolder. A kind is declared so:
///
///     struct Score : DataKind<Score> {
///       static constexpr const char* kTypeName = "Score";
///       uint32_t points = 0;
///       static constexpr std::tuple kFields{&Score::points};
///     };
class Data {
 public:
  static constexpr const char* kTypeName = "Data";
  static constexpr std::tuple<> kFields{};

  virtual ~Data() = default;

  /// A copy, fields included.
  virtual std::unique_ptr<Data> Clone() const { return std::make_unique<Data>(); }
  virtual String GetDataType() const { return kTypeName; }
  virtual bool IsA(std::string_view type) const { return type == kTypeName; }
  virtual bool IsAKindOf(std::string_view type) const { return type == kTypeName; }
  /// Writes the fields into the message.
  virtual void StreamIn(Message& /*message*/) const {}
  virtual void StreamOut(Message& /*message*/) {}
};

template <class Kind, class Base = Data>
class DataKind : public ObjectKind<Kind, Base> {
 public:
  std::unique_ptr<Data> Clone() const override {
    return std::make_unique<Kind>(static_cast<const Kind&>(*this));
  }
  String GetDataType() const override { return Kind::kTypeName; }
};

/// Once registered as a prototype, stands in for every kind that has none.
struct DynamicData : DataKind<DynamicData> {
  static constexpr const char* kTypeName = "DynamicData";

  explicit DynamicData(String type = kTypeName) : typeName(std::move(type)) {}
  String GetDataType() const override { return typeName; }

  String typeName;
  BufferTail payload;
  static constexpr std::tuple kFields{&DynamicData::payload};
};

using DataHolder = AnyObjectHolder<Data>;

/// A holder that its user fills with one kind.
template <class Kind>
class CustomDataHolder : public DataHolder {
 public:
  CustomDataHolder() = default;
  template <std::derived_from<Kind> Derived>
  CustomDataHolder(std::unique_ptr<Derived> object) : DataHolder(std::move(object)) {}

  Kind* Get() const { return As<Kind>(); }
  Kind* operator->() const { return Get(); }
};

/// The process's registry of data kinds.
class AnyDataAdapter : public AnyObjectAdapter<Data> {
 public:
  static AnyDataAdapter& GetInstance();
  /// Lets data holders travel. Every service client that carries them calls this.
  static void Register() { DataHolder::s_pAnyAdapter = &GetInstance(); }

 private:
  AnyDataAdapter() : AnyObjectAdapter("Data") {}

  String GetTypeOf(const Data& data) const override { return data.GetDataType(); }
  std::unique_ptr<Data> CreateStandIn(const String& type) const override;
};

/// One page of a list of results.
struct ResultRange {
  uint32_t offset = 0;
  uint32_t size = 0;
  static constexpr std::tuple kFields{&ResultRange::offset, &ResultRange::size};
};

}  // namespace Dideze
