#pragma once

#include "game/net/messages/NetPayload.h"
#include "game/net/messages/PacketType.h"

class TextStream;

/// What one machine of a session sends to another: a plain record that declares its payload, says
/// who may send it, and acts when it arrives. The sender builds one on its stack.
///
///   struct CheerMsg : NetMessage {
///     NET_MESSAGE(CheerMsg, AsByte(player), text)
///     CheerMsg(int player, String text) : player(player), text(std::move(text)) {}
///     bool IsAllowedFrom(uint32_t machine) const override;
///     void Dispatch() override;
///
///     int player = 0;
///     String text;
///   };
///
/// Every machine registers the class, in the same order, with TheNetMessageFactory.
class NetMessage {
 public:
  virtual ~NetMessage() = default;

  virtual const char* Name() const = 0;
  /// The first byte of its frame.
  uint8_t ByteCode() const;

  virtual void Save(BinStream& out) const = 0;
  virtual void Load(BinStream& in) = 0;

  /// Asked once the message has loaded. One that is not allowed is dropped. Without a rule of its
  /// own, it may come from any machine that has a player in the session.
  virtual bool IsAllowedFrom(uint32_t machine) const;
  /// Acts on the receiving machine, on the main thread.
  virtual void Dispatch() = 0;

  virtual bool VoiceData() const { return false; }
  virtual void Print(TextStream&) const {}
};

/// Names a message and lists its payload in order. See NetPayload.h for the encodings.
#define NET_MESSAGE(Class, ...)                       \
  static constexpr char kName[] = #Class;             \
  Class() = default;                                  \
  const char* Name() const override { return kName; } \
  void Save(BinStream& out) const override {          \
    using namespace net_payload;                      \
    Write(out __VA_OPT__(, ) __VA_ARGS__);            \
  }                                                   \
  void Load(BinStream& in) override {                 \
    using namespace net_payload;                      \
    Read(in __VA_OPT__(, ) __VA_ARGS__);              \
  }
