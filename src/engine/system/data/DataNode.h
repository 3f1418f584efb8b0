#pragma once

#include <concepts>
#include <cstdint>
#include <span>
#include <string_view>
#include <utility>

#include "engine/system/String.h"
#include "engine/system/Symbol.h"

class DataArray;
class DataArrayPtr;
class DataNode;
class TextStream;
namespace Vtn {
class Object;
}

/// The kinds of script value. The numbers are those of the binary form.
enum DataType : int32_t {
  kDataInt = 0,
  kDataFloat = 1,
  kDataVar = 2,  ///< $name
  kDataFunc = 3,
  kDataObject = 4,
  kDataSymbol = 5,
  kDataUnhandled = 6,  ///< The answer to a message that nobody took.
  kDataArray = 16,     ///< (a b c)
  kDataCommand = 17,   ///< {a b c}
  kDataString = 18,
  kDataProperty = 19,  ///< [a b c]
  kDataGlob = 20,      ///< Raw bytes.
};

/// A native script function. Element 0 of the call is its name and the arguments follow.
using DataFunc = DataNode (*)(DataArray* call);

/// The base of what script values share by counted reference. The count is not atomic: a piece of
/// script data belongs to one thread at a time.
class DataShared {
 public:
  DataShared() = default;
  DataShared(const DataShared&) = delete;
  DataShared& operator=(const DataShared&) = delete;

  void AddRef() const { ++mRefs; }
  void Release() const {
    if (--mRefs == 0) Destroy();
  }
  int RefCount() const { return mRefs; }

 protected:
  virtual ~DataShared() = default;

 private:
  void Destroy() const;

  mutable int mRefs = 0;
};

/// What an object value holds in place of its object. The object empties it as it dies, so a script
/// that kept the value reads null and never a dangling pointer.
struct DataObjectHandle final : DataShared {
  Vtn::Object* object = nullptr;
};

/// One script value. Copies share the array or text that it holds.
class DataNode {
 public:
  constexpr DataNode() = default;
  template <class T>
    requires std::integral<T> || std::is_enum_v<T>
  DataNode(T value) : mValue{.integer = static_cast<int32_t>(value)} {}
  template <std::floating_point T>
  DataNode(T value) : mValue{.real = static_cast<float>(value)}, mType(kDataFloat) {}
  DataNode(Symbol value) : mValue{.symbol = value}, mType(kDataSymbol) {}
  /// Text makes a string value; write Symbol("name") for a symbol.
  DataNode(const char* text) : DataNode(std::string_view(text ? text : "")) {}
  DataNode(const String& text) : DataNode(std::string_view(text)) {}
  DataNode(std::string_view text);
  DataNode(Vtn::Object* object);
  DataNode(std::nullptr_t) : mValue{.shared = nullptr}, mType(kDataObject) {}
  DataNode(DataFunc func) : mValue{.func = func}, mType(kDataFunc) {}
  /// `type` is kDataArray, kDataCommand or kDataProperty. A null array gives the integer 0.
  DataNode(DataArray* array, DataType type = kDataArray);
  DataNode(const DataArrayPtr& array, DataType type = kDataArray);

  static DataNode Unhandled() {
    DataNode node;
    node.mType = kDataUnhandled;
    return node;
  }
  /// A node that stands for the global script variable `name`.
  static DataNode Variable(Symbol name);
  static DataNode Glob(std::span<const uint8_t> bytes);

  DataNode(const DataNode& other) : mValue(other.mValue), mType(other.mType) {
    if (IsShared()) mValue.shared->AddRef();
  }
  DataNode(DataNode&& other) noexcept
      : mValue(other.mValue), mType(std::exchange(other.mType, kDataInt)) {}
  DataNode& operator=(DataNode other) noexcept {
    std::swap(mValue, other.mValue);
    std::swap(mType, other.mType);
    return *this;
  }
  ~DataNode() {
    if (IsShared()) mValue.shared->Release();
  }

  DataType Type() const { return mType; }
  bool IsUnhandled() const { return mType == kDataUnhandled; }
  bool IsText() const { return mType == kDataSymbol || mType == kDataString; }

  /// Runs a command, or reads a variable or a property. Any other value is its own result.
  DataNode Evaluate() const;

  // Each of these evaluates the node first. A value of the wrong type is a script error (see
  // ScriptError), reported at the file and line of `source`.

  /// The unhandled value reads as 0, and a float is truncated.
  int Int(const DataArray* source = nullptr) const;
  /// Also takes an integer.
  float Float(const DataArray* source = nullptr) const;
  /// Takes any value: zero, empty text, a null object and the unhandled value are false.
  bool Bool(const DataArray* source = nullptr) const;
  Symbol Sym(const DataArray* source = nullptr) const;
  /// Also takes a string.
  Symbol ForceSym(const DataArray* source = nullptr) const;
  /// Also takes a symbol.
  String Str(const DataArray* source = nullptr) const;
  /// Never null. The result of a command may have no other holder, hence the counted reference.
  DataArrayPtr Array(const DataArray* source = nullptr) const;
  /// Text is looked up as a name in the script's directory. Null when the value names no object.
  Vtn::Object* GetObj(const DataArray* source = nullptr) const;
  /// Null too when the object is not a T.
  template <class T>
  T* Obj(const DataArray* source = nullptr) const {
    return dynamic_cast<T*>(GetObj(source));
  }

  // These take the node as it stands, unevaluated.

  /// The variable that the node names; assigning to it sets the variable.
  DataNode& Var(const DataArray* source = nullptr) const;
  DataArray* Command(const DataArray* source = nullptr) const;
  /// The elements of an array, a command or a property path; null for any other value.
  DataArray* LiteralArray() const;
  /// The text of a string or symbol, or the bytes of a glob; empty for any other value.
  std::string_view LiteralText() const;
  /// Null for any value but a function.
  DataFunc LiteralFunc() const { return mType == kDataFunc ? mValue.func : nullptr; }

  /// Numbers compare by value, symbols and strings by text, an object with its name, and arrays by
  /// identity.
  bool operator==(const DataNode& other) const;

  /// Prints as script text; `compact` keeps it on one line.
  void Print(TextStream& out, bool compact = true) const;

 private:
  union Value {
    int32_t integer;
    float real;
    Symbol symbol;
    DataFunc func;
    DataNode* variable;
    const DataShared* shared;  ///< Null only in a null object.
  };

  bool IsShared() const { return (mType >= kDataArray || mType == kDataObject) && mValue.shared; }

  Value mValue{.integer = 0};
  DataType mType = kDataInt;
};
