#include "middleware/transport/nat/StationProbe.h"

#include <algorithm>
#include <numeric>

#include "middleware/transport/Network.h"
#include "middleware/transport/nat/NATTraversalEngine.h"

namespace Dideze {
namespace {

uint32_t Median(const std::vector<uint32_t>& sorted) {
  const size_t middle = sorted.size() / 2;
  if (sorted.size() % 2 != 0 || sorted[middle] == kUnreached) return sorted[middle];
  return std::midpoint(sorted[middle - 1], sorted[middle]);
}

}  // namespace

StationContactInfo::StationContactInfo(const qList<StationURL>& urls) {
  for (const StationURL& url : urls) AddURL(url);
}

bool StationContactInfo::SetConnectionID(uint32_t id) {
  if (mConnectionID != 0 && mConnectionID != id) return false;
  mConnectionID = id;
  return true;
}

bool StationContactInfo::AddURL(const StationURL& url) {
  const uint32_t id = url.GetBackEndConnectionID();
  if (id != 0 && !SetConnectionID(id)) return false;
  mURLs.push_back(url);
  return true;
}

bool StationContactInfo::HasAddressOf(const StationURL& url) const {
  return std::ranges::count(mURLs, url.GetAddress(), &StationURL::GetAddress) != 0;
}

void StationContactInfo::SortAndFilterTarget(StationContactInfo& target) const {
  qList<StationURL> privateURLs, publicURLs;
  for (const StationURL& url : target.mURLs) {
    (url.IsPublic() ? publicURLs : privateURLs).push_back(url);
  }
  if (publicURLs.empty()) return;
  if (std::ranges::any_of(publicURLs, [this](const auto& url) { return HasAddressOf(url); })) {
    publicURLs.splice(publicURLs.begin(), privateURLs);
  }
  target.mURLs = std::move(publicURLs);
}

void StationProbe::Update() {
  NATTraversalEngine* engine = Network::GetInstance()->GetNATTraversalEngine();
  for (const StationURL& url : GetURLs()) {
    const uint32_t pingTime = engine->GetURLPingTime(url);
    if (pingTime >= mBestPingTime) continue;
    mBestPingTime = pingTime;
    if (!engine->GetUpdatedURL(url, &mBestURL)) mBestURL = url;
  }
}

void StationProbe::Reset() {
  mBestURL.SetURL("");
  mBestPingTime = kUnreached;
}

void StationProbeList::Update() {
  for (StationProbe& station : *this) station.Update();
}

void StationProbeList::Reset() {
  for (StationProbe& station : *this) station.Reset();
}

PingStats StationProbeList::GetPingStats() const {
  if (empty()) return {};
  std::vector<uint32_t> pings;
  for (const StationProbe& station : *this) pings.push_back(station.GetBestPingTime());
  std::ranges::sort(pings);
  const uint32_t average = std::accumulate(pings.begin(), pings.end(), uint64_t{0}) / pings.size();
  return {.minimum = pings.front(),
          .maximum = pings.back(),
          .average = pings.back() == kUnreached ? kUnreached : average,
          .median = Median(pings)};
}

}  // namespace Dideze
