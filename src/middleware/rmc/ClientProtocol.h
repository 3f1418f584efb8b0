#pragma once

#include <map>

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

 protected:
  /// For the methods that have no stub. An answer to one of them must hold these results, of which
  /// a caller takes as many as it likes.
  template <class... Results>
  void DeclareResults(std::initializer_list<uint32_t> methodIDs) {
    for (const uint32_t id : methodIDs) mDeclaredResults[id] = &SkipResults<Results...>;
  }

 private:
  template <class... Results>
  static void SkipResults(Message& response) {
    std::apply([&](auto&&... results) { ExtractValues(response, results...); },
               std::tuple<Results...>{});
  }

  bool MakeCall(ProtocolCallContext* context, uint32_t methodID,
                const std::function<ResultReader(Message&)>& addArguments);
  bool SendOverLocalLoopback(ProtocolCallContext& context, Message& request);
  qResult ExtractCallSpecificResults(Message& response, const ProtocolCallContext& context) const;
  bool HoldsDeclaredResults(Message& response, uint32_t methodID) const;

  std::map<uint32_t, void (*)(Message&)> mDeclaredResults;
};

}  // namespace Dideze
