#include "game/net/peer/MiddlewareHost.h"

#include "engine/system/DataConvert.h"
#include "engine/system/Memory.h"
#include "engine/system/SystemConfig.h"
#include "game/net/peer/MessageBroker.h"
#include "middleware/base/Log.h"
#include "middleware/base/MemoryManager.h"
#include "middleware/core/Core.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/Stream.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

using platform::Clock;

namespace {

constexpr uint32_t kDispatchBudgetMs = 4;
constexpr int64_t kRestNanos = 5 * Clock::kNanosPerMilli;

// TODO(online): charge the heap "server_login" during a login.
void* DidezeAlloc(size_t size) { return MemAlloc(size); }

void DidezeUserThread(platform::Thread& thread) {
  while (thread.Rest(kRestNanos)) {
    if (!Clock::IsStepped()) Dideze::Scheduler::SingleThreadDispatch(kDispatchBudgetMs);
  }
}

void ConfigureTimeouts(const DataArray* config) {
  Dideze::RootTransport::s_uiDefaultConnectionTimeout = config->Find<int>("connection_timeout");
  Dideze::Stream::GetSettings(Dideze::StreamType::Replication)
      ->SetMaxSilenceTime(config->Find<int>("max_connection_silence"));
}

}  // namespace

struct MiddlewareHost::NetworkUse {
  Dideze::Network::Use use;
};

MiddlewareHost::MiddlewareHost() {
  Dideze::MemoryManager::SetMemoryFunctions(DidezeAlloc, MemFree);
  Dideze::EventLog::GetInstance()->SetLogLevel(Dideze::EventLog::Warning);
  Dideze::Core::s_bUsesThreads = false;
  Dideze::Network::UseCompressionAlgorithm(Dideze::Network::LZo);
  mNetwork = std::make_unique<NetworkUse>();
  ConfigureTimeouts(SystemConfig("net", "session"));
  MessageBroker::Init();
  mThread = std::make_unique<platform::Thread>("network", DidezeUserThread);
}

MiddlewareHost::~MiddlewareHost() {
  mThread.reset();
  MessageBroker::Terminate();
  mNetwork.reset();
  Dideze::MemoryManager::SetMemoryFunctions(nullptr, nullptr);
}

void MiddlewareHost::Poll() {
  if (Clock::IsStepped()) Dideze::Scheduler::SingleThreadDispatch(kDispatchBudgetMs);
}
