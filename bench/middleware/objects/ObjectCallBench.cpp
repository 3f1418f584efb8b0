#include <benchmark/benchmark.h>

#include "bench/support/AllocationCounter.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/RootDO.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"

namespace Dideze {
namespace {

constexpr uint32_t kPayloadSize = 64;

/// Receives buffers, as the game's message broker does.
class Inbox : public ReplicatedClass<Inbox> {
 public:
  static void Declare(DOClass& inbox) {
    inbox.Describe("Inbox", 0);
    inbox.DeclareMethod<&Inbox::Deliver>("Deliver");
  }

  bool CallDeliver(RMCContext* context, const qBuffer& bytes) {
    return Call<&Inbox::Deliver>(context, bytes);
  }
  uint64_t GetBytesReceived() const { return mBytesReceived; }

 private:
  void Deliver(const qBuffer& bytes) { mBytesReceived += bytes.size(); }

  uint64_t mBytesReceived = 0;
};

constinit DDLDeclarations g_ddlInbox{
    DDLDeclarations::kUserSet, [] { Inbox::InitDOClass(DDLDeclarations::ReserveClassIDs(1)); }};

/// From the stub, through the station's queue and the scheduler, into the method.
void OneWayCall(benchmark::State& state) {
  EventLog::GetInstance()->SetLogLevel(EventLog::Always);
  Core::s_bUsesThreads = false;
  VuvU middleware([] { g_ddlInbox.RegisterIfRequired(); });
  if (!Session::CreateSession(nullptr, false)) return state.SkipWithError("No session");
  Inbox* inbox = Inbox::Create();
  inbox->Publish();
  qBuffer payload(kPayloadSize);
  payload.push_back(std::vector<uint8_t>(kPayloadSize));

  AllocationCounter allocations(state);
  for (auto _ : state) {
    const auto context = MakeRef<RMCContext>();
    context->SetFlag(RMCContext::OneWay | RMCContext::ToLocalStation);
    inbox->CallDeliver(context.Get(), payload);
    Scheduler::GetInstance()->Dispatch(4);
  }
  if (inbox->GetBytesReceived() != uint64_t{kPayloadSize} * state.iterations()) {
    state.SkipWithError("Calls were lost");
  }
}
BENCHMARK(OneWayCall)->Name("Replication/OneWayCall");

}  // namespace
}  // namespace Dideze
