#pragma once

#include <functional>

#include "middleware/core/CallContext.h"

namespace Dideze {

class EndPoint;
class Message;

/// The caller's record of one remote call: where it went, and where its results go. The caller owns
/// it and the results. Destroying it abandons the call.
class ProtocolCallContext : public CallContext {
 public:
  ~ProtocolCallContext() override;

  /// Should the next call fail, false and the failure are written here. Either may be null.
  void SetFailureOutputs(bool* succeeded, qResult* failure);

  // For ClientProtocol.
  void ExpectResults(uint32_t methodID, std::function<void(Message&)> reader);
  /// A null connection is the local loop-back.
  void SetRoute(uint8_t protocolID, const EndPoint* connection);
  bool WasSentOver(uint8_t protocolID, const EndPoint* connection) const;
  uint32_t GetMethodID() const { return mMethodID; }
  void ReadResults(Message& response) const;

 protected:
  void BeginTransition(_State state, qResult result, bool setResult) override;

 private:
  std::function<void(Message&)> mResultReader;
  uint32_t mMethodID = 0;
  uint8_t mProtocolID = 0;
  const EndPoint* mConnection = nullptr;
  bool* mSucceeded = nullptr;
  qResult* mFailure = nullptr;
};

}  // namespace Dideze
