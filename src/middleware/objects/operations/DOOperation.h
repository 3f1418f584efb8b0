#pragma once

#include <memory>

#include "middleware/base/Containers.h"
#include "middleware/core/Operation.h"
#include "middleware/objects/store/DORef.h"

namespace Dideze {

/// The values of Operation::GetType in the object layer.
struct OperationType {
  enum : uint16_t {
    FaultRecovery = 5,
    AddToStore = 6,
    CallMethod = 7,
    UpdateDataSet = 8,
    RemoveFromStore = 9,
    Match = 10,
    ChangeMasterStation = 13,
    ChangeDupSet = 14,
    JoinSession = 15,
    LeaveSession = 16,
    CreateMaster = 18,
  };
};

/// One change to a duplicated object, which it holds. Most are locals of the code that asks for the
/// change, and are run by DuplicatedObject::ExecuteOperation.
class DOOperation : public Operation {
 public:
  /// The invalid origin stands for the local station.
  DOOperation(DOHandle origin, const DORef& target);

  DOHandle GetOrigin() const { return DOHandle(Operation::GetOrigin()); }
  /// Null when an operation made from a handle found no object.
  DuplicatedObject* GetTargetObject() const { return mTarget.Get(); }
  DOHandle GetTargetHandle() const { return mTarget.GetHandle(); }

  /// The station that must be connected first. An operation that names one can be cloned, to wait.
  virtual DOHandle GetImplicitStationConnection() const { return {}; }
  virtual std::unique_ptr<DOOperation> Clone() const { return nullptr; }
  /// Whether the object's datasets are told of the operation.
  virtual bool CallsBackOnDataSet() const { return false; }
  virtual bool CallsBackOnDataSet(uint8_t /*index*/) const { return CallsBackOnDataSet(); }

 private:
  void TraceImpl(_Event, uint32_t) const override {}

  DORef mTarget;
};

/// Gives the operation class T its type, its name (T::kName) and its checked cast.
template <class T, uint16_t kTypeValue, class Base = DOOperation>
class OperationOfType : public Base {
 public:
  static constexpr uint16_t kType = kTypeValue;

  using Base::Base;

  /// Null for an operation of another type, and for null.
  static T* DynamicCast(Operation* operation) {
    return operation && operation->GetType() == kType ? static_cast<T*>(operation) : nullptr;
  }
  uint32_t GetType() const override { return kType; }
  const char* GetClassNameString() const override { return T::kName; }
};

class CreateMasterOperation
    : public OperationOfType<CreateMasterOperation, OperationType::CreateMaster> {
 public:
  static constexpr const char* kName = "CreateMaster";
  static constexpr MasterVersion kFirstVersion{2};

  CreateMasterOperation(DuplicatedObject* object, DOHandle masterStation, DOID id)
      : OperationOfType({}, DORef(object)), mMaster(masterStation, kFirstVersion), mID(id) {}

  const MasterStationRef& GetMaster() const { return mMaster; }
  DOID GetDOID() const { return mID; }

 private:
  MasterStationRef mMaster;
  DOID mID;
};

class AddToStoreOperation : public OperationOfType<AddToStoreOperation, OperationType::AddToStore> {
 public:
  static constexpr const char* kName = "AddToStore";

  /// `discovery` holds the datasets, or is null.
  AddToStoreOperation(DOHandle origin, DuplicatedObject* object, bool asMaster, Message* discovery)
      : OperationOfType(origin, DORef(object)), mAsMaster(asMaster), mDiscovery(discovery) {}

  bool IsAsMaster() const { return mAsMaster; }
  Message* GetDiscoveryMessage() const { return mDiscovery; }
  bool CallsBackOnDataSet() const override { return true; }

