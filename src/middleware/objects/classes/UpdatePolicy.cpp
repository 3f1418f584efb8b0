#include "middleware/objects/classes/UpdatePolicy.h"

#include <algorithm>

#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

uint8_t UpdateProtocol::GetCommunicationFlags(DataSetRef) const { return EndPoint::kReliable; }

void UpdatePolicy::AddFilter(std::unique_ptr<GlobalUpdateFilter> filter) {
  mGlobalFilters.push_back(std::move(filter));
}

void UpdatePolicy::AddFilter(std::unique_ptr<StationUpdateFilter> filter) {
  mStationFilters.push_back(std::move(filter));
}

void UpdatePolicy::Update(DataSetRef data, Time time) {
  ++mUpdateCounter;
  const auto agrees = [&](const auto& filter) { return filter->UpdateRequired(data, time); };
  if (!std::ranges::all_of(mGlobalFilters, agrees)) return;

  const bool special = mProtocol->UsesSpecialInnerUpdateLoop();
  const uint32_t served =
      special ? mProtocol->SpecialInnerUpdateLoop(data, time) : SendToRecipients(data, time);
  if (served == 0 && !special) return;
  for (const auto& filter : mGlobalFilters) filter->UpdateSent(data, time, served);
}

uint32_t UpdatePolicy::SendToRecipients(DataSetRef data, Time time) {
  for (const auto& filter : mStationFilters) filter->SetStamp(mUpdateCounter);
  Selection recipients;
  uint32_t count = 0;
  for (const auto& [handle, station] : data.object.GetDuplicationSet()) {
    if (ChooseRecipient(data, time, static_cast<StationBase&>(*station)))
      count += recipients.Add(station);
  }
  if (count > 0) {
    DuplicatedObject::SendToSomeDuplicas(recipients, *CreateUpdateMessage(data, time),
                                         mProtocol->GetCommunicationFlags(data));
  }
  return count;
}

// Every filter is asked, since filters may keep track of what they have seen.
bool UpdatePolicy::ChooseRecipient(DataSetRef data, Time time, StationBase& station) {
  bool chosen = true;
  for (const auto& filter : mStationFilters) chosen &= filter->UpdateRequired(data, time, station);
  if (!chosen) return false;
  for (const auto& filter : mStationFilters) filter->UpdateSent(data, time, station);
  return true;
}

std::unique_ptr<Message> UpdatePolicy::CreateUpdateMessage(DataSetRef data, Time time) {
  auto message = ObjectMessages::CreateUpdateMessage(data.object.GetHandle(), data.index);
  mProtocol->AddToMessage(data, time, *message, false);
  return message;
}

bool UpdatePolicy::ExtractFromUpdateMessage(DataSetRef data, Message& message) {
  return mProtocol->ExtractFromMessage(data, message, false);
}

void UpdatePolicy::AddToDiscoveryMessage(DataSetRef data, StationBase& target, Message& message) {
  const Time time = Time::GetSessionTime();
  const bool present = std::ranges::all_of(mStationFilters, [&](const auto& filter) {
    return filter->UpdateRequired(data, time, target);
  });
  message << present;
  if (!present) return;
  mProtocol->AddToMessage(data, time, message, true);
  for (const auto& filter : mStationFilters) filter->UpdateSent(data, time, target);
}

void UpdatePolicy::ExtractFromDiscoveryMessage(DataSetRef data, Message& message) {
  if (message.Get<bool>()) mProtocol->ExtractFromMessage(data, message, true);
}

void UpdatePolicy::SkipInDiscoveryMessage(DataSetRef data, Message& message) {
  if (message.Get<bool>()) mProtocol->SkipInMessage(data, message);
}

}  // namespace Dideze
