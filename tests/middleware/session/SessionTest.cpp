#include "middleware/session/SessionTest.h"

#include <unistd.h>

#include "middleware/base/MemoryManager.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"
#include "middleware/sockets/Socket.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constinit DDLDeclarations g_ddlLamps{DDLDeclarations::kUserSet, [] {
                                       Lamp::InitDOClass(DDLDeclarations::ReserveClassIDs(1));
                                       g_hdoPorch.Init(Lamp::s_uiClassID);
                                     }};

class LoopbackAdapter : public TransportAdapter {
  bool GetLocalURLs(qList<StationURL>* urls) override {
    urls->push_back(SessionTest::URLOf(0));
    return true;
  }
};

}  // namespace

void Lamp::Declare(DOClass& lamp) {
  lamp.Describe("Lamp", DOClass::kGlobal);
  lamp.DeclareDataSet<&Lamp::light>("Light");
  lamp.DeclareDataSet<&Lamp::mKind>("Kind");
  lamp.DeclareMethod<&Lamp::Knock>("Knock");
  lamp.DeclareMethod<&Lamp::Linger>("Linger");
}

Lamp* Lamp::Find(DOHandle handle) {
  const RefTemplate<Lamp> lamp(handle);
  return lamp && lamp->HasMainReference() ? lamp.Get() : nullptr;
}

DOHandle Lamp::Make(int32_t level, bool survivesStation) {
  Lamp* lamp = Create(0);
  if (!lamp) return {};
  lamp->light.level = level;
  lamp->mKind.level = survivesStation ? kSurvivor : 0;
  lamp->Publish();
  return lamp->GetHandle();
}

void Lamp::SetLevel(int32_t level) {
  light.level = level;
  Update(light);
}

int32_t Lamp::Linger() {
  CallMethodOperation* call = GetCurrentCall();
  if (call->GetAttemptCount() < 3) call->PostponeOperation(100);
  return call->GetAttemptCount();
}

void InitTestClasses() {
  ProcessAuthentication::SetTitle("Lamps");
  g_ddlLamps.RegisterIfRequired();
}

void CreatePorch() { Lamp::CreateWellKnown(g_hdoPorch)->Publish(); }

SessionTest::SessionTest() {
  MemoryManager::SetMemoryFunctions(std::malloc, std::free);
  // Tests that run side by side search apart, so that none takes over the port of another's dead
  // station.
  const auto firstPort = static_cast<uint16_t>(10'000 + getpid() % 600 * 32);
  Socket::SetPortSearchRange({firstPort, static_cast<uint16_t>(firstPort + 1000)});
  RootTransport::s_uiWellKnownPortNumber = 0;
  LANSessionDiscovery::s_ui16DefaultPort = 0;
  LANSessionDiscovery::BroadcastAddressSetting().SetValue("127.0.0.1");
  mLog.Allow(kPortTaken);
  Session::RegisterWellKnownDOsFactory(CreatePorch);
}

void SessionTest::StartFacade() {
  static LoopbackAdapter sAdapter;
  sFacade.emplace(InitTestClasses);
  Network::RegisterTransportAdapter(&sAdapter);
}

uint16_t SessionTest::ListeningPort() {
  uint16_t port = 0;
  ObjDupProtocol::GetInstance()->IsListening(&port);
  return port;
}

StationURL SessionTest::URLOf(uint16_t port) {
  return StationURL(InetAddress(InetAddress::kLoopback, port));
}

}  // namespace Dideze
