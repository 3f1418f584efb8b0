#pragma once

#include <map>

#include "middleware/base/diagnostics/PerfCounter.h"
#include "middleware/rmc/Protocol.h"
#include "middleware/rmc/Signature.h"

namespace Dideze {

/// The answering side of a remote interface. A server names its methods in its constructor; their
/// pointer parameters and return values are the results:
///
///     DeclareMethod(kFind, &Directory::Find);  // void Find(const String&, qList<uint32_t>*)
///
/// A method refuses a request with SetCallError.
class ServerProtocol : public Protocol {
 public:
  using Protocol::Protocol;

  const char* GetType() const override { return "ServerProtocol"; }
  bool IsAKindOf(std::string_view type) const override;
  _Type GetProtocolType() const override { return ServerProtocolType; }

  /// Runs the request, which stands after its call id, on behalf of `caller`, which is null for the
  /// loop-back. True when it is to be answered.
  bool DispatchCallRequest(Message& request, Message& results, EndPoint* caller);

 protected:
  template <class Method>
  void DeclareMethod(uint32_t methodID, Method method) {
    using Remote = RemoteMethod<Method>;
    mMethods[methodID] = [method](ServerProtocol& server, Message& request, Message& results) {
      auto& self = static_cast<typename Remote::Class&>(server);
      return Remote::Parameters::Serve(request, Remote::Bind(self, method),
                                       [&] { return &results; });
    };
  }

  void SetCallError(qResult result);
  /// Reads the method id and runs that method. An unknown one is not answered.
  virtual bool DispatchProtocolMessage(Message& request, Message& results);

 private:
  void NameCounters();
  bool TimeDispatch(Message& request, Message& results);

  std::map<uint32_t, std::function<bool(ServerProtocol&, Message&, Message&)>> mMethods;
  PerfCounter mCalls;
  PerfCounter mRequestTraffic;
  PerfCounter mResponseTraffic;
};

}  // namespace Dideze
