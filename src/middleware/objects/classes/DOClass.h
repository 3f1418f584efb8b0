#pragma once

#include <deque>
#include <map>

#include "middleware/objects/classes/UpdatePolicy.h"
#include "middleware/objects/operations/CallMethodOperation.h"
#include "middleware/rmc/Signature.h"

namespace Dideze {

/// The name under which a member function was declared as a remote method or an action.
template <auto kMethod>
inline const char* sRemoteName = "";

/// An action's parameters. It has no results, so its return value is dropped.
template <class Method>
struct RemoteAction;
template <class T, class R, class... Params>
struct RemoteAction<R (T::*)(Params...)> {
  using Class = T;
  using Parameters = Signature<Params...>;
};

/// Describes a replicated class to the object layer: it makes the objects, numbers them, and knows
/// their datasets, remote methods and actions. Owned by the class table. ReplicatedClass shows how
/// a class fills it in.
class DOClass {
 public:
  enum Property : uint32_t {
    kCore = 1,       ///< belongs to the middleware
    kGlobal = 2,     ///< duplicated on every station
    kBootstrap = 4,  ///< duplicated on stations that are still joining
  };
  enum SpaceRole : uint32_t { kPublisher = 1, kSubscriber = 2, kCell = 4 };
  using Factory = DuplicatedObject* (*)();

  DOClass(uint32_t id, Factory factory) : mID(id), mFactory(factory) {}

  /// Null when no class has that id.
  static DOClass* FindDOClass(uint32_t id);

  // Declaration.

  void Describe(const char* name, uint32_t properties);
  /// Datasets are numbered from 1 in the order of these calls.
  template <auto kMember>
  UpdatePolicy& DeclareDataSet(const char* name) {
    return DeclareDataSetOf<kMember>(name, kMember);
  }
  /// Pointer parameters and the return value are the results.
  template <auto kMethod>
  void DeclareMethod(const char* name) {
    sRemoteName<kMethod> = name;
    mUnnumbered[name].method = [](DuplicatedObject& object, CallMethodOperation& call) {
      using Remote = RemoteMethod<decltype(kMethod)>;
      auto& self = static_cast<typename Remote::Class&>(object);
      return Remote::Parameters::Serve(call.GetCallMessage(), Remote::Bind(self, kMethod),
                                       [&] { return call.PrepareSuccessMessage(); });
    };
  }
  /// An action is sent between a master and its duplicas, and is never answered.
  template <auto kMethod>
  void DeclareAction(const char* name) {
    sRemoteName<kMethod> = name;
    mUnnumbered[name].action = [](DuplicatedObject& object, Message& message) {
      using Remote = RemoteAction<decltype(kMethod)>;
      auto& self = static_cast<typename Remote::Class&>(object);
      return Remote::Parameters::Serve(
          message, [&](auto&... arguments) { (self.*kMethod)(arguments...); },
          []() -> Message* { return nullptr; });
    };
  }
  /// What the objects are in a duplication space.
  void DeclareRoles(uint32_t spaceID, uint32_t roles) { mSpaceRoles[spaceID] |= roles; }
  /// Numbers the methods and actions declared since the last call, in alphabetical order.
  void AssignMethodIDs();

  // Identity.

  uint32_t GetID() const { return mID; }
  const char* GetClassNameString() const { return mName; }
  bool HasProperty(Property property) const { return mProperties & property; }
  bool IsAKindOf(uint32_t classID) const;
  bool PlaysRole(uint32_t spaceID, SpaceRole role) const {
    return mSpaceRoles.contains(spaceID) && mSpaceRoles.at(spaceID) & role;
  }
  DuplicatedObject* Create() const { return mFactory(); }

  // Datasets. A null dataset stands for all of them; false means that the object has no such one.

