#include "middleware/objects/ObjectTest.h"
#include "middleware/objects/calls/MigrationContext.h"
#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/objects/services/PromotionReferee.h"

namespace Dideze {
namespace {

using testing::ElementsAre;

class MasterChangeTest : public ObjectTest {
 protected:
  void Migrate(DOHandle sender, DOHandle object, DOHandle from, DOHandle to, uint8_t version) {
    Request(sender, DOProtocolClient::kMigrateObject,
            Encoded(uint16_t{9}, from, object, to, version, qList<DOHandle>{kLocal, kThird}));
  }
  static Bytes Outcome(qResult outcome) {
    return Encoded(MessageType::CALL_OUTCOME, uint16_t{9}, outcome);
  }
};

TEST_F(MasterChangeTest, AnImmigrantTakesOverTheDuplicas) {
  Lamp& lamp = DuplicaLamp();
  Migrate(kPeer, kRemoteLamp, kPeer, kLocal, 3);
  EXPECT_THAT(TakeSent(kPeer), ElementsAre(Outcome(DOCallContext::Success)));
  EXPECT_TRUE(lamp.IsADuplicationMaster());
  EXPECT_TRUE(lamp.IsDuplicatedOn(kPeer));
  EXPECT_TRUE(lamp.IsDuplicatedOn(kThird));
}

TEST_F(MasterChangeTest, StaleAndForgedMigrationsChangeNothing) {
  Lamp& theirs = DuplicaLamp();
  Lamp& ours = MasterLamp();
  Migrate(kPeer, kRemoteLamp, kPeer, kLocal, 2);
  EXPECT_THAT(TakeSent(kPeer), ElementsAre(Outcome(DOCallContext::ErrorInvalidRole)));
  Migrate(kThird, kRemoteLamp, kPeer, kThird, 3);
  Migrate(kPeer, ours.GetHandle(), kPeer, kPeer, 3);
  Request(kPeer, DOProtocolClient::kCreateDuplica,
          Encoded(ours.GetHandle(), kPeer, uint8_t{3}, *MessageFrom(kPeer, {0, 0})->GetBuffer()));
  EXPECT_EQ(theirs.GetMasterStation(), kPeer);
  EXPECT_TRUE(mDOCore->GetSelections().GetDuplicas().Contains(kRemoteLamp));
  EXPECT_EQ(ours.GetMasterStation(), kLocal);
}

TEST_F(MasterChangeTest, ALeavingMasterEmigratesOrIsDeleted) {
  Lamp& lamp = MasterLamp();
  lamp.PrepareToLeave();
  EXPECT_THAT(TakeSent(kPeer), testing::SizeIs(1));
  MigrationContext second;
  EXPECT_FALSE(lamp.Emigrate(&second, kThird));
  EXPECT_EQ(second.GetOutcome(), DOCallContext::ErrorMigrationInProgress);
  mDOCore->GetCallRegister().AcquireRef(1)->SignalOutcome(kPeer, DOCallContext::Success);
  EXPECT_EQ(lamp.GetMasterStation(), kPeer);
  EXPECT_EQ(lamp.GetMasterVersion(), MasterVersion(3));
  EXPECT_TRUE(mDOCore->GetSelections().GetDuplicas().Contains(lamp.GetHandle()));

  const RefTemplate<Lamp> rooted(&MasterLamp());
  rooted->survives = false;
  rooted->PrepareToLeave();
  EXPECT_FALSE(rooted->HasMainReference());
}

TEST_F(MasterChangeTest, AnOrphanLivesOnlyIfItsNewMasterAnswers) {
  Lamp& lamp = DuplicaLamp();
  EXPECT_TRUE(lamp.PerformFaultRecovery(kThird, MasterVersion(2)));
  EXPECT_EQ(lamp.GetMasterVersion(), MasterVersion(3));
  EXPECT_TRUE(lamp.IsAnOrphan());
  EXPECT_THAT(TakeSent(kThird),
              ElementsAre(Encoded(MessageType::FETCH, uint16_t{1}, kRemoteLamp, kLocal)));
  ReceiveDuplica(kRemoteLamp, kThird, {1, 11, 0, 0});
  EXPECT_FALSE(lamp.IsAnOrphan());
  EXPECT_EQ(lamp.light.level, 11);

  lamp.PerformFaultRecovery(kPeer, MasterVersion(4));
  RunFor(29'000);
  EXPECT_TRUE(DORef(kRemoteLamp));
  RunFor(1200);
  EXPECT_FALSE(DORef(kRemoteLamp));
}

TEST_F(MasterChangeTest, AVerdictThatComesAfterTheMasterHasArrivedHereChangesNothing) {
  Lamp& lamp = DuplicaLamp();
  lamp.ChangeMasterStation(kPeer, kPeer, {kLocal, MasterVersion(4)}, nullptr,
                           MasterChange::Migration);
  EXPECT_TRUE(lamp.PerformFaultRecovery(kThird, MasterVersion(3)));
  EXPECT_TRUE(mDOCore->GetSelections().GetMasters().Contains(kRemoteLamp));
  lamp.DeleteMainRef();
  EXPECT_FALSE(DORef(kRemoteLamp));
}

TEST_F(MasterChangeTest, APromotedObjectThatRefusesRecoveryIsDeleted) {
  Lamp& lamp = DuplicaLamp();
  lamp.survives = false;
  EXPECT_TRUE(lamp.PerformFaultRecovery(kLocal, MasterVersion(3)));
  EXPECT_FALSE(DORef(kRemoteLamp));
}

class ElectionTest : public ObjectTest {
 protected:
  static constexpr DOHandle kLost{3, DOID{9}};

  /// The answer from its outcome on; empty while the call is postponed.
  static Bytes Ask(DOHandle caller, const char* method, const Bytes& arguments) {
    const auto message =
        MessageFrom(caller, Encoded(kRemoteLamp, kLost, BufferTail{Buffer(arguments)}));
    CallMethodOperation call(1, caller, 0, g_hdoPromotionReferee, MethodIDGenerator::GetID(method),
                             *message);
    call.PerformLocalCall();
    if (call.OperationIsPostponed()) return {};
    call.SendResponse();
    const Bytes response = TakeSent(caller).at(0);
    return {response.begin() + 3, response.end()};
  }
  static Bytes Bid(DOHandle candidate, uint8_t version, uint8_t affinity) {
    return Ask(candidate, "ElectNewMaster", Encoded(version, candidate, affinity, uint16_t{1000}));
  }
  static Bytes Elected(DOHandle winner, uint8_t version) {
    return Encoded(DOCallContext::Success, winner, version);
  }
};

TEST_F(ElectionTest, TheFirstOfTheBestWinsAndLosersWaitForItsConfirmation) {
  EXPECT_EQ(Bid(kLocal, 2, 0), Bytes());
  EXPECT_EQ(Bid(kPeer, 2, 50), Bytes());
  EXPECT_EQ(Bid(kThird, 6, 50), Bytes());
  StepClock(1001);
  EXPECT_EQ(Bid(kPeer, 2, 50), Elected(kPeer, 7));
  Ask(kThird, "ConfirmElection", Encoded(kPeer));
  Ask(kThird, "ConfirmElection", Encoded(kThird));
  EXPECT_EQ(Bid(kThird, 6, 50), Bytes());
  Ask(kPeer, "ConfirmElection", Encoded(kPeer));
  EXPECT_EQ(Bid(kThird, 6, 50), Elected(kPeer, 7));

  const RefTemplate<PromotionReferee> referee(g_hdoPromotionReferee);
  EXPECT_TRUE(referee->ElectionIsInProgress());
  StepClock(5001);
  EXPECT_FALSE(referee->ElectionIsInProgress());
}

TEST_F(ElectionTest, AWinnerThatDeclinesOrLeavesReopensTheQuestion) {
  EXPECT_EQ(Bid(kPeer, 255, 255), Elected(kPeer, 0));
  Ask(kPeer, "DeclinePromotion", {});
  EXPECT_EQ(Bid(kThird, 2, 255), Elected(kThird, 3));
  PromotionReferee::ProcessLeavingStation(kThird);
  EXPECT_EQ(Bid(kLocal, 2, 255), Elected(kLocal, 3));
  EXPECT_EQ(PromotionReferee::ElectOwnMaster(kLocal, kThird), kPeer);
}

TEST_F(ElectionTest, NobodyBidsForAnother) {
  EXPECT_EQ(Ask(kPeer, "ElectNewMaster", Encoded(uint8_t{2}, kThird, uint8_t{255}, uint16_t{0})),
            Encoded(DOCallContext::ErrorAccessDenied));
}

}  // namespace
}  // namespace Dideze
