#include "game/net/messages/NetMessageFactory.h"
#include "game/net/session/SessionTest.h"
#include "game/net/sync/SyncMessages.h"
#include "middleware/transport/RootTransport.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::vector<int> sHeard;

struct NumberMsg : NetMessage {
  NET_MESSAGE(NumberMsg, number)
  explicit NumberMsg(int number) : number(number) {}
  bool IsAllowedFrom(uint32_t) const override { return true; }
  void Dispatch() override { sHeard.push_back(number); }

  int number = 0;
};

class MessengerTest : public SessionTest {
 protected:
  MessengerTest() {
    sHeard.clear();
    TheNetMessageFactory->Register<NumberMsg>();
  }

  static void Hear(uint32_t from, int number, uint32_t stamp = 0) {
    ReceiveFrame(from, FrameOf(NumberMsg(number)), stamp);
  }
};

TEST_F(MessengerTest, AFrameGoesThroughTheBrokerToItsStationOnly) {
  TheNetSession->Reset(0, false);
  TheNetMessenger->DeliverMsg(kPeer, NumberMsg(1), kPacketReliable);
  TheNetSession->SendMsg(0, NumberMsg(2), kPacketReliable);
  TheNetSession->SendMsg(0, NumberMsg(3), kPacketUnreliable);
  RunUntil([] { return sHeard.size() >= 2; });
  EXPECT_THAT(sHeard, ElementsAre(2, 3));
}

TEST_F(MessengerTest, DropsAnUnreliableFrameThatWasOvertaken) {
  Host();
  Hear(kPeer, 1, 10);
  Hear(kPeer, -1, 9);
  Hear(kPeer, 2, 10);
  Hear(kPeer, 3);
  Hear(kOtherPeer, 4, 1);
  Hear(kPeer, 5, 0xffffffff);
  Hear(kPeer, 6, 1);
  EXPECT_THAT(sHeard, ElementsAre(1, 2, 3, 4, 5, 6));
}

TEST_F(MessengerTest, ListensOnlyDuringASession) {
  Hear(kPeer, -1);
  Host();
  Hear(kPeer, 1);
  TheNetMessenger->FlushClientMessages(kPeer);
  Hear(kPeer, -2);
  Hear(kOtherPeer, 2);
  Script("{session ignore_remote_messages}");
  Hear(kOtherPeer, -3);
  Host();
  Hear(kPeer, 3);
  EXPECT_THAT(sHeard, ElementsAre(1, 2, 3));
}

TEST_F(MessengerTest, IgnoresEmptyAndUnknownFramesAndSendsNoneTooLong) {
  Host();
  ReceiveFrame(kPeer, {});
  ReceiveFrame(kPeer, {200, 0});

  VoiceDataMsg msg;
  msg.data.resize(0xffff - 9);
  TheNetMessenger->DeliverMsg(kPeer, msg, kPacketReliable);
  msg.data.push_back(0);
  TheNetMessenger->DeliverMsg(kOtherPeer, msg, kPacketReliable);
  EXPECT_THAT(TakeSent(), ElementsAre("70 VoiceDataMsg"));
  EXPECT_EQ(mWarnings.Take("does not fit"), 1);
}

TEST_F(MessengerTest, ANameKeepsItsFirstCode) {
  TheNetMessageFactory->Register<NumberMsg>();
  EXPECT_EQ(NumberMsg().ByteCode(), 16);
  EXPECT_EQ(TheNetMessageFactory->GetNetMessageByteCode("Nothing"), 0);
  EXPECT_EQ(mWarnings.Take("No Registered NetMessage by this name Nothing"), 1);
}

