#pragma once

#include "middleware/objects/RootDO.h"

namespace Dideze {

/// What the object layer knows of a station. The session layer's Station implements it, as
/// `ReplicatedClass<Station, StationBase>`.
class StationBase : public RootDO {
 public:
  enum _State : uint16_t { Unset, Joining, Creating, Participating, Leaving, Faulty };

  /// The id of the class that implements this one.
  static inline uint32_t s_uiClassID = 0;

  /// Invalid outside a session. Safe on any thread.
  static DOHandle GetLocalStation() { return s_hLocalStation; }
  static void SetLocalStation(DOHandle station) { s_hLocalStation = station; }
  static uint32_t ConvertDOHandleToID(DOHandle station) {
    return static_cast<uint32_t>(station.GetDOID());
  }
  static DOHandle ConvertIDToDOHandle(uint32_t id) { return {s_uiClassID, DOID{id}}; }
  /// False when there is no such station, it is deleted, or it does not take the message.
  static bool SendTo(DOHandle station, Message& message, uint32_t flags);

  uint32_t GetStationID() const { return static_cast<uint32_t>(GetDOID()); }
  bool IsLocal() const { return GetHandle() == GetLocalStation(); }
  bool IsAPeer() const { return !IsLocal(); }
  /// A station is its own master, so this reference keeps it alive.
  void AcquireOwnReference() { AcquireReferenceToMaster(); }
  void ReleaseOwnReference() { ReleaseReferenceToMaster(); }

  /// `flags` are the send options of an EndPoint. The caller keeps the message.
  virtual qResult Send(Message& message, uint32_t flags) = 0;
  virtual bool IsConnected() const = 0;
  virtual bool IsFaulty() const = 0;
  virtual _State GetState() const = 0;
  virtual uint32_t GetProcessType() const = 0;

 private:
  static inline std::atomic<DOHandle> s_hLocalStation;
};

/// The values of StationBase::GetProcessType.
struct ProcessType {
  enum : uint32_t { kUnspecified = 0, kPlayer = 1, kServer = 2, kTool = 4 };
};

}  // namespace Dideze
