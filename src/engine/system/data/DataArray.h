#pragma once

#include <initializer_list>
#include <vector>

#include "engine/system/MakeString.h"
#include "engine/system/data/DataNode.h"

class BinStream;

/// A counted reference to a DataArray. Whatever keeps an array holds one of these; functions that
/// only use an array take the plain pointer.
class DataArrayPtr {
 public:
  constexpr DataArrayPtr() = default;
  DataArrayPtr(DataArray* array);
  DataArrayPtr(const DataArrayPtr& other) : DataArrayPtr(other.mArray) {}
  DataArrayPtr(DataArrayPtr&& other) noexcept : mArray(std::exchange(other.mArray, nullptr)) {}
  DataArrayPtr& operator=(DataArrayPtr other) noexcept {
    std::swap(mArray, other.mArray);
    return *this;
  }
  ~DataArrayPtr();

  DataArray* Get() const { return mArray; }
  DataArray* operator->() const { return mArray; }
  operator DataArray*() const { return mArray; }

 private:
  DataArray* mArray = nullptr;
};

/// How a C++ type is read from script data; see DataConvert.h.
template <class T>
struct DataConvert;

/// A vector of script values that knows where it was written: the form of every command, message,
/// configuration tree and type definition. Shared through DataArrayPtr and DataNode.
class DataArray final : public DataShared {
 public:
  /// An array of `size` zeros.
  static DataArrayPtr New(int size = 0);
  /// An empty array with the file and line of `where`, which may be null.
  static DataArrayPtr NewAt(const DataArray* where);
  static DataArrayPtr Of(std::initializer_list<DataNode> nodes);
  /// `deep` copies nested arrays too; `evaluate` stores each element's value in its place.
  DataArrayPtr Clone(bool deep = true, bool evaluate = false) const;

  Symbol File() const { return mFile; }
  int Line() const { return mLine; }
  void SetFileLine(Symbol file, int line) {
    mFile = file;
    mLine = line;
  }

  int Size() const { return static_cast<int>(mNodes.size()); }
  /// An index outside the array is a script error.
  DataNode& Node(int i) { return static_cast<size_t>(i) < mNodes.size() ? mNodes[i] : Missing(i); }
  const DataNode& Node(int i) const { return const_cast<DataArray*>(this)->Node(i); }
  /// The elements from `first` on; none when the array is shorter.
  std::span<const DataNode> Nodes(int first = 0) const {
    return std::span(mNodes).subspan(first < Size() ? first : Size());
  }

  // Element `i`, read as the DataNode function of the same name reads it.
  DataType Type(int i) const { return Node(i).Type(); }
  DataNode Evaluate(int i) const { return Node(i).Evaluate(); }
  int Int(int i) const { return Node(i).Int(this); }
  float Float(int i) const { return Node(i).Float(this); }
  bool Bool(int i) const { return Node(i).Bool(this); }
  Symbol Sym(int i) const { return Node(i).Sym(this); }
  Symbol ForceSym(int i) const { return Node(i).ForceSym(this); }
  String Str(int i) const { return Node(i).Str(this); }
  DataArrayPtr Array(int i) const { return Node(i).Array(this); }
  DataArray* Command(int i) const { return Node(i).Command(this); }
  DataNode& Var(int i) const { return Node(i).Var(this); }
  Vtn::Object* GetObj(int i) const { return Node(i).GetObj(this); }
  template <class T>
  T* Obj(int i) const {
    return dynamic_cast<T*>(GetObj(i));
  }

  void Resize(int size);
  void Append(DataNode node);
  void Insert(int index, DataNode node);
  void Remove(int index);
  bool Contains(const DataNode& node) const;

