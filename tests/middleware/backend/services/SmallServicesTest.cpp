#include "middleware/backend/services/BackEndDeclarations.h"
#include "middleware/backend/services/FriendsClient.h"
#include "middleware/backend/services/PersistentStoreClient.h"
#include "middleware/backend/services/RemoteLogDeviceServer.h"
#include "middleware/backend/services/ServiceTest.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

using testing::ElementsAre;

TEST_F(ServiceTest, FriendRequestsHaveTheirWireForm) {
  FriendsClient client;
  Bind(client);
  qList<FriendData> friends;
  qList<FriendData> emptied(2);
  ExpectCalls({
      {[&] { return client.AddFriend(&mContext, 5, 6, "hi"); },
       20,
       1,
       U32(5) + U32(6) + Text("hi"),
       {1}},
      {[&] { return client.AcceptFriendship(&mContext, 5); }, 20, 3, U32(5), {1}},
      {[&] { return client.DeclineFriendship(&mContext, 5); }, 20, 4, U32(5), {1}},
      {[&] { return client.ClearRelationship(&mContext, 5); }, 20, 7, U32(5), {1}},
      {[&] { return client.GetDetailedList(&mContext, 2, true, &emptied); },
       20,
       10,
       {2, 1},
       U32(0)},
      {[&] { return client.GetDetailedFriends(&mContext, &friends); },
       20,
       10,
       {1, 0},
       U32(1) + U32(5) + Text("bo") + Bytes{1} + U32(6) + Text("Offline")},
  });
  EXPECT_TRUE(emptied.empty());
  EXPECT_THAT(friends, ElementsAre(testing::FieldsAre(5, "bo", 1, 6, "Offline")));

  AllowDamage();
  ASSERT_TRUE(client.GetDetailedFriends(&mContext, &friends));
  ExpectRequest(20, 10, {1, 0});
  Answer(U32(0xFFFFFFFF));
  EXPECT_EQ(mContext.GetState(), CallContext::CallFailure);
  EXPECT_EQ(friends.size(), 1u);
}

TEST_F(ServiceTest, ThePersistentStoreIsRegisteredWhileItsClientLives) {
  {
    PersistentStoreClient client;
    Bind(client);
    EXPECT_TRUE(Broker().GetProtocol(24));
  }
  EXPECT_FALSE(Broker().GetProtocol(24));
}

struct LineRecorder : LogDevice {
  void Output(const LogEntry& entry) override { lines.push_back(entry.line.Str()); }
  std::vector<std::string> lines;
};

TEST_F(ServiceTest, RemoteLinesAreAnsweredAndGoToTheAttachedDevice) {
  LineRecorder device;
  {
    RemoteLogDeviceServer server(&Broker());
    Push(1, 1, Text("dropped"));
    ExpectAcknowledged(1, 1);
    server.AttachDevice(&device);
    Push(1, 1, Text("100%s"));
    ExpectAcknowledged(1, 1);
  }
  Push(1, 1, Text("too late"));
  EXPECT_THAT(TakeSent(), testing::IsEmpty());
  EXPECT_THAT(device.lines, ElementsAre("100%s"));
}

TEST(BackEndDeclarationsTest, EachSetReservesItsClassIDsOnce) {
  const std::pair<void (*)(), uint32_t> sets[] = {
      {&ProtocolFoundationDDLDeclarations::Register, 5},
      {&AnyExtDDLDeclarations::Register, 0},
      {&MatchMakingServiceDDLDeclarations::Register, 5}};
  for (const auto& [registerSet, reserved] : sets) {
    const uint32_t before = DDLDeclarations::s_uiBaseClassID;
    registerSet();
    registerSet();
    DDLDeclarations::LoadAll();
    EXPECT_EQ(DDLDeclarations::s_uiBaseClassID, before + reserved);
  }
}

TEST(BackEndDeclarationsTest, TheProductDoesNotDisplaceThePeerToPeerOne) {
  const ProductInfo* backEnd = SelvaneProductInfo::GetInstance();
  EXPECT_EQ(ProductInfo::FindInstance(SelvaneProductInfo::kProductID), backEnd);
  const VuvUProductInfo peerToPeer;
  EXPECT_EQ(ProductInfo::FindAnyInstance(), &peerToPeer);
}

}  // namespace
}  // namespace Dideze
