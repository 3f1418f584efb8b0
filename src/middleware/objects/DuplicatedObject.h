#pragma once

#include <atomic>

#include "middleware/base/Time.h"
#include "middleware/base/threads/CriticalSection.h"
#include "middleware/objects/operations/DOOperation.h"
#include "middleware/objects/store/Selection.h"

namespace Dideze {

class CallMethodOperation;
class DataSet;
class DOClass;
class FetchContext;
class MigrationContext;

/// The base of every replicated object. An object exists once as the master, on the station that
/// owns it, and as duplicas on the stations of the master's duplication set. Every change to it is
/// an operation, on which its state machine acts.
///
/// It lives for as long as it has references: its own main reference, until it is deleted, and
/// those of DORefs and selections. Its operations take the system lock; a thread other than the
/// dispatching one also holds that lock while it touches the datasets.
class DuplicatedObject : public StateMachine {
 public:
  /// The class of which every other is a kind.
  static constexpr uint32_t s_uiClassID = 1;
  /// The reasons for an emigration.
  static constexpr uint32_t kStationLeaving = 0;
  static constexpr uint32_t kLoadBalancing = 1;

  DuplicatedObject(const DuplicatedObject&) = delete;
  DuplicatedObject& operator=(const DuplicatedObject&) = delete;

  // Creation. A new master is not replicated until it is published. Null is a failure.

  /// Waits that long for an id. Outside a session, the object gets its id when it is published.
  static DuplicatedObject* Create(uint32_t classID, uint32_t timeoutMs);
  static DuplicatedObject* Create(uint32_t classID, DOID id);
  static DuplicatedObject* CreateWellKnown(uint32_t classID, WKHandle& handle);
  static DuplicatedObject* CreateMasterImpl(DOHandle masterStation, uint32_t classID, DOID id);
  /// The object is outside the store until AddToStoreAsDuplica.
  static DuplicatedObject* CreateDuplica(DOHandle handle, const MasterStationRef& master);
  static bool FetchDuplica(FetchContext* context, DOHandle handle);

  // Identity and role.

  /// Invalid, with an error, while the object has no id.
  DOHandle GetHandle() const;
  DOID GetDOID() const { return mHandle.GetDOID(); }
  DOClass* GetDOClass() const;
  const char* GetClassNameString() const { return mHandle.GetClassNameString(); }
  bool IsAKindOf(uint32_t classID) const {
    return mHandle.IsA(classID) || mHandle.IsAKindOf(classID);
  }
  bool IsAWellKnownDO() const { return mHandle.IsAWKHandle(); }
  /// Whether every station gets a duplica.
  bool IsGlobal() const;
  bool IsACoreDO() const;
  /// Whether a station gets its duplica while it is still joining.
  bool IsABootstrapDO() const;
  bool HasGlobalDOProperty() const;
  virtual bool HasForcedNonGlobalProperty() const { return false; }

  DOHandle GetMasterStation() const;
  uint32_t GetMasterID() const;
  MasterVersion GetMasterVersion() const;
  bool IsADuplicationMaster() const;
  bool IsADuplica() const { return GetMasterStation().IsValid() && !IsADuplicationMaster(); }
  /// Whether this is a master that is not about to move.
  bool HasAuthority() const { return IsADuplicationMaster() && !MigrationInProgress(); }
  /// Resolves the master's station, which may have entered the store after this object.
  void AcquireReferenceToMaster();
  void ReleaseReferenceToMaster() { mMaster.Release(); }

  // The store.

  /// False once the object is deleted.
  bool HasMainReference() const { return mFlags & kMainReference; }
  bool HasEnteredStore() const { return mFlags & kEnteredStore; }
  /// Whether this duplica has not heard from its present master.
  bool IsAnOrphan() const { return mFlags & kOrphan; }
  uint32_t GetRefCount() const;
  uint32_t GetHardRefCount() const;

