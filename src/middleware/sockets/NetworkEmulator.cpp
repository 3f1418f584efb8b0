#include "middleware/sockets/NetworkEmulator.h"

#include <algorithm>

#include "middleware/base/Platform.h"
#include "middleware/sockets/EmulationDevice.h"

namespace Dideze {
namespace {

uint32_t TransmissionTime(uint32_t bytes, uint32_t bitsPerSecond) {
  if (bitsPerSecond == 0 || bitsPerSecond == EmulationDevice::kUnlimitedBandwidth) return 0;
  return bytes * 8 * Time::kFrequency / bitsPerSecond;
}

}  // namespace

void NetworkEmulator::Queue(Datagram datagram) {
  const Time departure = std::max(mLinkFreeTime, Time::GetTime());
  mLinkFreeTime =
      departure + TransmissionTime(datagram.buffer->GetContentSize(), mDevice->GetBandwidth());
  mVirtualModem.emplace(departure, std::move(datagram));
}

std::optional<Datagram> NetworkEmulator::Dequeue() {
  const Time now = Time::GetTime();
  while (auto sent = TakeDue(mVirtualModem, now)) EnterInternet(std::move(*sent), now);
  return TakeDue(mVirtualInternet, now);
}

std::optional<Datagram> NetworkEmulator::TakeDue(TimedQueue& queue, Time now) {
  if (queue.empty() || queue.begin()->first > now) return std::nullopt;
  return std::move(queue.extract(queue.begin()).mapped());
}

void NetworkEmulator::EnterInternet(Datagram datagram, Time now) {
  if (Platform::GetRealRandomNumber(1.0f) < mDevice->GetPacketDropProbability()) return;
  Time arrival = now + mDevice->GetLatency();
  if (const uint32_t jitter = mDevice->GetJitter()) arrival += Platform::GetRandomNumber(jitter);
  mVirtualInternet.emplace(arrival, std::move(datagram));
}

}  // namespace Dideze
