#include "middleware/backend/matchmaking/CompetitionClient.h"
#include "middleware/backend/matchmaking/GatheringRecords.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"
#include "middleware/backend/services/ServiceTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const Bytes kFields =
    U32(1) + U32(2) + U32(3) + U16(4) + U16(5) + U32(6) + U32(7) + U32(8) + U32(9) + Text("jam");

template <class Kind = Gathering>
std::unique_ptr<Kind> Sample() {
  auto sample = std::make_unique<Kind>();
  sample->id = 1;
  sample->ownerID = 2;
  sample->hostID = 3;
  sample->minParticipants = 4;
  sample->maxParticipants = 5;
  sample->participationPolicy = 6;
  sample->policyArgument = 7;
  sample->flags = 8;
  sample->state = 9;
  sample->description = "jam";
  return sample;
}

struct Forgetful : Gathering {
  String GetGatheringType() const override { return "Forgetful"; }
};

class MatchMakingTest : public ServiceTest {
 protected:
  MatchMakingTest() { Bind(mClient); }

  MatchMakingClient mClient;
  GatheringHolder mGathering = Sample();
};

TEST_F(MatchMakingTest, RequestsHaveTheirWireForm) {
  GatheringHolder found;
  ExpectCalls({
      {[&] { return mClient.UnregisterGathering(&mContext, 0); }, 21, 2, U32(0), {1}},
      {[&] { return mClient.UpdateGathering(&mContext, mGathering); },
       21,
       4,
       Held("Gathering", kFields),
       {0}},
      {[&] { return mClient.Participate(&mContext, 5, "hi"); }, 21, 11, U32(5) + Text("hi"), {1}},
      {[&] { return mClient.CancelParticipation(&mContext, 5, ""); },
       21,
       12,
       U32(5) + Text(""),
       {1}},
      {[&] { return mClient.FindByID(&mContext, 5, &found); }, 21, 21, U32(5),
       Bytes{1} + Held("GameSession", kFields)},
      {[&] { return mClient.LaunchSession(&mContext, 5, "u"); }, 21, 26, U32(5) + Text("u"), {1}},
      {[&] { return mClient.SetState(&mContext, 5, 2); }, 21, 30, U32(5) + U32(2), {1}},
      {[&] { return mClient.UpdateSessionHost(&mContext, 0); }, 21, 40, U32(0), {}},
      {[&] { return mClient.RegisterGathering(&mContext, mGathering); }, 21, 1,
       Held("Gathering", kFields), U32(42)},
  });
  EXPECT_EQ(mGathering->id, 42u);
  ASSERT_TRUE(found.As<GameSession>());
  EXPECT_EQ(Encoded(found), Held("GameSession", kFields));
  EXPECT_TRUE(Broker().GetProtocol(50));
}

TEST_F(MatchMakingTest, NothingIsSentWithoutAnIDOrAKnownGathering) {
  EXPECT_FALSE(mClient.Participate(&mContext, 0, ""));
  EXPECT_FALSE(mClient.CancelParticipation(&mContext, 0, ""));
  EXPECT_FALSE(mClient.LaunchSession(&mContext, 0, ""));
  EXPECT_FALSE(mClient.SetState(&mContext, 0, 1));
  EXPECT_FALSE(mClient.UpdateGathering(&mContext, {}));
  EXPECT_FALSE(mClient.RegisterGathering(&mContext, {}));
  EXPECT_FALSE(mClient.RegisterGathering(&mContext, Sample<Ranking>()));
  EXPECT_EQ(mContext.GetState(), CallContext::Available);
  EXPECT_THAT(TakeSent(), IsEmpty());
}

TEST_F(MatchMakingTest, AGatheringMayGoBeforeItsIDArrives) {
  ASSERT_TRUE(mClient.RegisterGathering(&mContext, mGathering));
  ExpectRequest(21, 1, Held("Gathering", kFields));
  mGathering = Sample();
  Answer(U32(42));
  EXPECT_EQ(mContext.GetState(), CallContext::CallSuccess);
  EXPECT_EQ(mGathering->id, 1u);
}

TEST_F(MatchMakingTest, AnUnknownKindIsKeptAndSentBackAsItCame) {
  const Bytes wire = Held("Band", kFields + Bytes{7, 8, 9});
  ASSERT_TRUE(Decode(wire, mGathering));
  EXPECT_TRUE(mGathering->IsA("DynamicGathering"));
  ASSERT_TRUE(mClient.RegisterGathering(&mContext, mGathering));
  EXPECT_THAT(
      mLog.Take(),
      ElementsAre(
          "RegisterGathering: prototype is missing for Band; you must call RegisterPrototype."));
  ExpectRequest(21, 1, wire);
}

TEST_F(MatchMakingTest, ADamagedAnswerFailsTheCallAndKeepsTheHolder) {
  AllowDamage();
  const Bytes whole = Bytes{1} + Held("GameSession", kFields);
  std::vector<Bytes> answers{
      Bytes{1} + Text("GameSession") + U32(2) + Bytes{0, 0},
      Bytes{1} + Text("GameSession") + U32(0xFFFFFFFF) + U32(0) + kFields,
      Bytes{1} + Held("GameSession", U32(1)) + kFields,
  };
  for (size_t size = 0; size < whole.size(); ++size)
    answers.emplace_back(whole.begin(), whole.begin() + size);
  for (const Bytes& answer : answers) {
    ASSERT_TRUE(mClient.FindByID(&mContext, 5, &mGathering));
    ExpectRequest(21, 21, U32(5));
    Answer(answer);
    EXPECT_EQ(mContext.GetState(), CallContext::CallFailure);
    EXPECT_TRUE(mGathering->IsA("Gathering"));
  }
}

