#include "platform/net/NativeSocket.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <optional>

namespace platform {
namespace {

sockaddr_in ToRecord(const SocketAddress& from) {
  return {.sin_family = AF_INET, .sin_port = htons(from.port), .sin_addr = {htonl(from.address)}};
}

sockaddr* Generic(sockaddr_in& record) { return reinterpret_cast<sockaddr*>(&record); }

/// One datagram's peer, bytes and, in the control data, the machine's own address.
class DatagramMessage {
 public:
  DatagramMessage(void* bytes, size_t size) : mBytes{bytes, size} {
    mHeader.msg_name = &peer;
    mHeader.msg_namelen = sizeof peer;
    mHeader.msg_iov = &mBytes;
    mHeader.msg_iovlen = 1;
  }

  msghdr* ForReceiving() {
    mHeader.msg_control = mControl.data();
    mHeader.msg_controllen = mControl.size();
    return &mHeader;
  }

  std::optional<uint32_t> OwnAddress() {
    for (cmsghdr* part = CMSG_FIRSTHDR(&mHeader); part; part = CMSG_NXTHDR(&mHeader, part)) {
      if (part->cmsg_level != IPPROTO_IP || part->cmsg_type != IP_PKTINFO) continue;
      in_pktinfo info;
      std::memcpy(&info, CMSG_DATA(part), sizeof info);
      return ntohl(info.ipi_spec_dst.s_addr);
    }
    return std::nullopt;
  }

  msghdr* ForSendingFrom(uint32_t address) {
    cmsghdr* part = CMSG_FIRSTHDR(ForReceiving());
    part->cmsg_level = IPPROTO_IP;
    part->cmsg_type = IP_PKTINFO;
    part->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
    const in_pktinfo info{.ipi_spec_dst = {htonl(address)}};
    std::memcpy(CMSG_DATA(part), &info, sizeof info);
    return &mHeader;
  }

  sockaddr_in peer{};

 private:
  iovec mBytes;
  msghdr mHeader{};
  alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(in_pktinfo))> mControl{};
};

NativeSocket::Transfer ToTransfer(ssize_t result) {
  using enum NativeSocket::Status;
  if (result >= 0) return {Done, static_cast<uint32_t>(result)};
  return {errno == EAGAIN || errno == EINTR ? WouldBlock : Failed};
}

}  // namespace

bool NativeSocket::Open(Kind kind) {
  Close();
  const int type = kind == Kind::Datagram ? SOCK_DGRAM : SOCK_STREAM;
  mDescriptor = socket(AF_INET, type | SOCK_CLOEXEC, 0);
  const int wanted = kind == Kind::Datagram;
  if (wanted) setsockopt(mDescriptor, IPPROTO_IP, IP_PKTINFO, &wanted, sizeof wanted);
  return mDescriptor >= 0;
}

void NativeSocket::Close() {
  if (mDescriptor >= 0) close(mDescriptor);
  mDescriptor = -1;
  mOwnAddresses.clear();
}

bool NativeSocket::SetNonBlocking() {
  const int flags = fcntl(mDescriptor, F_GETFL);
  return flags >= 0 && fcntl(mDescriptor, F_SETFL, flags | O_NONBLOCK) >= 0;
}

bool NativeSocket::SetBroadcast(bool allowed) {
  const int value = allowed;
  return setsockopt(mDescriptor, SOL_SOCKET, SO_BROADCAST, &value, sizeof value) == 0;
}

bool NativeSocket::Bind(uint16_t port, uint32_t address) {
  sockaddr_in record = ToRecord({address, port});
  return bind(mDescriptor, Generic(record), sizeof record) == 0;
}

uint16_t NativeSocket::BoundPort() const {
  sockaddr_in record{};
  socklen_t size = sizeof record;
  return getsockname(mDescriptor, Generic(record), &size) == 0 ? ntohs(record.sin_port) : 0;
}

NativeSocket::Status NativeSocket::Connect(const SocketAddress& peer) {
  sockaddr_in record = ToRecord(peer);
  if (connect(mDescriptor, Generic(record), sizeof record) == 0) return Status::Done;
  return errno == EINPROGRESS ? Status::InProgress : Status::Failed;
}

NativeSocket::Transfer NativeSocket::Send(std::span<const uint8_t> data) {
  return ToTransfer(send(mDescriptor, data.data(), data.size(), MSG_NOSIGNAL));
}

NativeSocket::Transfer NativeSocket::SendTo(std::span<const uint8_t> data,
                                            const SocketAddress& to) {
  if (const auto known = mOwnAddresses.find(to); known != mOwnAddresses.end()) {
    DatagramMessage message(const_cast<uint8_t*>(data.data()), data.size());
    message.peer = ToRecord(to);
    const Transfer transfer =
        ToTransfer(sendmsg(mDescriptor, message.ForSendingFrom(known->second), MSG_NOSIGNAL));
    if (transfer.status != Status::Failed) return transfer;
    // The machine may have lost that address.
    mOwnAddresses.erase(known);
  }
  sockaddr_in record = ToRecord(to);
  return ToTransfer(
      sendto(mDescriptor, data.data(), data.size(), MSG_NOSIGNAL, Generic(record), sizeof record));
}

NativeSocket::Transfer NativeSocket::Receive(std::span<uint8_t> space) {
  return ToTransfer(recv(mDescriptor, space.data(), space.size(), 0));
}

NativeSocket::Transfer NativeSocket::ReceiveFrom(std::span<uint8_t> space, SocketAddress& from) {
  DatagramMessage message(space.data(), space.size());
  const Transfer transfer = ToTransfer(recvmsg(mDescriptor, message.ForReceiving(), 0));
  if (transfer.status != Status::Done) return transfer;
  from = {ntohl(message.peer.sin_addr.s_addr), ntohs(message.peer.sin_port)};
  if (const auto own = message.OwnAddress()) {
    // Whoever forges senders can have no more than this, and those who still write are noted again.
    if (mOwnAddresses.size() == kMaxPeers && !mOwnAddresses.contains(from)) mOwnAddresses.clear();
    mOwnAddresses[from] = *own;
  }
  return transfer;
}

bool NativeSocket::Poll(std::span<Wait> waits, int timeoutMs) {
  const size_t count = std::min(waits.size(), kMaxWaits);
  std::array<pollfd, kMaxWaits> records{};
  for (size_t i = 0; i < count; ++i) {
    records[i].fd = waits[i].socket->mDescriptor;
    records[i].events = waits[i].forWriting ? POLLOUT : POLLIN;
  }
  if (poll(records.data(), count, timeoutMs) <= 0) return false;
  for (size_t i = 0; i < count; ++i) waits[i].ready = records[i].revents != 0;
  return true;
}

int NativeSocket::LastError() { return errno; }

}  // namespace platform
