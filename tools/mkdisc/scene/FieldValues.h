#pragma once

#include <functional>
#include <map>
#include <span>
#include <vector>

#include "mkdisc/scene/Layout.h"

namespace mkdisc {

/// What a source gives for the fields of one record, over the layout's defaults.
class FieldValues {
 public:
  struct Given {
    std::shared_ptr<const Field> field;
    Values values;
  };

  explicit FieldValues(const Layout& layout) : mLayout(layout) {}

  /// Takes values in the order of the fields, then entries (field value ...). The last one wins.
  void Assign(const Values& values);
  void Assign(Symbol name, const Values& values);

  const Layout& GetLayout() const { return mLayout; }
  /// Null when the source leaves the field alone.
  const Values* Find(const Field& field) const;
  const Values& Default(const Field& field) const;
  const Values& Get(const Field& field) const;
  const std::map<Symbol, Given>& All() const { return mGiven; }
  /// The entries of computed fields, in the order given.
  const std::vector<Given>& Computed() const { return mComputed; }

 private:
  void Assign(const std::shared_ptr<const Field>& field, const Values& values);

  const Layout& mLayout;
  std::map<Symbol, Given> mGiven;
  std::vector<Given> mComputed;
};

/// One use of a computed field, such as (shape box 4 2 1), as its hook sees it. Hooks run in the
/// order of their entries, after every plain field has its value, and report mistakes with
/// ScriptError(field.Args(), ...).
class ComputedField {
 public:
  ComputedField(FieldValues& record, const Values& args, std::vector<String>& inputs);

  /// The values after the field's name, with the entry's file and line.
  DataArray* Args() const { return mArgs; }
  /// Whether the source, or an earlier hook, has set another field of the record.
  bool IsSet(Symbol field) const;
  /// A new array of another field's values, or of its default.
  DataArrayPtr Get(Symbol field) const;
  /// Sets a field as the entry (field values...) would.
  void Set(Symbol field, DataArray* values);
  /// Gives the field's very bytes, a list's count included.
  void SetBytes(Symbol field, std::span<const uint8_t> bytes);
  /// The full path of a file named relative to the entry's source. The scene is built again when
  /// that file changes.
  String Input(std::string_view path);

 private:
  FieldValues& mRecord;
  DataArrayPtr mArgs;
  std::vector<String>& mInputs;
};

using FieldHook = std::function<void(ComputedField&)>;

/// A new array of the values, with their file and line.
DataArrayPtr ToArray(const Values& values);

}  // namespace mkdisc
