#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/StationsTest.h"
#include "middleware/session/spaces/SessionSpace.h"

namespace Dideze {
namespace {

/// A listener hears the speakers on its channel.
class Radio : public DuplicationSpace {
 public:
  Radio() { NoCellRequired(); }
  const char* GetClassNameString() const override { return "Radio"; }

 private:
  bool UsesDefaultCells() const override { return true; }
  bool PSMatch(RootDO& publisher, RootDO& subscriber, bool) override;
};

std::optional<Radio> sRadio;

template <DOClass::SpaceRole kRole, uint32_t kProperties>
class Tuned : public ReplicatedClass<Tuned<kRole, kProperties>> {
 public:
  static void Declare(DOClass& tuned) {
    tuned.Describe("Tuned", kProperties);
    tuned.DeclareDataSet<&Tuned::channel>("Channel");
    tuned.DeclareRoles(sRadio->GetID(), kRole);
  }

  static DOHandle Make(int32_t number) {
    Tuned* tuned = Tuned::Create(0);
    if (!tuned) return {};
    tuned->channel.level = number;
    tuned->Publish();
    return tuned->GetHandle();
  }

  Light channel;
};
using Speaker = Tuned<DOClass::kPublisher, 0>;
using Listener = Tuned<DOClass::kSubscriber, DOClass::kGlobal>;

bool Radio::PSMatch(RootDO& publisher, RootDO& subscriber, bool) {
  return static_cast<Speaker&>(publisher).channel.level ==
         static_cast<Listener&>(subscriber).channel.level;
}

constinit DDLDeclarations g_ddlRadio{DDLDeclarations::kUserSet, [] {
                                       sRadio->AssignID();
                                       Speaker::InitDOClass(DDLDeclarations::ReserveClassIDs(1));
                                       Listener::InitDOClass(DDLDeclarations::ReserveClassIDs(1));
                                     }};

using DuplicationSpaces = StationsTest;

TEST_F(DuplicationSpaces, AStationHoldsAPublisherForAsLongAsItsSubscriberMatches) {
  mBeforeFacade = [] {
    sRadio.emplace();
    g_ddlRadio.RegisterIfRequired();
  };
  FormSession(3);
  const DOHandle speaker = At(0).Run([] { return Speaker::Make(7); });
  const auto isHeldBy = [&](int station) {
    return At(station).Run([=] { return static_cast<bool>(DORef(speaker)); });
  };
  DOHandle listener;
  ASSERT_TRUE(WaitUntil([&] {
    listener = At(1).Run([] { return Listener::Make(7); });
    return listener.IsValid();
  }));
  Wait(1000);
  EXPECT_TRUE(isHeldBy(1));
  EXPECT_FALSE(isHeldBy(2));

  const auto tune = [&](int32_t number) {
    At(1).Run([=] {
      const RefTemplate<Listener> own(listener);
      own->channel.level = number;
      own->Update();
    });
    Wait(1000);
  };
  tune(8);
  EXPECT_FALSE(isHeldBy(1));
  tune(7);
  EXPECT_TRUE(isHeldBy(1));
}

}  // namespace

}  // namespace Dideze