  /// Waits that long for an id, if the object has none.
  virtual bool Publish(uint32_t timeoutMs = kInfiniteTimeout);
  bool AddToStoreAsMaster();
  bool AddToStoreAsDuplica(DOHandle origin, Message* discovery);
  bool RemoveFromStore(DOHandle origin, bool deleted, bool propagate);
  /// Deletes a master everywhere. Like the next two, it may destroy the object.
  bool DeleteMainRef();
  /// Does the same whatever the role.
  bool DeleteDuplicaMainRef();
  bool UndeleteMainRef();

  // Datasets.

  /// Sends the master's datasets, or one of them, to the duplicas.
  bool Update() { return UpdateImpl(nullptr, Time::GetSessionTime()); }
  bool Update(DataSet& dataset) { return UpdateImpl(&dataset, Time::GetSessionTime()); }
  bool UpdateImpl(DataSet* dataset, Time time);
  /// Lets a duplica's datasets catch up with the time.
  bool Refresh() { return RefreshImpl(nullptr, Time::GetSessionTime()); }
  bool RefreshImpl(DataSet* dataset, Time time);
  /// Applies an update message that stands at the dataset's contents.
  static void UpdateDatasets(Message& message, DOHandle handle, uint8_t index);

  // The duplication set, which the master keeps, and a duplica's cached idea of it.

  const Selection& GetDuplicationSet() const { return mDuplicationSet; }
  bool IsInDuplicationSet(DOHandle station) const { return mDuplicationSet.Contains(station); }
  bool RemoveFromDuplicationSet(DOHandle station);
  /// Lets the next addition of the station be carried out, although it has a duplica.
  void ForceRedundantAddDuplica(DOHandle station) { RemoveFromDuplicationSet(station); }
  bool IsInCachedDuplicationSet(DOHandle station) const { return mCachedSet.Contains(station); }
  void AddToCachedDuplicationSet(StationBase* station);
  void RemoveFromCachedDuplicationSet(DOHandle station);
  bool IsDuplicatedOn(DOHandle station) const;
  void FillDuplicaStationsList(qList<DOHandle>* stations) const;
  static void RemoveAllDuplicasOnLeavingStation(DOHandle station);

  /// `flags` are the send options of an EndPoint.
  void SendToAllDuplicas(Message& message, uint32_t flags) const;
  static void SendToSomeDuplicas(const Selection& stations, Message& message, uint32_t flags);
  std::unique_ptr<Message> CreateStubMessage(uint16_t methodID) const;
  /// Sends an action from a master to its duplicas, or from a duplica to its master.
  bool SendStubMessage(bool toDuplicas, Message& message) const;

  // Changes of master.

  bool ChangeMasterStation(DOHandle origin, DOHandle oldMaster, const MasterStationRef& newMaster,
                           const qList<DOHandle>* locations, MasterChange context);
  bool PerformFaultRecovery(DOHandle newMaster, MasterVersion version);
  /// A well-known object always survives the loss or the leaving of its station.
  bool CallApproveFaultRecovery() { return IsAWellKnownDO() || ApproveFaultRecovery(); }
  bool CallApproveEmigration(uint32_t reason);
  bool MigrationInProgress() const;
  /// Has a master emigrate, or deletes it.
  void PrepareToLeave();
  static DOHandle SelectNewLocation();
  bool AttemptEmigration(DOHandle station);
  bool Emigrate(MigrationContext* context, DOHandle station);

  // Operations.

  /// True also when the operation has to wait for a connection.
  bool ExecuteOperation(DOOperation& operation);
  /// Null without a core.
  static OperationManager* GetOperationManager();
  static Operation* GetCurrentOperation();

  virtual void Trace(uint32_t flags) const;
  /// For duplication spaces.
  virtual float ComputeDistance(const DuplicatedObject& /*other*/) const { return -1; }
  virtual float GetWeight() const { return 0; }
  virtual void UpdateCellStats(int32_t, int32_t, int32_t) {}

 protected:
  DuplicatedObject();
  ~DuplicatedObject() override = default;

