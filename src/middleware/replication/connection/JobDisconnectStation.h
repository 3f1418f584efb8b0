#pragma once

#include "middleware/replication/connection/JobChangeConnection.h"

namespace Dideze {

/// Takes a station out of the store, waits until nothing else holds it and its messages have been
/// handled, and ends the connection.
class JobDisconnectStation : public JobChangeConnection {
 public:
  /// The station is in the store.
  explicit JobDisconnectStation(DOHandle station);
  Type GetType() const override { return kDisconnect; }

 private:
  void CheckExceptions() override;

  void DeleteMainReference();
  void WaitForLastReference();
  void WaitForEOS();
  void InitiateDisconnection();
  void CompleteDisconnection();
  void WaitForCancellationComplete();

  EndPointHolder mEndPoint;
};

}  // namespace Dideze