TEST_F(MatchMakingTest, ABodysFirstWordAndUnreadBytesAreSkipped) {
  const Bytes body = U32(0xDEADBEEF) + kFields + Bytes{1, 2, 3};
  uint32_t next = 0;
  ASSERT_TRUE(Decode(Text("Gathering") + U32(body.size()) + body + U32(99), mGathering, next));
  EXPECT_EQ(Encoded(mGathering), Held("Gathering", kFields));
  EXPECT_EQ(next, 99u);
}

TEST_F(MatchMakingTest, ResetAndCloneGiveTheFirstValues) {
  const Bytes numbers = Bytes(16) + U32(1) + Bytes(12);
  EXPECT_EQ(Encoded(mGathering.Clone()), Held("Gathering", numbers + Text("")));
  mGathering->Reset();
  EXPECT_EQ(Encoded(mGathering), Held("Gathering", numbers + Text("jam")));
}

TEST_F(MatchMakingTest, DuplicateAndBadlyCloningPrototypesAreRefused) {
  EXPECT_FALSE(mClient.RegisterPrototype(std::make_unique<GameSession>()));
  EXPECT_FALSE(mClient.RegisterPrototype(std::make_unique<Forgetful>()));
  EXPECT_THAT(
      mLog.Take(),
      ElementsAre(testing::EndsWith(
          "Prototype for gathering Forgetful wasn't registered.  It produces invalid clones")));
}

TEST_F(MatchMakingTest, CompetitionsHoldGatheringsOfAnyKind) {
  CompetitionClient competitions(&mClient);
  Bind(competitions);
  EXPECT_TRUE(Broker().GetProtocol(26));

  auto cup = Sample<Competition>();
  cup->text = "cup";
  cup->gatherings.push_back(Sample<Tournament>());
  const Bytes wire = Held("Competition", kFields + Text("cup") + U32(1) +
                                             Held("Tournament", kFields + Text("") + U32(0)));
  EXPECT_EQ(Encoded(GatheringHolder(std::move(cup))), wire);

  ASSERT_TRUE(Decode(wire, mGathering));
  ASSERT_TRUE(mGathering.As<Competition>());
  EXPECT_EQ(Encoded(mGathering), wire);
  const GatheringHolder& round = mGathering.As<Competition>()->gatherings.front();
  EXPECT_TRUE(round->IsAKindOf("Competition") && round->IsAKindOf("Gathering"));
  EXPECT_FALSE(round->IsA("Competition") || round->IsAKindOf("Ranking"));
}

TEST_F(MatchMakingTest, CompetitionsAreBoundedInDepthAndNumber) {
  AllowDamage();
  const CompetitionClient competitions(&mClient);
  Bytes wire = Held("Gathering", kFields);
  for (int depth = 2; depth < 20; ++depth) {
    wire = Held("Ranking", kFields + Text("") + U32(1) + wire);
    EXPECT_EQ(Decode(wire, mGathering), depth <= HolderBody::kMaxDepth) << depth;
  }
  EXPECT_FALSE(Decode(Held("Ranking", kFields + Text("") + U32(0xFFFFFFFF)), mGathering));
  EXPECT_TRUE(Decode(Held("Ranking", kFields + Text("") + U32(0)), mGathering));
}

TEST_F(MatchMakingTest, TheSmallRecordsAreReadInWireOrder) {
  Invitation invitation;
  ParticipantDetails details;
  GatheringStats stats;
  GatheringURLs urls;
  DeletionEntry deletion;
  ASSERT_TRUE(Decode(U32(1) + U32(2) + Text("a") + U32(3) + Text("b") + Text("c") + U32(4) +
                         U32(5) + U32(1) + U32(0x3FC00000) + U32(6) + U32(1) +
                         Text("rudp:/port=9") + U32(7) + U32(8) + U32(9),
                     invitation, details, stats, urls, deletion));
  EXPECT_THAT(invitation, testing::FieldsAre(1, 2, "a"));
  EXPECT_THAT(details, testing::FieldsAre(3, "b", "c"));
  EXPECT_THAT(stats, testing::FieldsAre(4, 5, ElementsAre(1.5f)));
  EXPECT_THAT(urls, testing::FieldsAre(6, ElementsAre(StationURL("rudp:/port=9"))));
  EXPECT_THAT(deletion, testing::FieldsAre(7, 8, 9));
}

using GatheringRegistryTest = MiddlewareTest;

TEST_F(GatheringRegistryTest, PrototypesLeaveWithTheLastClient) {
  const AnyGatheringAdapter& registry = AnyGatheringAdapter::GetInstance();
  auto first = std::make_unique<MatchMakingClient>();
  auto second = std::make_unique<MatchMakingClient>();
  ASSERT_TRUE(first->RegisterPrototype(std::make_unique<Ranking>()));
  first.reset();
  EXPECT_TRUE(registry.FindPrototype("GameSession") && registry.FindPrototype("Ranking"));
  second.reset();
  EXPECT_FALSE(registry.FindPrototype("GameSession") || registry.FindPrototype("Ranking"));
  GatheringHolder holder;
  EXPECT_FALSE(Decode(Held("Gathering", kFields), holder));
}

}  // namespace
}  // namespace Dideze
