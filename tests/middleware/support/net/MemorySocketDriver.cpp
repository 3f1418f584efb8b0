#include "middleware/support/net/MemorySocketDriver.h"

#include <algorithm>

#include "middleware/sockets/Socket.h"

namespace Dideze {

class MemorySocketDriver::MemorySocket : public SocketDriver::Socket {
 public:
  explicit MemorySocket(MemorySocketDriver& network) : mNetwork(network) {}
  ~MemorySocket() override { MemorySocket::Close(); }

  bool Open(TrafficType type) override { return type == TrafficType::Datagram; }
  void Close() override { mNetwork.mInboxes.erase(std::exchange(mPort, 0)); }

  bool Bind(uint16_t port) override {
    if (!mNetwork.mInboxes.try_emplace(port).second) return false;
    mPort = port;
    return true;
  }

  bool IsReadable() const {
    const auto& inbox = mNetwork.mInboxes.at(mPort);
    return !inbox.empty() && inbox.begin()->first <= Time::GetTime();
  }

  Transfer RecvFrom(std::span<uint8_t> space, InetAddress& from) override {
    if (!IsReadable()) return {Result::WouldBlock};
    auto& inbox = mNetwork.mInboxes.at(mPort);
    const Datagram datagram = std::move(inbox.extract(inbox.begin()).mapped());
    const uint32_t size = std::min(space.size(), datagram.bytes.size());
    std::copy_n(datagram.bytes.begin(), size, space.begin());
    from = {datagram.from.GetAddress(), datagram.from.GetPortNumber()};
    return {Result::Done, size};
  }

  Transfer SendTo(std::span<const uint8_t> data, const InetAddress& to) override {
    using Address = Dideze::InetAddress;
    if (mNetwork.mSendsBlocked) return {Result::WouldBlock};
    const uint32_t source = to.address == Address::kBroadcast ? Address::kLoopback : to.address;
    mNetwork.Transmit({{source, mPort}, {to.address, to.port}, {data.begin(), data.end()}});
    return {Result::Done, static_cast<uint32_t>(data.size())};
  }

  Result Connect(const InetAddress&) override { return Result::Failed; }
  Transfer Recv(std::span<uint8_t>) override { return {Result::Failed}; }
  Transfer Send(std::span<const uint8_t>) override { return {Result::Failed}; }

 private:
  MemorySocketDriver& mNetwork;
  uint16_t mPort = 0;
};

MemorySocketDriver::MemorySocketDriver() { Dideze::Socket::SetDriver(this); }

MemorySocketDriver::~MemorySocketDriver() { Dideze::Socket::SetDriver(nullptr); }

std::unique_ptr<SocketDriver::Socket> MemorySocketDriver::Create() {
  return std::make_unique<MemorySocket>(*this);
}

bool MemorySocketDriver::Poll(std::span<PollInfo> entries, uint32_t /*timeoutMs*/) {
  for (PollInfo& entry : entries) {
    entry.ready =
        entry.forWriting ? !mSendsBlocked : static_cast<MemorySocket*>(entry.socket)->IsReadable();
  }
  return std::ranges::any_of(entries, &PollInfo::ready);
}

void MemorySocketDriver::Transmit(Datagram datagram) {
  if ((mTap && !mTap(datagram)) || Chance(mConditions.loss)) return;
  for (int copies = Chance(mConditions.duplication) ? 2 : 1; copies > 0; --copies) {
    const uint32_t extra = Chance(mConditions.reordering) ? 1 + mRandom() % kMaxExtraDelayMs : 0;
    Deliver(datagram, mConditions.latencyMs + extra);
  }
}

void MemorySocketDriver::Deliver(Datagram datagram, uint32_t delayMs) {
  const auto inbox = mInboxes.find(datagram.to.GetPortNumber());
  if (inbox != mInboxes.end())
    inbox->second.emplace(Time::GetTime() + delayMs, std::move(datagram));
}

bool MemorySocketDriver::Chance(double share) { return mRandom() < share * (mRandom.max() + 1.0); }

}  // namespace Dideze
