#include "middleware/base/SystemError.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/ObjectTest.h"
#include "middleware/objects/services/IDGenerator.h"
#include "middleware/objects/store/IteratorOverDOs.h"

namespace Dideze {
namespace {

using StoreTest = ObjectTest;
using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(StoreTest, ClassesMethodsAndWellKnownObjectsHaveTheirFixedNumbers) {
  uint32_t id = 2;
  for (const char* name : {"RootDO", "Station", "Session", "IDGenerator", "PromotionReferee",
                           "Lamp", "Invalid DOClass"}) {
    EXPECT_STREQ(DOHandle(id++, DOID{1}).GetClassNameString(), name);
  }
  id = 1;
  for (const char* name : {"AddDuplicaLocation", "DeleteDuplica", "RemoveFromCachedDuplicationSet",
                           "RequestIDRangeFromMaster", "ConfirmElection", "DeclinePromotion",
                           "ElectNewMaster", "Raise"}) {
    EXPECT_EQ(MethodIDGenerator::GetID(name), id++) << name;
  }
  EXPECT_EQ(g_hdoPromotionReferee.GetValue(), 0x01800001u);
  EXPECT_EQ(g_hdoSession.GetValue(), 0x01000002u);
  EXPECT_TRUE(g_hdoPromotionReferee.IsACoreDO());
  EXPECT_TRUE(kRemoteLamp.IsAUserDO());
  EXPECT_EQ(SystemError::GetErrorString(DOError::kObjectNotFound), "Duplicated object not found");
}

TEST_F(StoreTest, ADeletedObjectLivesUntilItsLastReferenceGoes) {
  DORef lamp(&MasterLamp());
  const DOHandle handle = lamp.GetHandle();
  EXPECT_FALSE(lamp->Publish());
  EXPECT_EQ(SystemError::GetLast(), DOError::kAlreadyPublished);
  EXPECT_FALSE(RefTemplate<StationBase>(handle));

  EXPECT_TRUE(lamp->DeleteMainRef());
  EXPECT_THAT(TakeSent(kPeer), ElementsAre(Encoded(MessageType::DELETE, handle)));
  EXPECT_EQ(SelectionIteratorTemplate<Lamp>().Count(), 0u);
  EXPECT_TRUE(DORef(handle));
  lamp.Release();
  EXPECT_FALSE(DORef(handle));
}

TEST_F(StoreTest, ADeletedMasterCanReturn) {
  const DORef lamp(&MasterLamp());
  lamp->DeleteMainRef();
  EXPECT_TRUE(lamp->UndeleteMainRef());
  EXPECT_EQ(SelectionIteratorTemplate<Lamp>(Role::DuplicationMaster).Count(), 1u);
}

TEST_F(StoreTest, CallbacksRunOnEitherSideOfTheChange) {
  struct Witness : OperationCallback {
    using OperationCallback::OperationCallback;
    void CallMethod(Operation* operation) override {
      sawItAlive.push_back(
          static_cast<DOOperation*>(operation)->GetTargetObject()->HasMainReference());
    }
    std::vector<bool> sawItAlive;
  };
  Lamp& lamp = MasterLamp();
  Witness before(-1000), never(512), after(1000);
  OperationManager& manager = mDOCore->GetOperationManager();
  for (Witness* witness : {&before, &never, &after}) manager.RegisterCallback(witness);
  lamp.DeleteMainRef();
  for (Witness* witness : {&before, &never, &after}) manager.UnregisterCallback(witness);
  EXPECT_THAT(before.sawItAlive, ElementsAre(true));
  EXPECT_THAT(never.sawItAlive, IsEmpty());
  EXPECT_THAT(after.sawItAlive, ElementsAre(false));
}

TEST_F(StoreTest, WalksFollowRolesAndFilters) {
  MasterLamp();
  DuplicaLamp();
  EXPECT_EQ(SelectionIteratorTemplate<StationBase>().Count(), 3u);
  EXPECT_EQ(SelectionIteratorTemplate<Lamp>(Role::Duplica).GetHandle(), kRemoteLamp);
  EXPECT_EQ(IteratorOverDOs(false, false).Count(), 0u);
  const auto stationsOrLamps =
      MakeRef<OrDOFilter>(MakeRef<IsADOFilter>(3), MakeRef<UserDOFilter>());
  const auto remote = MakeRef<NotDOFilter>(MakeRef<IsADuplicationMasterDOFilter>());
  EXPECT_EQ(IteratorOverDOs(true, true, MakeRef<AndDOFilter>(stationsOrLamps, remote)).Count(), 3u);
  EXPECT_EQ(IteratorOverDOs(true, true, MakeRef<IsAKindOfDOFilter>(99)).Count(), 0u);
}

TEST_F(StoreTest, AConstantDataSetTravelsOnlyWithANewDuplica) {
  Lamp& lamp = MasterLamp();
  lamp.light.level = 5;
  lamp.make.hue = 6;
  lamp.Update();
  EXPECT_THAT(TakeSent(kPeer),
              ElementsAre(Encoded(MessageType::UPDATE, lamp.GetHandle(), uint8_t{1}, lamp.light)));

  mConnection = PeerLayer::kConnecting;
  EXPECT_TRUE(lamp.AddDuplicaLocation(kLocal, kThird, false, {}));
  EXPECT_THAT(TakeSent(kThird), IsEmpty());
  mConnection = PeerLayer::kConnected;
  lamp.ExecuteOperation(*mWaitingOperations.at(0));
  const Bytes request = TakeSent(kThird).at(0);
  EXPECT_EQ(Bytes(request.begin() + 5, request.end()),
            Encoded(2u, lamp.GetHandle(), kLocal, uint8_t{2},
                    Buffer(Bytes{6, 0, 0, 0, 1, 5, 0, 1, 0, 6})));
}

TEST_F(StoreTest, DataSetsThatAreCutShortChangeNothing) {
  mLog.Allow("limit is exceeded");
  ReceiveDuplica(kRemoteLamp, kPeer, {1, 10, 20, 1, 30});
  EXPECT_FALSE(DORef(kRemoteLamp));
  Lamp& lamp = DuplicaLamp();
  DuplicatedObject::UpdateDatasets(*MessageFrom(kPeer, {77}), kRemoteLamp, 1);
  EXPECT_EQ(lamp.light.level, 10);
  DuplicatedObject::UpdateDatasets(*MessageFrom(kPeer, {77, 78}), kRemoteLamp, 1);
  EXPECT_EQ(lamp.light.level, 77);
  EXPECT_EQ(lamp.make.hue, 40);
  EXPECT_FALSE(lamp.Update());
}

TEST_F(StoreTest, OnlyAStationItselfGivesUpItsDuplica) {
  Lamp& lamp = MasterLamp();
  const uint16_t action = MethodIDGenerator::GetID("DeleteDuplica");
  lamp.GetDOClass()->DispatchAction(lamp, action, *MessageFrom(kThird, Encoded(kPeer)));
  EXPECT_TRUE(lamp.IsDuplicatedOn(kPeer));
  lamp.GetDOClass()->DispatchAction(lamp, action, *MessageFrom(kPeer, Encoded(kPeer)));
  EXPECT_FALSE(lamp.IsDuplicatedOn(kPeer));
}

TEST_F(StoreTest, DeniedOperationsAndATerminatingCoreTakeNoObjects) {
  mLog.Allow("An operation has been denied.");
  mDOCore->GetSafetyExecutive().SetValidationHook([](const Operation&) { return false; });
  MasterLamp();
  ReceiveDuplica(kRemoteLamp, kPeer, {0, 0});
  mDOCore->GetSafetyExecutive().SetValidationHook(nullptr);
  mDOCore->SetToTerminatingState();
  ReceiveDuplica(kRemoteLamp, kPeer, {0, 0});
  EXPECT_FALSE(DORef(kRemoteLamp));
}

TEST_F(StoreTest, ObjectIDsComeInBlocksUntilTooFewAreLeft) {
  const RefTemplate<IDGenerator> generator(Lamp::GetIDGenerator());
  generator->SetIDRange(610, 10);
  uint32_t id = 0;
  for (uint32_t expected = 10; expected < 10 + 2 * 256; ++expected) {
    ASSERT_TRUE(generator->GenerateID(&id, 0));
    ASSERT_EQ(id, expected);
  }
  EXPECT_EQ(Lamp::Create(), nullptr);
}

TEST_F(StoreTest, APromotedGeneratorSkipsIDsThatMayBeTaken) {
  const DOHandle handle = IDGenerator::GetIDGenerator(50);
  ReceiveDuplica(handle, kPeer, Encoded(true, 10u, 5000u));
  EXPECT_THAT(TakeSent(kPeer), testing::SizeIs(1));
  mDOCore->GetCallRegister().CancelCallToStation(kPeer);
  const RefTemplate<IDGenerator> generator(handle);
  generator->PerformFaultRecovery(kLocal, MasterVersion(3));
  uint32_t id = 0;
  EXPECT_TRUE(generator->GenerateID(&id, 0));
  EXPECT_EQ(id, 260u);
}

}  // namespace
}  // namespace Dideze
