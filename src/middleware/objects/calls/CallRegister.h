#pragma once

#include <map>

#include "middleware/core/Job.h"
#include "middleware/objects/calls/DOCallContext.h"

namespace Dideze {

class FetchContext;

/// The calls on objects that are in flight, by their 16-bit id. It holds a reference to each. Owned
/// by the DOCore; its operations take the system lock.
class CallRegister {
 public:
  ~CallRegister();

  /// The core must exist.
  static CallRegister& GetInstanceRef();

  /// False when every id is in use.
  bool Register(DOCallContext* context);
  void Unregister(DOCallContext* context);
  /// Null when no call has that id.
  Ref<DOCallContext> AcquireRef(uint16_t id) const;

  /// Starts and stops the job that fails overdue calls.
  void Start();
  void CancelPeriodicJobs();
  void CancelExpiredCalls();
  void CancelCallToStation(DOHandle station);
  void QueueCancelCallToStation(DOHandle station);
  void CancelPendingCalls();

  /// Completes the fetches of that object.
  void SignalRelevantFetchContextes(DOHandle object, qResult outcome);
  /// In these two, the invalid station stands for any.
  FetchContext* GetFetchContext(DOHandle object, DOHandle station = {}) const;
  bool MigrationInProgress(DOHandle object, DOHandle station = {}) const;
  void Trace(uint32_t flags) const;

 private:
  uint16_t GetNextID();
  template <class Visitor>
  void ForEachCall(Visitor visit) const;
  DOCallContext* FindCall(DOCallContext::Type type, DOHandle object, DOHandle station) const;

  std::map<uint16_t, Ref<DOCallContext>> mCalls;
  uint16_t m_usNextID = 1;
  Ref<PeriodicJob> m_pExpiryJob;
};

}  // namespace Dideze