 private:
  bool mAsMaster;
  Message* mDiscovery;
};

class RemoveFromStoreOperation
    : public OperationOfType<RemoveFromStoreOperation, OperationType::RemoveFromStore> {
 public:
  static constexpr const char* kName = "RemoveFromStore";

  RemoveFromStoreOperation(DOHandle origin, DuplicatedObject* object, bool deleted, bool propagate)
      : OperationOfType(origin, DORef(object)), mDeleted(deleted), mPropagate(propagate) {}

  /// False when only the local duplica goes, and the object lives on elsewhere.
  bool IsDeleted() const { return mDeleted; }
  /// Whether the duplicas are told.
  bool Propagates() const { return mPropagate; }
  bool CallsBackOnDataSet() const override { return true; }

 private:
  bool mDeleted;
  bool mPropagate;
};

class UpdateDataSetOperation
    : public OperationOfType<UpdateDataSetOperation, OperationType::UpdateDataSet> {
 public:
  static constexpr const char* kName = "UpdateDataSet";

  /// Updates all the datasets from a discovery message.
  UpdateDataSetOperation(DOHandle origin, DuplicatedObject* object, Message& message)
      : OperationOfType(origin, DORef(object)), mWholeObject(true), mMessage(message) {}
  UpdateDataSetOperation(DOHandle origin, DuplicatedObject* object, uint8_t index, Message& message)
      : OperationOfType(origin, DORef(object)), mIndex(index), mMessage(message) {}

  bool IsWholeObject() const { return mWholeObject; }
  uint8_t GetDataSetIndex() const { return mIndex; }
  Message& GetMessage() const { return mMessage; }
  bool CallsBackOnDataSet() const override { return true; }
  bool CallsBackOnDataSet(uint8_t index) const override { return index == mIndex; }

 private:
  bool mWholeObject = false;
  uint8_t mIndex = 0;
  Message& mMessage;
};

class FaultRecoveryOperation
    : public OperationOfType<FaultRecoveryOperation, OperationType::FaultRecovery> {
 public:
  static constexpr const char* kName = "FaultRecovery";

  FaultRecoveryOperation(DuplicatedObject* object, DOHandle newMaster, MasterVersion version)
      : OperationOfType({}, DORef(object)), mNewMaster(newMaster, version) {}

  DOHandle GetNewMaster() const { return mNewMaster.GetHandle(); }
  MasterVersion GetNewMasterVersion() const { return mNewMaster.GetVersion(); }

 private:
  MasterStationRef mNewMaster;
};

enum class MasterChange : uint32_t { FaultRecovery = 0, Migration = 4 };

class ChangeMasterStationOperation
    : public OperationOfType<ChangeMasterStationOperation, OperationType::ChangeMasterStation> {
 public:
  static constexpr const char* kName = "ChangeMasterStation";

  /// `locations` are the stations that hold duplicas, for the new master.
  ChangeMasterStationOperation(DOHandle origin, DuplicatedObject* object, DOHandle oldMaster,
                               const MasterStationRef& newMaster, qList<DOHandle> locations,
                               MasterChange context)
      : OperationOfType(origin, DORef(object)),
        mOldMaster(oldMaster),
        mNewMaster(newMaster),
        mLocations(std::move(locations)),
        mContext(context) {}

  DOHandle GetOldMasterStation() const { return mOldMaster.GetHandle(); }
  DOHandle GetNewMasterStation() const { return mNewMaster.GetHandle(); }
  MasterVersion GetNewMasterVersion() const { return mNewMaster.GetVersion(); }
  const qList<DOHandle>& GetLocations() const { return mLocations; }
  MasterChange GetContext() const { return mContext; }
  /// Whether the master comes to this station.
  bool IsAPromotion() const;
  /// Whether it comes to this station or leaves it.
  bool IsARoleChange() const;

  DOHandle GetImplicitStationConnection() const override;
  std::unique_ptr<DOOperation> Clone() const override;
  bool CallsBackOnDataSet() const override { return true; }

 private:
  DORef mOldMaster;
  MasterStationRef mNewMaster;
  qList<DOHandle> mLocations;
  MasterChange mContext;
};

/// Duplicas hear of a removal only when it is a normal one: they see a station leave by themselves.
enum class DupSetChange : uint32_t { StationLeaving = 0, Normal = 1 };

class ChangeDupSetOperation
    : public OperationOfType<ChangeDupSetOperation, OperationType::ChangeDupSet> {
 public:
  static constexpr const char* kName = "ChangeDupSet";

  ChangeDupSetOperation(DOHandle origin, DuplicatedObject* object, DOHandle station, bool add,
                        DupSetChange context = DupSetChange::Normal)
      : OperationOfType(origin, DORef(object)), mStation(station), mAdd(add), mContext(context) {}

  DOHandle GetTargetStation() const { return mStation.GetHandle(); }
  bool IsAnAddition() const { return mAdd; }
  DupSetChange GetContext() const { return mContext; }
  /// Has the new duplica become the master at once, as part of that migration.
  void AttachMigrationContext(uint16_t callID) { mMigrationCallID = callID; }
  uint16_t GetMigrationCallID() const { return mMigrationCallID; }

  DOHandle GetImplicitStationConnection() const override;
  std::unique_ptr<DOOperation> Clone() const override;
  bool CallsBackOnDataSet() const override { return true; }

 private:
  DORef mStation;
  bool mAdd;
  uint16_t mMigrationCallID = 0;
  DupSetChange mContext;
};

}  // namespace Dideze
