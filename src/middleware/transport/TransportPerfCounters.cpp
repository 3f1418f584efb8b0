#include "middleware/transport/TransportPerfCounters.h"

namespace Dideze {
namespace {

constexpr uint32_t kIpAndUdpHeaderSize = 28;

constexpr const char* kNames[] = {
    "bits sent",
    "bits received",
    "packets sent",
    "packets received",
    "packets lost",
    "unreliable packets xmit",
    "reliable packets xmit",
    "reliable packets rexmit",
    "Routed packets xmit",
    "Routed bits xmit",
    "Forwarded packets xmit",
    "Forwarded bits xmit",
};
static_assert(std::size(kNames) == static_cast<size_t>(TransportPerfCounterType::Count));

}  // namespace

TransportPerfCounters::TransportPerfCounters() {
  for (size_t i = 0; i < mCounters.size(); ++i) mCounters[i].SetName(kNames[i]);
}

void TransportPerfCounters::Inc(TransportPerfCounterType type, int32_t value) {
  if (type < Count) (*this)[type].Inc(value);
}

void TransportPerfCounters::CountDatagram(TransportPerfCounterType packets,
                                          TransportPerfCounterType bits, uint32_t size) {
  Inc(packets);
  Inc(bits, (size + kIpAndUdpHeaderSize) * 8);
}

}  // namespace Dideze
