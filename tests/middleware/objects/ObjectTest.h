#pragma once

#include "middleware/objects/DOCore.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/support/MiddlewareTest.h"
#include "middleware/support/Wire.h"

namespace Dideze {

/// A station that keeps what it is sent.
class MailboxStation : public ReplicatedClass<MailboxStation, StationBase> {
 public:
  MailboxStation() { SetStationSpecialRelevance(); }
  static void Declare(DOClass& station) { station.Describe("Station", DOClass::kCore); }

  qResult Send(Message& message, uint32_t) override {
    inbox.emplace_back(message.GetPayload().begin(), message.GetPayload().end());
    return Result::kSuccess;
  }
  bool IsConnected() const override { return true; }
  bool IsFaulty() const override { return false; }
  _State GetState() const override { return Participating; }
  uint32_t GetProcessType() const override { return ProcessType::kPlayer; }

  std::vector<Bytes> inbox;
};

struct Light : DataSet {
  uint8_t level = 0;
  uint8_t hue = 0;
  static constexpr std::tuple kFields{&Light::level, &Light::hue};
};

/// An application's class. `make` never changes.
class Lamp : public ReplicatedClass<Lamp> {
 public:
  static void Declare(DOClass& lamp) {
    lamp.Describe("Lamp", 0);
    lamp.DeclareDataSet<&Lamp::light>("Light");
    lamp.DeclareDataSet<&Lamp::make>("Make").AddFilter(std::make_unique<ConstFilter>());
    lamp.DeclareMethod<&Lamp::Raise>("Raise");
  }

  uint8_t Raise(uint8_t by) { return light.level += by; }

  Light light;
  Light make;
  bool survives = true;

 private:
  bool ApproveFaultRecovery() override { return survives; }
  bool ApproveEmigration(uint32_t) override { return survives; }
};

/// The object layer of station 1, in a session with two stations whose part the test plays.
class ObjectTest : public MiddlewareTest {
 protected:
  static constexpr DOHandle kLocal{3, DOID{1}};
  static constexpr DOHandle kPeer{3, DOID{2}};
  static constexpr DOHandle kThird{3, DOID{3}};
  static constexpr DOHandle kRemoteLamp{7, DOID{900}};

  ObjectTest();
  ~ObjectTest() override;

  /// What the station was sent since the last call.
  static std::vector<Bytes> TakeSent(DOHandle station);
  static std::unique_ptr<Message> MessageFrom(DOHandle sender, const Bytes& payload);
  /// Runs a request of the object protocol.
  void Request(DOHandle sender, uint32_t method, const Bytes& arguments);
  void ReceiveDuplica(DOHandle object, DOHandle master, const Bytes& datasets);
  /// Published here, and duplicated on the peer.
  static Lamp& MasterLamp();
  /// kRemoteLamp, mastered by the peer at version 2.
  Lamp& DuplicaLamp();

  PeerLayer::Connection mConnection = PeerLayer::kConnected;
  std::vector<std::unique_ptr<DOOperation>> mWaitingOperations;
  std::unique_ptr<DOCore> mDOCore;

 private:
  class Peers;
};

}  // namespace Dideze
