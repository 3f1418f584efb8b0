#include "middleware/transport/nat/URLProbe.h"

namespace Dideze {

void URLProbe::Update(const StationURL& from, Time sent) {
  url.SetPortNumber(from.GetPortNumber());
  lastUpdate = Time::GetTime();
  if (!sent.IsZero()) pingTime = lastUpdate - sent;
}

bool URLProbe::UpdateIsNeeded(Time now) const {
  return pingTime == kUnreached ? probesSent < kMaxUnansweredProbes
                                : now - lastUpdate > kRefreshIntervalMs;
}

bool URLProbe::IsSpent(Time now) const {
  return pingTime == kUnreached ? probesSent >= kMaxUnansweredProbes
                                : now - lastUpdate > kWayIsOpenMs;
}

URLProbe* URLProbeList::FindProbe(const StationURL& url) {
  for (URLProbe& probe : *this) {
    if (probe.url.GetInetAddress().GetAddress() == url.GetInetAddress().GetAddress() &&
        probe.url.GetBackEndConnectionID() == url.GetBackEndConnectionID()) {
      return &probe;
    }
  }
  return nullptr;
}

bool URLProbeList::UpdateProbe(const StationURL& from, Time sent) {
  URLProbe* probe = FindProbe(from);
  if (probe) probe->Update(from, sent);
  return probe != nullptr;
}

}  // namespace Dideze
