#pragma once

// Record layouts as the scene writer holds them. docs/data-formats.md describes how they are
// declared. Mistakes are script errors, so callers set a DataErrorTrap.

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "engine/system/data/DataArray.h"

namespace mkdisc {

/// The values that stand for one field, and where they were written.
struct Values {
  Values() = default;
  /// The elements of `array` from `first` on.
  Values(DataArray* array, int first) : source(array), nodes(array->Nodes(first)) {}

  /// Value `i` as the values of an element: the contents of an array, or else the value itself.
  Values Element(size_t i) const;

  DataArrayPtr source;
  std::span<const DataNode> nodes;
};

struct FieldType {
  enum Kind {
    kBool,
    kInteger,  ///< Of `count` bytes.
    kFloats,   ///< `count` of them.
    kQuat,
    kColor,
    kTransform,
    kText,  ///< Of at most `count` bytes.
    kPath,
    kData,
    kNode,
    kBytes,
    kEnum,
    kRecord,
    kList,
    kArray,  ///< Of `count` elements.
    kUncounted,
    kOptional,
    kComputed,
  };

  Kind kind = kBool;
  int count = 0;
  /// Of an enumeration or record.
  Symbol name;
  std::shared_ptr<const FieldType> element;
};

struct Field {
  /// "Record.field", or empty for a field without a name.
  Symbol key;
  FieldType type;
  Values fallback;
  /// The field whose value this one takes by default.
  std::shared_ptr<const Field> like;
};

struct Condition {
  enum Kind { kRoot, kClass, kField };

  Kind kind = kRoot;
  bool negated = false;
  /// The class, or the field's key.
  Symbol name;
  /// What the field may equal; with none, anything but zero or empty.
  std::vector<int> values;
};

/// A field, or a choice between two runs of members.
struct Member {
  std::shared_ptr<const Field> field;
  Condition condition;
  std::vector<Member> then;
  std::vector<Member> otherwise;
};

/// One record, with the members of its bases spliced in.
struct Layout {
  /// The field that a source calls `name`. Null, and an error at `where`, when there is not one.
  std::shared_ptr<const Field> FindField(Symbol name, const DataArray* where) const;

  Symbol name;
  std::vector<Member> members;
  /// How many of the members PreLoad reads, when PostLoad reads any.
  std::optional<size_t> split;
  bool isDirectory = false;
  /// By plain name and by key. A name that two bases share maps to null.
  std::map<Symbol, std::shared_ptr<const Field>> fields;
  /// The named fields in the order that values without names fill them.
  std::vector<std::shared_ptr<const Field>> order;
  /// Defaults that replace those of the bases, by key.
  std::map<Symbol, Values> defaults;
};

/// Every declared class, record and enumeration. A declaration may use one that is added later.
class LayoutSet {
 public:
  /// Adds the declarations that are the elements of `file`.
  void Add(DataArray* file);
  /// Checks every declaration.
  void Check();

  std::vector<Symbol> Classes() const;
  bool IsClass(Symbol name) const { return Declaration(name, "class"); }
  bool IsRecord(Symbol name) const { return IsClass(name) || Declaration(name, "record"); }
  bool IsEnum(Symbol name) const { return Declaration(name, "enum"); }

  /// A class or record. Empty, and an error at `where`, when there is none.
  const Layout& Find(Symbol name, const DataArray* where);
  /// A layout that is not part of the set.
  Layout Parse(Symbol name, const Values& members);
  /// A number stands for itself.
  int EnumValue(Symbol enumeration, const DataNode& value, const DataArray* where) const;

 private:
  DataArray* Declaration(Symbol name, Symbol keyword) const;

  std::map<Symbol, DataArrayPtr> mDeclarations;
  /// An entry is empty while its declaration is being parsed.
  std::map<Symbol, std::optional<Layout>> mLayouts;
};

/// The array that `node` is, if it opens with a symbol; else null.
DataArray* AsEntry(const DataNode& node);

}  // namespace mkdisc
