#pragma once

#include "middleware/core/Job.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/objects/RootDO.h"

namespace Dideze {

inline constinit WKHandle g_hdoSessionClock;

/// A running average in single precision. Until the weights add up to 1, it is a plain mean.
class SmoothedAverage {
 public:
  void Add(int32_t sample, float weight);
  /// Truncated.
  int32_t Get() const;

 private:
  float mAverage = 0;
  float mWeightSum = 0;
};

/// The time that all stations of a session share: the well-known object g_hdoSessionClock. Its
/// master defines the time. Each duplica asks for it at intervals, allows for the round trip and
/// smooths the answers. The store owns it.
class SessionClock : public ReplicatedClass<SessionClock> {
 public:
  // The host's settings.
  static inline std::atomic<bool> s_bEnabled = true;
  /// Milliseconds between two requests, after the first fast ones.
  static inline std::atomic<uint32_t> s_tiPulseDelay = 2000;
  static inline std::atomic<bool> s_bAdjustForStationLatency = false;
  /// The answers that a join waits for. Like the next, it refuses 0.
  static bool SetMinimumNbSyncPulse(uint32_t count);
  /// The number of fast requests, and of the answers over which the offset is smoothed.
  static bool SetSyncPulseSampleSize(uint32_t count);

  static void Declare(DOClass& clock);

  /// The session time: 0 without a clock, 1 until it is set. Safe on any thread.
  static Time GetTime();
  /// Null without a clock. For the holder of the system lock.
  static SessionClock* GetInstance() { return g_pdoClock; }
  static bool IsInitializedOrDisabled();

  /// For the station that creates the session.
  void StartTheTime();
  void AdjustTime(int64_t deltaMs);
  /// Changes the speed of the time without a jump. Refuses a negative ratio.
  bool _SetRealTimeRatio(float ratio);

 private:
  ~SessionClock() override;

  void InitDO() override;
  void OperationEnd(DOOperation* operation) override;
  Time _GetTime() const;
  Time GetScaledLocalTime() const;
  void SetTimeOnInstance(Time time);
  void _Sync(Time masterTime);

  void StartSyncPulse();
  void StopSyncPulse();
  void SendPulse();
  void SyncRequest(Time requestTime);
  void SyncResponse(Time requestTime, Time masterTime, int32_t masterDelayMs);
  int64_t EstimateOneWayDelay(Time requestTime, int32_t masterDelayMs) const;

  static inline std::atomic<uint32_t> s_uiMinNbSyncPulse = 10;
  static inline std::atomic<uint32_t> s_uiSyncPulseSampleSize = 10;
  static inline SessionClock* g_pdoClock = nullptr;

  /// The session time is the local time, times the ratio, plus the offset.
  SmoothedAverage mOffset;
  float mRealTimeRatio = 1;
  bool mSynchronised = false;
  bool mTimeStarted = false;
  uint32_t mPulseCount = 0;
  Ref<Job> mPulseJob;
};

/// Gives each session its clock, and is ready once that has started. Owned by the facade's session
/// group, so a join waits for it.
class SessionClockExtension : public SystemComponent {
 public:
  SessionClockExtension() : SystemComponent("SessionClock extension") {}
  static void Register();
  const char* GetType() const override { return "SessionClockExtension"; }

 private:
  bool BeginInitialization() override { return SessionClock::IsInitializedOrDisabled(); }
  bool EndInitialization() override { return SessionClock::IsInitializedOrDisabled(); }
  bool BeginTermination() override;
};

struct SessionClockExtDDLDeclarations {
  static void Register();
};

}  // namespace Dideze
