#include "middleware/session/StationDataSets.h"

#include "middleware/session/Station.h"
#include "middleware/transport/Network.h"

namespace Dideze {

String ConnectionInfo::GetURL(int slot) const {
  return slot >= 0 && slot < kURLSlots ? String(m_strStationURLs[slot].Str()) : String();
}

void ConnectionInfo::SetURL(int slot, String url) {
  if (slot >= 0 && slot < kURLSlots) m_strStationURLs[slot] = std::move(url);
}

void ConnectionInfo::AddURL(const StationURL& url) {
  for (String& slot : m_strStationURLs) {
    if (slot.IsEmpty()) {
      slot = url.GetURL();
      return;
    }
    const StationURL listed(slot);
    if (listed.GetURLType() == url.GetURLType() &&
        listed.GetInetAddress() == url.GetInetAddress()) {
      return;
    }
  }
  // A machine may be on many networks, but players elsewhere reach only its public address.
  if (url.IsPublic()) m_strStationURLs.back() = url.GetURL();
}

void ConnectionInfo::Add(Message& message) const {
  message << m_bURLInitialized;
  for (const String& url : m_strStationURLs) AddValues(message, url);
  AddValues(message, m_uiInputBandwidth, m_uiInputLatency, m_uiOutputBandwidth, m_uiOutputLatency);
}

void ConnectionInfo::Extract(Message& message) {
  message >> m_bURLInitialized;
  for (String& url : m_strStationURLs) ExtractValues(message, url);
  ExtractValues(message, m_uiInputBandwidth, m_uiInputLatency, m_uiOutputBandwidth,
                m_uiOutputLatency);
}

void StationInfo::InitMachineUniqueID() {
  qList<StationURL> urls;
  if (Network::GetTransportAdapter()->GetLocalURLs(&urls) && !urls.empty()) {
    m_uiMachineUID = urls.front().GetInetAddress().GetAddress();
  }
}

bool StationState::ValidateTransition(StationBase::_State from, StationBase::_State to) {
  switch (from) {
    using enum StationBase::_State;
    case Unset:
      return true;
    case Joining:
      return to == Joining || to == Participating || to == Faulty;
    case Creating:
      return to == Creating || to == Participating;
    case Participating:
      return to == Participating || to == Leaving || to == Faulty;
    case Leaving:
      return to == Leaving || to == Faulty;
    default:
      return to == from;
  }
}

void StationState::OperationEnd(DOOperation* operation) {
  if (operation->GetType() != OperationType::UpdateDataSet) return;
  if (!ValidateTransition(mStateBefore, m_ui16State)) m_ui16State = mStateBefore;
  if (m_ui16State == StationBase::Faulty) {
    Station::InitiateFaultProcessingForStation(operation->GetTargetHandle(),
                                               Station::kFaultReported);
  }
}

}  // namespace Dideze