  /// The first element that is an array beginning with `key`. A missing entry is a script error if
  /// it is `required`, and otherwise gives null.
  DataArray* FindArray(Symbol key, bool required = true) const;
  DataArray* FindArray(int key, bool required = true) const;
  /// Nested entries, each required.
  DataArray* FindArray(Symbol key, Symbol inner) const { return FindArray(key)->FindArray(inner); }
  DataArray* FindArray(Symbol key, const char* inner) const {
    return FindArray(key, Symbol(inner));
  }
  DataArray* FindArray(Symbol key, Symbol inner, Symbol innermost) const {
    return FindArray(key, inner)->FindArray(innermost);
  }

  /// Reads the entry (key value) into `value`, which stays as it is when there is no such entry.
  /// A type of several components, such as a colour, takes them from (key r g b a).
  template <class T>
  bool FindData(Symbol key, T& value, bool required = true) const {
    const DataArray* entry = FindArray(key, required);
    if (!entry) return false;
    if constexpr (requires { DataConvert<T>::FromElements(entry, 1); }) {
      value = DataConvert<T>::FromElements(entry, 1);
    } else {
      value = DataConvert<T>::From(entry->Node(1), entry);
    }
    return true;
  }
  /// The value of the required entry (key value).
  template <class T>
  T Find(Symbol key) const {
    T value{};
    FindData(key, value);
    return value;
  }
  /// The value of the entry (key value), or `fallback` when there is none.
  template <class T>
  T FindOr(Symbol key, T fallback) const {
    FindData(key, fallback, false);
    return fallback;
  }

  /// Runs the array as a command: a call of a function, or a message to an object.
  DataNode Execute();
  /// Runs the elements from `first` on with `self` as $this, and returns the last result. If they
  /// open with a list of variables, those take the elements of `args` from `firstArg` on.
  DataNode ExecuteScript(int first, Vtn::Object* self, const DataArray* args = nullptr,
                         int firstArg = 0);

  /// Prints as script text, in the brackets of `type`; `compact` keeps it on one line.
  void Print(TextStream& out, DataType type = kDataArray, bool compact = true) const;

 private:
  DataArray() = default;
  ~DataArray() override = default;

  DataNode& Missing(int index);

  int mLine = 0;
  Symbol mFile;
  std::vector<DataNode> mNodes;
};

inline DataArrayPtr::DataArrayPtr(DataArray* array) : mArray(array) {
  if (mArray) mArray->AddRef();
}

inline DataArrayPtr::~DataArrayPtr() {
  if (mArray) mArray->Release();
}

[[gnu::cold]] void ScriptErrorText(const DataArray* source, std::string_view format,
                                   std::initializer_list<FormatArg> args);

/// Reports a mistake in script data at the file and line of `source`, which may be null. This is
/// fatal, unless a DataErrorTrap is catching: then it returns, and the caller carries on with a
/// harmless value (zero, an empty array).
template <class... Args>
void ScriptError(const DataArray* source, std::string_view format, const Args&... args) {
  ScriptErrorText(source, format, {FormatArg(args)...});
}

/// While one lives, this thread's script errors are recorded instead of ending the program, and
/// commands stop running after the first. Put one around whatever reads data from outside.
class DataErrorTrap {
 public:
  DataErrorTrap();
  DataErrorTrap(const DataErrorTrap&) = delete;
  ~DataErrorTrap();

  bool Failed() const { return !mError.empty(); }
  /// The first error, with its file and line.
  const String& Error() const { return mError; }

 private:
  friend void ScriptErrorText(const DataArray*, std::string_view, std::initializer_list<FormatArg>);

  DataErrorTrap* mOuter = nullptr;
  String mError;
};

// The binary form. An array opens with a byte that says whether there is one at all.
BinStream& operator<<(BinStream& out, const DataNode& node);
BinStream& operator>>(BinStream& in, DataNode& node);
BinStream& operator<<(BinStream& out, const DataArray* array);
inline BinStream& operator<<(BinStream& out, const DataArrayPtr& array) {
  return out << array.Get();
}
BinStream& operator>>(BinStream& in, DataArrayPtr& array);

#include "engine/system/data/DataConvert.h"
