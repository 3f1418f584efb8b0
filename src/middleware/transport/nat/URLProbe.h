#pragma once

#include "middleware/base/Time.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {

/// What the NAT engine knows of one URL that it probes.
struct URLProbe {
  static constexpr int32_t kMaxUnansweredProbes = 10;
  static constexpr int64_t kRefreshIntervalMs = 60000;
  /// Some routers close a way that is out of use after 30 seconds.
  static constexpr int64_t kWayIsOpenMs = 20000;

  /// Notes traffic from the target; `sent` is the time echoed by a reply, or 0.
  void Update(const StationURL& from, Time sent);
  bool UpdateIsNeeded(Time now) const;
  bool IsExpired(Time now) const { return now > expiry; }
  /// Whether it is of no more use to a new attempt to connect: nobody has answered, or the way may
  /// have closed since.
  bool IsSpent(Time now) const;

  StationURL url;  ///< As requested, but with the port from which the target's traffic comes.
  Time expiry;
  bool relayRequested = false;  ///< The relay has yet to ask the target to probe back.
  uint32_t pingTime = kUnreached;
  Time lastUpdate;
  int32_t probesSent = 0;
};

class URLProbeList : public qList<URLProbe> {
 public:
  /// Matches the address and the back-end connection id, since translators change ports.
  URLProbe* FindProbe(const StationURL& url);
  bool UpdateProbe(const StationURL& from, Time sent);
};

}  // namespace Dideze
