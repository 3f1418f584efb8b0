#pragma once

#include "middleware/sockets/IOCompletionNotifier.h"
#include "middleware/sockets/NetworkEmulator.h"
#include "middleware/sockets/Socket.h"
#include "middleware/transport/packet/PacketIn.h"
#include "middleware/transport/packet/PacketOut.h"
#include "middleware/transport/packet/PacketQueue.h"

namespace Dideze {

class RootTransport;

/// The socket of one local port. It packs queued packets into datagrams and splits those that it
/// receives, with one send and one receive under way at a time. The transport owns it and guards it
/// with the network lock.
class QueuingSocket : public Socket {
 public:
  QueuingSocket(IOCompletionNotifier* notifier, uint32_t type, RootTransport* transport);
  ~QueuingSocket();

  /// Opens the socket, binds it (0 for any port) and posts the first receive.
  bool Listen(uint16_t port);
  uint16_t GetPort() const { return GetAddress().GetPortNumber(); }

  void AddListener() { ++mListenerCount; }
  /// False when that was the last.
  bool RemoveListener() { return --mListenerCount != 0; }

  /// Takes the head of the queue, and every later packet that can go with it. Null when the head
  /// exceeds `mtu`, in which case it is logged and dropped.
  Ref<Buffer> CreateBufferFromPacketQueue(PacketQueue<PacketOut>* queue, uint32_t mtu);
  /// Queues the datagram's packets up to the first bad one, and returns their number.
  uint32_t FillPacketQueueFromBuffer(Buffer* datagram, const InetAddress& from,
                                     PacketQueue<PacketIn>* queue);

  bool IsSending() const { return static_cast<bool>(mSendBuffer); }
  bool Send(Datagram datagram);
  /// Hands the datagram to the outgoing emulator instead, from which Flush sends the next one due.
  void Queue(Datagram datagram) { mOutgoingEmulator.Queue(std::move(datagram)); }
  bool Flush();
  /// Collects the send if it is complete. A datagram that failed is simply gone.
  void CompleteSend();

  /// Collects the receive if it is complete, and posts the next. Nothing comes of one that failed
  /// or was empty.
  std::optional<Datagram> CompleteBufferRecv();
  NetworkEmulator& GetIncomingEmulator() { return mIncomingEmulator; }

 private:
  static void AppendFollowers(Ref<PacketOut> last, PacketQueue<PacketOut>* queue, uint32_t mtu,
                              ByteStream* datagram);
  void PostReceive();

  IOCompletionNotifier* mNotifier;
  RootTransport* mTransport;
  IOCompletionContext* mSendContext;
  IOCompletionContext* mReceiveContext;
  Ref<Buffer> mSendBuffer;
  Ref<Buffer> mReceiveBuffer;
  uint32_t mListenerCount = 1;
  NetworkEmulator mOutgoingEmulator;
  NetworkEmulator mIncomingEmulator;
};

}  // namespace Dideze
