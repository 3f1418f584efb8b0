#include "middleware/transport/StreamSettings.h"

#include <numeric>

#include "middleware/transport/Network.h"

namespace Dideze {

void StreamBundling::Enable(int32_t delayMs) {
  ScopedCS lock(Network::GetLock());
  mEnabled = true;
  mDelay = delayMs;
  Flush();
}

void StreamBundling::Disable() {
  ScopedCS lock(Network::GetLock());
  *this = {};
}

bool StreamBundling::IsEnabled() const {
  ScopedCS lock(Network::GetLock());
  return mEnabled;
}

void StreamBundling::Flush() {
  ScopedCS lock(Network::GetLock());
  mLastFlushTime = Time::GetTime();
}

Time StreamBundling::GetLastFlushTime() {
  ScopedCS lock(Network::GetLock());
  UpdateFlushTime();
  return mLastFlushTime;
}

void StreamBundling::UpdateFlushTime() {
  const Time now = Time::GetTime();
  if (now - mLastFlushTime > mDelay) mLastFlushTime = now;
}

void StreamSettings::SetKey(std::string_view key) {
  ScopedCS lock(Network::GetLock());
  checksumSeed = std::accumulate(key.begin(), key.end(), uint8_t{0});
}

void StreamSettings::SetKeepAliveTimeout(uint32_t ms) {
  ScopedCS lock(Network::GetLock());
  keepAliveTimeout = ms;
}

void StreamSettings::SetMaxSilenceTime(uint32_t ms) {
  ScopedCS lock(Network::GetLock());
  maxSilenceTime = ms;
}

}  // namespace Dideze
