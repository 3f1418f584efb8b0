#include "middleware/session/SessionDataSets.h"

#include "middleware/objects/operations/DOOperation.h"
#include "middleware/session/discovery/SessionDiscoveryTable.h"

namespace Dideze {
namespace {

/// The room for a name, with its terminator.
constexpr uint32_t kNameSize = 128;

String CutToName(const String& text) { return text.Str().substr(0, kNameSize - 1); }

SessionDescription& LocalDescription() {
  return SessionDiscoveryTable::GetInstance()->GetLocalSessionDescription();
}

}  // namespace

void SharedSessionDescription::PullSharedSessionDescription() {
  const SessionDescription& description = LocalDescription();
  mAttributes = description.StreamAttributesOut();
  mDiscoveryContext = CutToName(description.discoveryContext);
  mDiscoveryType = CutToName(description.discoveryType);
}

void SharedSessionDescription::PushSharedSessionDescription() const {
  SessionDescription& description = LocalDescription();
  description.StreamAttributesIn(mAttributes);
  description.discoveryContext = mDiscoveryContext;
  description.discoveryType = mDiscoveryType;
}

void SharedSessionDescription::Add(Message& message) const {
  message.AppendString(mAttributes, SessionDescription::kAttributeTextSize);
  message.AppendString(mDiscoveryContext, kNameSize);
  message.AppendString(mDiscoveryType, kNameSize);
}

void SharedSessionDescription::Extract(Message& message) {
  message.ExtractString(&mAttributes, SessionDescription::kAttributeTextSize);
  message.ExtractString(&mDiscoveryContext, kNameSize);
  message.ExtractString(&mDiscoveryType, kNameSize);
}

void SharedSessionDescription::OperationEnd(DOOperation* operation) {
  if (operation->GetType() == OperationType::UpdateDataSet ||
      operation->GetType() == OperationType::AddToStore) {
    PushSharedSessionDescription();
  }
}

void SessionInfo::SetName(const String& name) { mName = CutToName(name); }

void SessionInfo::Add(Message& message) const {
  AddValues(message, m_dohRootMulticastGroup);
  message.AppendString(mName, kNameSize);
  message << m_uiSessionID;
}

void SessionInfo::Extract(Message& message) {
  ExtractValues(message, m_dohRootMulticastGroup);
  message.ExtractString(&mName, kNameSize);
  message >> m_uiSessionID;
}

}  // namespace Dideze