  const char* GetDatasetNameString(uint8_t index) const;
  /// Null for an unknown index.
  UpdatePolicy* GetUpdatePolicy(uint8_t index);
  bool SpecificUpdate(DuplicatedObject& object, DataSet* dataset, Time time);
  bool SpecificRefresh(DuplicatedObject& object, DataSet* dataset, Time time);
  bool SpecificExtractADataset(DuplicatedObject& object, Message& message, uint8_t index);
  void SpecificAddDSToDiscoveryMessage(DuplicatedObject& object, StationBase& target,
                                       Message& message);
  void SpecificExtractDSFromDiscoveryMessage(DuplicatedObject& object, Message& message);
  /// Whether the message holds all the datasets. Leaves the object and the read position alone.
  bool DiscoveryMessageIsWhole(DuplicatedObject& object, Message& message);
  void CallOperationOnDatasets(DuplicatedObject& object, DOOperation& operation,
                               Operation::_Event event);

  // Incoming calls.

  /// False for an unknown action, and for one that is cut short.
  bool DispatchAction(DuplicatedObject& object, uint16_t methodID, Message& message) const;
  void DispatchRMCCall(CallMethodOperation& call) const;
  /// The sender of the method call or action that is being dispatched.
  static DOHandle GetCaller();

  // Object ids. A class counts by itself until the session has an IDGenerator for it.

  bool GenerateObjectID(DOID* id, uint32_t timeoutMs);
  DOHandle GetIDGenerator() const;
  bool MightRequestRemoteID() const;
  bool GenerateObjectIDCouldBlock(uint32_t timeoutMs) const;
  bool CreateIDGenerator();
  bool SetIDGeneratorStartupID(uint32_t first);

 private:
  struct DataSetEntry {
    const char* name;
    uint8_t index;
    DataSet& (*member)(DuplicatedObject&);
    UpdatePolicy policy;

    DataSetRef Of(DuplicatedObject& object) const { return {object, member(object), index}; }
  };
  /// Either gives false when the arguments are cut short.
  struct Callee {
    bool (*method)(DuplicatedObject&, CallMethodOperation&) = nullptr;
    bool (*action)(DuplicatedObject&, Message&) = nullptr;
  };

  template <auto kMember, class Owner, class T>
  UpdatePolicy& DeclareDataSetOf(const char* name, T Owner::*) {
    return CreateUpdatePolicy(
        name,
        [](DuplicatedObject& object) -> DataSet& { return static_cast<Owner&>(object).*kMember; },
        std::make_unique<BasicUpdateProtocol<T>>());
  }
  UpdatePolicy& CreateUpdatePolicy(const char* name, DataSet& (*member)(DuplicatedObject&),
                                   std::unique_ptr<UpdateProtocol> protocol);
  template <class Visitor>
  bool VisitDataSets(DuplicatedObject& object, const DataSet* dataset, Visitor visit);
  Callee FindCallee(uint16_t methodID) const;

  uint32_t mID;
  Factory mFactory;
  const char* mName = "";
  uint32_t mProperties = 0;
  std::map<uint32_t, uint32_t> mSpaceRoles;
  std::deque<DataSetEntry> mDataSets;
  std::map<std::string_view, Callee> mUnnumbered;
  std::map<uint16_t, Callee> mCallees;
  uint32_t mStartupID = 1;
  bool mUsesIDGenerator = false;
};

/// The process's replicated classes by id. Filled when the middleware starts and emptied when it
/// stops.
class DOClassesTable {
 public:
  static DOClassesTable* GetDOClassesTable();
  static void TearDownDOClassesTable();

  /// Replaces any class of the same id.
  void RegisterDOClass(std::unique_ptr<DOClass> description);
  DOClass* FindDOClass(uint32_t id) const;
  /// 0 when there is no class.
  uint32_t GetLastClassID() const;
  /// For the station that creates a session.
  void CreateObjectIDGenerators();

 private:
  std::vector<std::unique_ptr<DOClass>> mClasses;
};

}  // namespace Dideze
