#pragma once

#include "engine/obj/Object.h"
#include "game/net/messages/NetMessenger.h"
#include "support/EngineTest.h"

/// Writes down the messages that it is sent, as "name argument ...".
class EventLog : public Vtn::Object {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;
  std::vector<String> Take() { return std::exchange(mEvents, {}); }

 private:
  std::vector<String> mEvents;
};

/// Bytes from hexadecimal digits; spaces are for the reader, and 'text' stands for itself.
NetBlob Hex(std::string_view digits);
NetBlob PayloadOf(const NetMessage& msg);
NetBlob FrameOf(const NetMessage& msg);

/// The mix-in of a fixture that plays the other machines of a session: it hands their frames to the
/// messenger, and takes those that are sent to them.
class OtherMachines {
 protected:
  static constexpr uint32_t kPeer = 70;
  static constexpr uint32_t kOtherPeer = 71;

  explicit OtherMachines(WarningWatch& warnings) : mDropReports(warnings) {}

  void InterceptFrames();
  /// Dispatches at once.
  static void ReceiveFrame(uint32_t from, NetBlob frame, uint32_t stamp = 0);
  static void Receive(uint32_t from, const NetMessage& msg) { ReceiveFrame(from, FrameOf(msg)); }
  /// Whether the messenger refuses it.
  bool IsDropped(uint32_t from, const NetMessage& msg);

  /// What has been sent since the last call, as "machine name".
  std::vector<String> TakeSent();
  /// The first message of that class among those.
  template <class T>
  T FindSent() const {
    T msg;
    LoadSent(msg);
    return msg;
  }

 private:
  void LoadSent(NetMessage& msg) const;

  WarningWatch& mDropReports;
  std::vector<NetMessenger::Envelope> mSent;
};

/// The foundation, configured for the network layer, which a PlainGame then runs.
class NetTest : public EngineTest, protected OtherMachines {
 public:
  static void Frame();

 protected:
  NetTest();

  /// Fails the test if that takes more than some seconds of frames.
  static void RunUntil(const std::function<bool()>& done);
};
