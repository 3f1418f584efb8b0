#pragma once

#include "middleware/core/StepSequenceJob.h"
#include "middleware/session/Station.h"

namespace Dideze {

/// The base of the jobs that connect and disconnect a station. The StationManager and the scheduler
/// own it.
class JobChangeConnection : public StepSequenceJob {
 public:
  enum Type { kDisconnect, kConnect };

  virtual Type GetType() const = 0;
  DOHandle GetAssociatedStationHandle() const { return mStation.GetHandle(); }
  /// A newer job for the station is waiting.
  void RequestCancel() { mCancelRequested = true; }

 protected:
  static constexpr int32_t kPollDelayMs = 100;

  JobChangeConnection(DebugString name, DOHandle station);

  /// Null while the store does not have it. Once found, it is held.
  Station* GetAssociatedStation();
  bool CancelIsRequested() const { return mCancelRequested; }
  bool CompletionIsReported() const { return mCompletionReported; }
  /// Lets the station's next job start. Only the first call counts.
  void ReportJobCompletion();
  void Finish();
  /// Resumes the job, if it is still suspended.
  EndPoint::Callback ResumeCallback();

 private:
  RefTemplate<Station> mStation;
  bool mCancelRequested = false;
  bool mCompletionReported = false;
};

}  // namespace Dideze
