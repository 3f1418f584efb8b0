#pragma once

#include "middleware/base/Containers.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

/// The ping time of a station that has not answered.
inline constexpr uint32_t kUnreached = 0xFFFFFFFF;

/// The URLs of one station, and the back-end connection id that they share. A value.
class StationContactInfo {
 public:
  StationContactInfo() = default;
  explicit StationContactInfo(const qList<StationURL>& urls);

  /// 0 until learnt, and fixed from then on.
  uint32_t GetConnectionID() const { return mConnectionID; }
  bool SetConnectionID(uint32_t id);

  /// Refuses a URL with another station's connection id.
  bool AddURL(const StationURL& url);
  const qList<StationURL>& GetURLs() const { return mURLs; }

  /// With this as the local station: a target behind the same translator is tried at its private
  /// URLs first, any other only at its public ones. A target with no public URL is left alone.
  void SortAndFilterTarget(StationContactInfo& target) const;

 private:
  bool HasAddressOf(const StationURL& url) const;

  uint32_t mConnectionID = 0;
  qList<StationURL> mURLs;
};

/// A station under test, with the URL at which it has answered fastest.
class StationProbe : public StationContactInfo {
 public:
  explicit StationProbe(const StationContactInfo& info) : StationContactInfo(info) {}

  /// Takes in what the network's NAT engine has measured.
  void Update();
  void Reset();

  const StationURL& GetBestURL() const { return mBestURL; }
  uint32_t GetBestPingTime() const { return mBestPingTime; }

 private:
  StationURL mBestURL{""};
  uint32_t mBestPingTime = kUnreached;
};

/// In milliseconds; kUnreached wherever a silent station enters the figure.
struct PingStats {
  uint32_t minimum = 0;
  uint32_t maximum = 0;
  uint32_t average = 0;
  uint32_t median = 0;

  bool operator==(const PingStats&) const = default;
};

/// The stations of one connectivity test. Owned by the job that asked for it.
class StationProbeList : public qList<StationProbe> {
 public:
  void Update();
  void Reset();

  PingStats GetPingStats() const;
  bool EveryoneReached() const { return GetPingStats().maximum != kUnreached; }
};

}  // namespace Dideze
