#pragma once

#include "middleware/objects/calls/DOCallContext.h"
#include "middleware/rmc/Signature.h"

namespace Dideze {

/// A remote method call on an object. The caller sets the flags and hands it to a stub of the
/// object's class. It may be used again once the call is complete.
class RMCContext : public ActiveDOCallContext {
 public:
  explicit RMCContext(DOHandle targetStation = {}, bool synchronous = false)
      : ActiveDOCallContext(targetStation, synchronous) {}
  ~RMCContext() override { PrepareForDestruction(); }

  Type GetType() const override { return kMethodCall; }
  uint16_t GetMethodID() const { return mMethodID; }
  /// Has the next call go to the object's master alone, which must have authority, without waiting.
  void RouteToAuthority();

  /// For the stubs: prepares the call, lets `addArguments` complete the message, and performs it.
  bool Call(DOHandle object, std::string_view method,
            const std::function<ResultReader(Message&)>& addArguments);
  /// Starts and registers the call, and writes the header of its message.
  bool PrepareCallMessage(DOHandle object, uint16_t methodID);
  /// `response` stands at the outcome.
  void SignalResponse(Message& response);

 private:
  qResult ReadResponse(Message& response);
  qResult Resend();

  uint16_t mMethodID = 0;
  ResultReader mResultReader;
};

}  // namespace Dideze
