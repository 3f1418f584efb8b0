#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/system/data/DataArray.h"

class BinStream;
class ObjectDir;
class ObjRef;

/// What SyncProperty is asked to do.
enum PropOp : int {
  kPropGet = 1,
  kPropSet = 2,
  kPropInsert = 4,
  kPropRemove = 8,
  kPropSize = 16,
  kPropHandle = 32,
};

/// The properties that scripts have set on an object and that its class does not know. They hide
/// the defaults of the object's type definition.
class TypeProps {
 public:
  /// Null when the key is not set. Valid until the next change.
  const DataNode* KeyValue(Symbol key) const;
  void SetKeyValue(Symbol key, DataNode value);
  void ClearKeyValue(Symbol key);
  void Clear() { mEntries.clear(); }
  /// Sets every key that `other` has.
  void Overlay(const TypeProps& other) {
    for (const auto& [key, value] : other.mEntries) SetKeyValue(key, value);
  }

  void Save(BinStream& out) const;
  void Load(BinStream& in);

 private:
  std::vector<std::pair<Symbol, DataNode>> mEntries;
};

/// Gives a class the name by which scripts, scene files and the configuration know it.
#define OBJ_CLASS_NAME(name)         \
  static Symbol StaticClassName() {  \
    static const Symbol kName(name); \
    return kName;                    \
  }                                  \
  Symbol ClassName() const override { return StaticClassName(); }

namespace Vtn {

/// The root of everything that has a name, answers script messages or loads from a scene file.
/// Inherit it virtually wherever a class may be mixed with another.
///
/// A directory deletes the objects that are still in it when it goes. An object may also be deleted
/// at any time by whoever made it: it leaves its directory and every reference to it is emptied.
/// Objects belong to the main thread.
class Object {
 public:
  enum CopyType : int {
    kCopyDeep = 0,
    kCopyShallow = 1,  ///< Shares what it can with the source, such as geometry.
    kCopyMerge = 2,    ///< Updates an object in place; each class says what it leaves alone.
  };
  using Factory = std::unique_ptr<Object> (*)();

  Object();
  Object(const Object&) = delete;
  Object& operator=(const Object&) = delete;
  virtual ~Object();

  // Creation by class name

  /// The last registration of a name wins, which is how a back end substitutes its subclass.
  static void RegisterFactory(Symbol className, Factory factory);
  template <class... Classes>
  static void Register() {
    (RegisterFactory(Classes::StaticClassName(), &Create<Classes>), ...);
  }
  static bool IsRegistered(Symbol className);
  /// Null for a class that is not registered.
  static std::unique_ptr<Object> NewObject(Symbol className);
  /// What is registered under T's class name, which must be there.
  template <class T>
  static std::unique_ptr<T> New() {
    return std::unique_ptr<T>(dynamic_cast<T*>(NewRequired(T::StaticClassName()).release()));
  }

  // Identity

  static Symbol StaticClassName();
  virtual Symbol ClassName() const { return StaticClassName(); }
  const String& Name() const { return mName; }
  ObjectDir* Dir() const { return mDir; }
  /// Enters the object in `dir` under `name`. An empty name or no directory takes it out.
  virtual void SetName(std::string_view name, ObjectDir* dir);
  /// Where this object's scripts look up names: its directory, or the main one.
  virtual ObjectDir* DataDir();
  /// The name and where it lives, for reports.
  virtual String FindPathName() const;
  /// Grows with each object made: the repeatable way to order objects that otherwise tie.
  uint64_t Serial() const { return mSerial; }
  const String& Note() const { return mNote; }

  // The script type: (name (property default) ... (handler ($argument ...) {command} ...) ...)

  /// Installs the definition at "objects" <class name> "types" <type> of the configuration. The
  /// empty symbol installs none.
  virtual void SetType(Symbol type);
  virtual void SetTypeDef(DataArray* def);
  DataArray* TypeDef() const { return mTypeDef; }
  Symbol Type() const;

  // Messages: (receiver name argument ...). See MessageTable.h.

  /// Gives the unhandled value when nothing takes the message, and with `warn` reports that.
  virtual DataNode Handle(DataArray* msg, bool warn);
  /// Runs only the script type's handler.
  DataNode HandleType(DataArray* msg);

  // Properties, by name or by a path such as (keys 2 frame). See PropertyTable.h.

  /// Applies `op` to the class's own property at the elements of `path` from `index` on. Returns
  /// whether the class has such a property.
  virtual bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// The class's property, else the one that a script has set, else the type's default.
  std::optional<DataNode> FindProperty(Symbol name) const;
  std::optional<DataNode> FindProperty(DataArray* path) const;
  /// A property that must be there: a missing one is reported and reads as 0.
  DataNode Property(Symbol name) const;
  DataNode Property(DataArray* path) const;
  void SetProperty(Symbol name, const DataNode& value);
  void SetProperty(DataArray* path, const DataNode& value);
  int PropertySize(DataArray* path) const;
  /// The path ends in the index of the element.
  void InsertProperty(DataArray* path, const DataNode& value);
  void RemoveProperty(DataArray* path);
  TypeProps& GetTypeProps() { return mTypeProps; }
  const TypeProps& GetTypeProps() const { return mTypeProps; }

  // Scene records

  virtual void Save(BinStream& out);
  virtual void Load(BinStream& in);
  /// The loader calls these two. A class that must wait for other files in between overrides both,
  /// and keeps its revision in a member meanwhile.
  virtual void PreLoad(BinStream& in) { Load(in); }
  virtual void PostLoad(BinStream&) {}
  virtual void Copy(const Object* from, CopyType type);

  // References. See ObjPtr.h.

  /// Called when the target of one of this object's ObjOwnerPtr is replaced, or deleted (`to` is
  /// null). A dying `from` is only an Object by now: compare it with ObjPtr::Is and leave it alone.
  virtual void Replace(Object* from, Object* to);
  /// The references to this object, oldest first, as they are now.
  std::vector<ObjRef*> Refs() const;
  /// Tells every holder of a reference to this object to refer to `to` instead.
  void ReplaceRefs(Object* to);
  /// What script values hold of this object.
  const DataObjectHandle* ScriptHandle();

 private:
  friend class ::ObjectDir;
  friend class ::ObjRef;

  template <class T>
  static std::unique_ptr<Object> Create() {
    return std::make_unique<T>();
  }
  static std::unique_ptr<Object> NewRequired(Symbol className);

  std::optional<DataNode> FindScriptProperty(Symbol name) const;
  /// Edits a copy of the script property's array that holds the last element of `path`.
  void EditScriptArray(DataArray* path, PropOp op, const DataNode& value);

  String mName;
  ObjectDir* mDir = nullptr;
  uint64_t mSerial = 0;
  DataArrayPtr mTypeDef;
  TypeProps mTypeProps;
  String mNote;
  ObjRef* mFirstRef = nullptr;
  ObjRef* mLastRef = nullptr;
  DataObjectHandle* mScriptHandle = nullptr;  ///< Made on first use; holds one count.
};

}  // namespace Vtn

/// The object's path for reports; empty for null.
String PathName(const Vtn::Object* object);
