#include "middleware/session/discovery/SessionDiscoveryTable.h"

#include <cctype>

#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/discovery/LANSessionDiscovery.h"

namespace Dideze {

SessionDiscoveryTable::~SessionDiscoveryTable() {
  for (SessionDiscoveryProtocol* mechanism : std::exchange(mMechanisms, {})) {
    mechanism->TearDown();
    mechanism->AssociateSessionDiscoveryTable(nullptr);
  }
}

SessionDiscoveryTable* SessionDiscoveryTable::GetInstance() {
  return ReplicationLayer::Find(&ReplicationLayer::discoveryTable);
}

void SessionDiscoveryTable::RegisterSessionDiscovery(SessionDiscoveryProtocol* mechanism,
                                                     bool makePrimary) {
  mechanism->AssociateSessionDiscoveryTable(this);
  mMechanisms.push_back(mechanism);
  if (makePrimary) SelectPrimarySessionDiscovery(mechanism);
}

void SessionDiscoveryTable::UnregisterSessionDiscovery(SessionDiscoveryProtocol* mechanism) {
  mechanism->AssociateSessionDiscoveryTable(nullptr);
  std::erase(mMechanisms, mechanism);
  if (mPrimary == mechanism) mPrimary = nullptr;
}

SessionDiscoveryProtocol* SessionDiscoveryTable::GetSessionDiscovery(std::string_view name) const {
  const auto lower = [](unsigned char c) { return std::tolower(c); };
  for (SessionDiscoveryProtocol* mechanism : mMechanisms) {
    const std::string_view type = mechanism->GetType();
    if (std::ranges::equal(type, name, {}, lower, lower)) return mechanism;
  }
  return nullptr;
}

bool SessionDiscoveryTable::SelectPrimarySessionDiscovery(std::string_view name) {
  SessionDiscoveryProtocol* mechanism = GetSessionDiscovery(name);
  if (mechanism) SelectPrimarySessionDiscovery(mechanism);
  return mechanism != nullptr;
}

void SessionDiscoveryTable::TellPrimary(
    void (SessionDiscoveryProtocol::*event)(SessionDescription*)) {
  if (!mPrimary) return;
  mLocalDescription.discoveryType = mPrimary->GetType();
  (mPrimary->*event)(&mLocalDescription);
}

void SessionDiscoveryTable::Create() { TellPrimary(&SessionDiscoveryProtocol::Create); }
void SessionDiscoveryTable::Delete() { TellPrimary(&SessionDiscoveryProtocol::Delete); }

void SessionDiscoveryTable::UpdateDescription() {
  SelectPrimarySessionDiscovery(mLocalDescription.discoveryType);
  if (mPrimary) mPrimary->UpdateDescription(&mLocalDescription);
}

void SessionDiscoveryTable::CollectResults(qList<SessionDescription>* results,
                                           AcceptanceFilter filter) {
  mResults = results;
  mFilter = filter;
}

void SessionDiscoveryTable::AddSessionDescription(const SessionDescription& found) {
  if (!mResults || (mFilter && !mFilter(found))) return;
  if (std::ranges::count(*mResults, found.sessionID, &SessionDescription::sessionID) == 0) {
    mResults->push_back(found);
  }
}

void SessionDiscoveryTable::ReceiveMessage(const Buffer& datagram, const StationURL& from) {
  SessionDiscoveryProtocol* lan = GetSessionDiscovery(LANSessionDiscovery::kType);
  if (lan) lan->ReceiveMessage(datagram, from);
  if (mPrimary && mPrimary != lan) mPrimary->ReceiveMessage(datagram, from);
}

}  // namespace Dideze
