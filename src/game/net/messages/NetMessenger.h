#pragma once

#include <atomic>
#include <functional>
#include <map>

#include "engine/system/CriticalSection.h"
#include "game/net/messages/NetMessage.h"

/// Turns net messages into frames, a code and then the payload, and frames that have arrived back
/// into messages, which it dispatches once a frame. Whatever is damaged, or comes from a machine
/// that may not send it, ends here. Owned by Net.
class NetMessenger {
 public:
  /// A frame's length travels in 16 bits.
  static constexpr size_t kMaxFrameBytes = 0xffff;

  struct Envelope {
    uint32_t machine = 0;  ///< The one that it goes to, or that it came from.
    NetBlob frame;
    uint32_t stamp = 0;  ///< Orders a machine's unreliable frames; 0 for a reliable one.
    bool voice = false;
  };

  using Carrier = std::function<void(const Envelope&)>;

  /// The payload bytes of one second, which are counted after {set_bandwidth_logging TRUE}.
  struct Traffic {
    size_t incomingBytes = 0;
    size_t outgoingBytes = 0;
  };

  NetMessenger();
  ~NetMessenger();

  /// What takes frames to other machines.
  void SetCarrier(Carrier carrier) { mCarrier = std::move(carrier); }
  void DeliverMsg(uint32_t machine, const NetMessage& msg, PacketType type);

  /// A session begins: forgets the last one, and lets frames through. Safe on any thread.
  void Open();
  /// Queues a frame, unless a later one has overtaken it. Safe on any thread.
  void Receive(Envelope envelope);
  void Poll();
  /// The machine whose message is being dispatched.
  uint32_t LastSender() const { return mLastSender; }

  /// These discard all frames, or those of one machine, until the next Open.
  void FlushMessages();
  void FlushClientMessages(uint32_t machine);

  void SetBandwidthLogging(bool on) { mLogging = on; }

 private:
  uint32_t NextStamp();
  bool IsStale(const Envelope& envelope);
  bool Accepts(uint32_t machine);
  void DispatchReceivedMessages();
  void DispatchMsg(uint32_t sender, std::span<const uint8_t> frame);

  Carrier mCarrier;
  uint32_t mLastStamp = 0;
  uint32_t mLastSender = 0;

  bool mLogging = false;
  Traffic mTraffic;
  int64_t mTrafficStartMs = 0;

  CriticalSection mLock;  ///< Guards all below.
  std::vector<Envelope> mReceived;
  std::map<uint32_t, uint32_t> mNewestStamps;  ///< By machine.
  std::vector<uint32_t> mFlushedMachines;
  bool mRefusing = true;
  std::atomic<int> mSessionCount = 0;
};

extern NetMessenger* TheNetMessenger;