  void SetDOClassID(uint32_t classID) { mHandle.SetDOClassID(classID); }
  /// For a station: its references to stations are soft.
  void SetStationSpecialRelevance();

  /// Inside a remote method, the call that is running; null elsewhere.
  static CallMethodOperation* GetCurrentCall();
  /// Inside a remote method or an action, the station that sent it.
  static DOHandle GetCaller();

  virtual bool ApproveFaultRecovery() { return false; }
  virtual bool ApproveEmigration(uint32_t /*reason*/) { return false; }
  /// Called as the object enters the store.
  virtual void InitDO() {}
  /// By default, refuses to take objects on while the core terminates.
  virtual bool ValidOperation(DOOperation* operation);
  virtual void OperationBegin(DOOperation* /*operation*/) {}
  virtual void OperationEnd(DOOperation* /*operation*/) {}
  virtual void TestInvariants() const {}

 private:
  friend class DORef;
  friend class DOSelections;
  friend class Selection;

  enum Flag : uint16_t {
    kMainReference = 0x01,
    kMadeByClass = 0x04,
    kOrphan = 0x10,
    kEnteredStore = 0x20,
  };

  static DuplicatedObject* Construct(uint32_t classID);
  bool CanPublish() const;
  bool DeleteMainRefImpl();

  void IncreaseCounts(bool hard);
  void DecreaseCountsImpl(bool hard);
  void ChangeHardCount(int32_t change);
  void CompleteDecreaseRefCount();
  void DestroyDO();
  void AcquireMainReference();
  void ReleaseMainReference();

  bool AdmitOperation(DOOperation& operation);
  bool RunOperation(DOOperation& operation);
  bool ExecuteOperationImpl(DOOperation& operation);
  void CallOperationOnDatasets(DOOperation& operation, Operation::_Event event);

  void ExecAddToStore(const AddToStoreOperation& operation);
  void ExecRemoveFromStore(const RemoveFromStoreOperation& operation);
  void ExecUpdateDataSet(const UpdateDataSetOperation& operation);
  void ExecChangeDupSet(const ChangeDupSetOperation& operation);
  void CreateDuplicaOn(StationBase& station, uint16_t migrationCallID);
  bool IgnoresChange(const ChangeMasterStationOperation& operation) const;
  void ExecChangeMasterStation(const ChangeMasterStationOperation& operation);
  void TakeOverDuplicas(const ChangeMasterStationOperation& operation);
  void AddToDuplicationSet(DOHandle station);
  bool FaultRecoveryImpl(const FaultRecoveryOperation& operation);
  bool ConnectOrphanDuplica();

  State SetInitialState(const QEvent& event);
  State InvalidState(const QEvent& event);
  State ValidState(const QEvent& event);
  State InitialState(const QEvent& event);
  State DuplicationMasterState(const QEvent& event);
  State UnpublishedMasterState(const QEvent& event);
  State UnidentifiedMasterState(const QEvent& event);
  State InStoreMasterState(const QEvent& event);
  State DeletedMasterState(const QEvent& event);
  State DuplicaState(const QEvent& event);
  State InStoreDuplicaState(const QEvent& event);
  State OrphanDuplicaState(const QEvent& event);
  State ConnectedDuplicaState(const QEvent& event);
  State DeletedDuplicaState(const QEvent& event);
  void Join(Selection& (DOSelections::*selection)());
  void Leave(Selection& (DOSelections::*selection)());

  /// Guards the two counts. Taken alone or inside the system lock, never around it.
  static inline constinit CriticalSection s_csRefCount;

  uint32_t mRefCount = 1;
  uint32_t mHardRefCount = 0;
  MasterStationRef mMaster;
  std::atomic<uint16_t> mFlags = kMainReference;
  /// Set on becoming an orphan. The fetch starts once the state machine has come to rest.
  bool mMustReconnect = false;
  Selection mDuplicationSet{Selection::kCounted | Selection::kHard};
  DOHandle mHandle;
  Selection mCachedSet;
};

}  // namespace Dideze
