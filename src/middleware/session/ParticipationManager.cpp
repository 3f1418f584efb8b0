#include "middleware/session/ParticipationManager.h"

#include "middleware/rmc/Codec.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {

void ParticipationManager::AddPretendantURL(const EndPoint* endPoint, qList<StationURL> urls) {
  m_lstPretendants.push_back({endPoint, std::move(urls)});
}

void ParticipationManager::RemovePretendantURL(const EndPoint* endPoint) {
  m_lstPretendants.remove_if([=](const Pretendant& entry) { return entry.endPoint == endPoint; });
}

void ParticipationManager::PrepareParticipantsMessage(Message& message) const {
  message << static_cast<uint32_t>(m_lstPretendants.size());
  for (const Pretendant& entry : m_lstPretendants) AddValues(message, entry.urls);
}

bool ParticipationManager::ExtractStationProbeList(Message& message, StationProbeList* probes) {
  qList<qList<StationURL>> stations;
  if (!ExtractValues(message, stations)) return false;
  for (const qList<StationURL>& urls : stations) probes->emplace_back(StationContactInfo(urls));
  return true;
}

}  // namespace Dideze
