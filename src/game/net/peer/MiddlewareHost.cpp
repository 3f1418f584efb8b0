#include "game/net/peer/MiddlewareHost.h"

#include "engine/system/Memory.h"
#include "engine/system/Options.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"
#include "game/net/peer/Declarations.h"
#include "game/net/peer/MessageBroker.h"
#include "middleware/base/MemoryManager.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Core.h"
#include "middleware/core/Scheduler.h"
#include "middleware/session/Session.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/Stream.h"
#include "middleware/voice/GSMCodec.h"
#include "middleware/voice/VoiceChannel.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Thread.h"

using platform::Clock;

namespace {

constexpr uint32_t kDispatchBudgetMs = 4;
constexpr int64_t kRestNanos = 5 * Clock::kNanosPerMilli;

/// Enough for a host on a slow link to hand its session over.
constexpr int64_t kFarewellMs = 1000;

constexpr int kLoginHeapMargin = 32;

constexpr uint8_t kVoiceCodecID = 0;
constexpr uint32_t kVoicePacketMs = 20;
constexpr uint32_t kVoiceSendsPerSecond = 10;
/// One for each machine.
constexpr uint32_t kVoiceStreams = 4;

std::atomic<bool> sUsesLoginHeap = false;

void* DidezeAlloc(size_t size) {
  if (!sUsesLoginHeap) return MemAlloc(size);
  const int heap = MemFindHeap("server_login");
  const bool fits =
      static_cast<size_t>(MemFreeBlockStats(heap).largestBytes) > size + kLoginHeapMargin;
  MemPushHeap(fits ? heap : kNoHeap);
  void* block = MemAlloc(size);
  MemPopHeap();
  return block;
}

void CreateVoiceChannel() {
  Dideze::VoiceChannel* channel = Dideze::VoiceChannel::CreateWellKnown(Dideze::gVoiceChannel);
  if (!channel) return;
  channel->SetCodecID(kVoiceCodecID);
  channel->SetTransmissionFrequency(kVoiceSendsPerSecond);
  channel->SetStreamCount(kVoiceStreams);
  channel->Publish();
}

void DidezeUserThread(platform::Thread& thread) {
  while (thread.Rest(kRestNanos)) {
    if (!Clock::IsStepped()) Dideze::Scheduler::SingleThreadDispatch(kDispatchBudgetMs);
  }
}

void ConfigurePorts() {
  // Another game on this machine may have the usual port.
  Dideze::Session::s_bUseDynamicPort = true;
  const int port = OptionInt("net_port", 0);
  if (port > 0 && port <= UINT16_MAX) Dideze::RootTransport::s_uiWellKnownPortNumber = port;
}

// Those whom the host has lost leave the others too. Otherwise the machines could disagree for good
// on who is in the session.
void ConfigureFaults() { Dideze::Session::s_bMasterSignalsFaultsToAll = true; }

// The game finds its sessions through the back end, so it opens this port only when told to.
void ConfigureDiscovery(const DataArray* config) {
  const int port = config->FindOr("discovery_port", 0);
  const bool enabled = port > 0 && port <= UINT16_MAX;
  Dideze::LANSessionDiscovery::s_bEnabled = enabled;
  if (enabled) Dideze::LANSessionDiscovery::s_ui16DefaultPort = port;
}

void ConfigureTimeouts(const DataArray* config) {
  Dideze::RootTransport::s_uiDefaultConnectionTimeout = config->Find<int>("connection_timeout");
  Dideze::Stream::GetSettings(Dideze::StreamType::Replication)
      ->SetMaxSilenceTime(config->Find<int>("max_connection_silence"));
}

}  // namespace

struct MiddlewareHost::Resources {
  Dideze::Network::Use network;
  Dideze::GSMCodec codec{kVoicePacketMs};
};

MiddlewareHost::MiddlewareHost() {
  Dideze::MemoryManager::SetMemoryFunctions(DidezeAlloc, MemFree);
  Dideze::EventLog::GetInstance()->SetLogLevel(Dideze::EventLog::Warning);
  Dideze::Core::s_bUsesThreads = false;
  Dideze::Network::UseCompressionAlgorithm(Dideze::Network::LZo);
  ConfigurePorts();
  ConfigureFaults();
  ConfigureDiscovery(SystemConfig("net", "session"));
  mResources = std::make_unique<Resources>();
  ConfigureTimeouts(SystemConfig("net", "session"));
  Dideze::CodecManager::s_oInstance.RegisterCodec(kVoiceCodecID, &mResources->codec);
  Dideze::Session::RegisterWellKnownDOsFactory(CreateVoiceChannel);
  MessageBroker::Init();
  mThread = std::make_unique<platform::Thread>("network", DidezeUserThread);
}

MiddlewareHost::~MiddlewareHost() {
  mThread.reset();
  MessageBroker::Terminate();
  Dideze::Session::UnregisterWellKnownDOsFactory(CreateVoiceChannel);
  Dideze::VeltranoGameDDLDeclarations::Withdraw();
  Dideze::CodecManager::s_oInstance.UnregisterCodec(kVoiceCodecID);
  mResources.reset();
  Dideze::MemoryManager::SetMemoryFunctions(nullptr, nullptr);
  Dideze::RootTransport::s_tiEndOfPatience = Dideze::Time();
}

void MiddlewareHost::LimitFarewells() {
  Dideze::RootTransport::s_tiEndOfPatience = Dideze::Time::GetTime() + kFarewellMs;
}

void MiddlewareHost::UseLoginHeap(bool use) { sUsesLoginHeap = use; }

void MiddlewareHost::Poll() {
  if (Clock::IsStepped()) Dideze::Scheduler::SingleThreadDispatch(kDispatchBudgetMs);
}
