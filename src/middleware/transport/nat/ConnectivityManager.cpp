#include "middleware/transport/nat/ConnectivityManager.h"

#include "middleware/transport/Network.h"
#include "middleware/transport/nat/NATTraversalEngine.h"

namespace Dideze {

ConnectivityManager* ConnectivityManager::GetInstance() {
  Network* network = Network::GetInstance();
  return network ? network->GetConnectivityManager() : nullptr;
}

bool ConnectivityManager::RegisterConnectivityTester(ConnectivityTester* tester) {
  ScopedCS lock(Network::GetLock());
  if (mTester) return false;
  mTester = tester;
  return true;
}

bool ConnectivityManager::UnregisterConnectivityTester() {
  ScopedCS lock(Network::GetLock());
  return std::exchange(mTester, nullptr) != nullptr;
}

bool ConnectivityManager::HasConnectivityTester() const {
  ScopedCS lock(Network::GetLock());
  return mTester != nullptr;
}

bool ConnectivityManager::ProbeStations(CallContext* context, StationProbeList* stations,
                                        uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  stations->Reset();
  return mTester && mTester->ProbeStations(context, stations, timeoutMs);
}

void ConnectivityManager::InitiateProbes(const StationProbeList& stations) {
  NATTraversalEngine* engine = Network::GetInstance()->GetNATTraversalEngine();
  for (const StationProbe& station : stations) engine->PrepareNATTraversal(station.GetURLs());
}

}  // namespace Dideze
