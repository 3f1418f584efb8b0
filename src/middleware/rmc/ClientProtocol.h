#pragma once

#include "middleware/rmc/Protocol.h"
#include "middleware/rmc/ProtocolCallContext.h"
#include "middleware/rmc/Signature.h"

namespace Dideze {

/// The calling side of a remote interface. Each method is one line, whose pointers are its results:
///
///     bool CallFind(ProtocolCallContext* context, const String& name, qList<uint32_t>* ids) {
///       return Call(context, kFind, name, ids);
///     }
///
/// The results must stay valid for as long as the call is in progress. Calls are safe on any
/// thread.
class ClientProtocol : public Protocol {
 public:
  using Protocol::Protocol;

  const char* GetType() const override { return "ClientProtocol"; }
  bool IsAKindOf(std::string_view type) const override;
  _Type GetProtocolType() const override { return ClientProtocolType; }

  /// False when the request was not sent. The call has then failed, if it could start at all.
  template <class... Params>
  bool Call(ProtocolCallContext* context, uint32_t methodID, const Params&... params) {
    return MakeCall(context, methodID, [&](Message& request) {
      return Signature<Params...>::AddArguments(request, params...);
    });
  }

  bool SendRMCMessage(ProtocolCallContext* context, Message& request);
  /// `response` stands after its protocol byte; `caller` is null for the loop-back.
  void ProcessResponse(Message& response, EndPoint* caller);

 private:
  bool MakeCall(ProtocolCallContext* context, uint32_t methodID,
                const std::function<ResultReader(Message&)>& addArguments);
  bool SendOverLocalLoopback(ProtocolCallContext& context, Message& request);
  static qResult ExtractCallSpecificResults(Message& response, const ProtocolCallContext& context);
};

}  // namespace Dideze