TEST_F(MessengerTest, TheEmulatorAppliesItsSettingsOnlyWhileEnabled) {
  const Dideze::EmulationDevice& in =
      *Dideze::RootTransport::GetInstance()->GetInputEmulationDevice();
  const Dideze::EmulationDevice& out =
      *Dideze::RootTransport::GetInstance()->GetOutputEmulationDevice();
  Script("{emulator set_jitter 3 4} {emulator set_dropprob 10 10}");
  EXPECT_EQ(out.GetJitter(), 0u);
  Script("{emulator enable}");
  EXPECT_EQ(std::tuple(in.GetBandwidth(), in.GetJitter(), in.GetLatency()),
            std::tuple(0xffffffff, 3u, 10u));
  EXPECT_EQ(out.GetBandwidth(), 64000u);
  EXPECT_EQ(in.GetPacketDropProbability(), 0);
  Script("{emulator set_dropprob 50 0} {emulator disable}");
  EXPECT_EQ(std::tuple(out.GetBandwidth(), out.GetJitter(), out.GetLatency()),
            std::tuple(0xffffffff, 0u, 0u));
  EXPECT_EQ(in.GetPacketDropProbability(), 0.5f);
}

/// Two bytes, each with a bit of the mask.
struct Pair : Synchronizable {
  Pair() : Synchronizable("pair") {}
  void SyncSave(BinStream& out, uint32_t mask) const override {
    if (mask & 1) out << first;
    if (mask & 2) out << second;
  }
  void SyncLoad(BinStream& in, uint32_t mask) override {
    if (mask & 1) in >> first;
    if (mask & 2) in >> second;
  }
  bool HasSyncPermission() const override { return owned; }
  void OnSynchronized(uint32_t mask) override { loaded.push_back(mask); }

  uint8_t first = 1;
  uint8_t second = 2;
  bool owned = true;
  std::vector<uint32_t> loaded;
};

using SyncStoreTest = SessionTest;

TEST_F(SyncStoreTest, SendsEachPartOnceAFrame) {
  Host();
  Admit(kPeer);
  Pair pair;
  pair.SetSyncDirty(1);
  pair.SetSyncDirty(2);
  Frame();
  Frame();
  EXPECT_EQ(PayloadOf(FindSent<SyncObjMsg>()), Hex("00000004 'pair' 00000003 00000002 01 02"));
  EXPECT_THAT(TakeSent(), ElementsAre("70 SyncObjMsg"));

  pair.SetSyncDirty(1);
  pair.AddDirtyPlayer(1);
  Frame();
  EXPECT_EQ(FindSent<SyncObjMsg>().mask, 0xfffffffe);
  EXPECT_THAT(TakeSent(), ElementsAre("70 SyncObjMsg", "70 SyncObjMsg"));

  pair.owned = false;
  pair.SetSyncDirty(1);
  pair.AddDirtyPlayer(1);
  Frame();
  EXPECT_EQ(mWarnings.Take("without permission"), 1);
  EXPECT_THAT(TakeSent(), IsEmpty());
}

TEST_F(SyncStoreTest, LoadsAWholeStateOrNone) {
  Host();
  Admit(kPeer);
  Pair pair;
  pair.owned = false;
  mGame.leader = 1;
  SyncObjMsg msg(pair, 3);
  msg.data = {8};
  Receive(kPeer, msg);
  EXPECT_EQ(mWarnings.Take("damaged"), 1);
  EXPECT_EQ(pair.first, 1);

  msg.data = {8, 9};
  Receive(kPeer, msg);
  EXPECT_EQ(pair.second, 9);
  pair.Unpublish();
  Receive(kPeer, msg);
  EXPECT_EQ(mWarnings.Take("Sync Obj pair is not in our store"), 1);
  EXPECT_THAT(pair.loaded, ElementsAre(3));
}

TEST_F(SyncStoreTest, TheSessionsSettingsTravelWhenTheyChange) {
  Host();
  Admit(kPeer);
  SessionSettings& settings = TheNetSession->Settings();
  settings.SetMode("duo", 4);
  settings.AddCustomSetting(7, -2);
  settings.AddCustomSetting(7, 3);
  settings.SetPublic(true);
  Frame();
  EXPECT_EQ(FindSent<SyncObjMsg>().data,
            Hex("00000003 'duo' 00000004 00 02 00000007 fffffffe 00000007 00000003 01"));
  EXPECT_EQ(settings.GetCustomValueByID(7), -2);
  EXPECT_EQ(settings.GetCustomValueByID(8), -1);
  TakeSent();

  settings.SetMode("duo", 5);
  settings.SetPublic(true);
  Frame();
  EXPECT_THAT(TakeSent(), IsEmpty());
}

}  // namespace
