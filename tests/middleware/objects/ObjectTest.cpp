#include "middleware/objects/ObjectTest.h"

#include "middleware/objects/services/DOProtocolServer.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/rmc/DDLDeclarations.h"

namespace Dideze {
namespace {

class BareSession : public ReplicatedClass<BareSession> {
 public:
  static void Declare(DOClass& session) { session.Describe("Session", DOClass::kCore); }
};

constinit DDLDeclarations g_ddlLamp{DDLDeclarations::kUserSet,
                                    [] { Lamp::InitDOClass(DDLDeclarations::ReserveClassIDs(1)); }};

}  // namespace

class ObjectTest::Peers : public PeerLayer {
 public:
  explicit Peers(ObjectTest& test) : mTest(test) {}

  Connection ConnectStation(DOHandle) override { return mTest.mConnection; }
  void QueueOperation(DOHandle, std::unique_ptr<DOOperation> operation) override {
    mTest.mWaitingOperations.push_back(std::move(operation));
  }
  bool SessionIsTerminating() const override { return false; }

 private:
  ObjectTest& mTest;
};

ObjectTest::ObjectTest() {
  g_ddlLamp.RegisterIfRequired();
  DOCoreDDLDeclarations::Register(&MailboxStation::InitDOClass, &BareSession::InitDOClass);
  DDLDeclarations::LoadAll();
  mDOCore = std::make_unique<DOCore>([this] { return std::make_unique<Peers>(*this); });
  mDOCore->QueuePeriodicJobs();

  StationBase::SetLocalStation(kLocal);
  BareSession::CreateWellKnown(g_hdoSession)->Publish();
  PromotionReferee::CreateWellKnown(g_hdoPromotionReferee)->Publish();
  MailboxStation::Create()->Publish();
  DOClassesTable::GetDOClassesTable()->CreateObjectIDGenerators();
  for (const DOHandle station : {kPeer, kThird}) ReceiveDuplica(station, station, {});
}

ObjectTest::~ObjectTest() {
  mWaitingOperations.clear();
  mDOCore->GetCallRegister().CancelPendingCalls();
  for (RootDO& object : SelectionIteratorTemplate<RootDO>()) object.DeleteDuplicaMainRef();
  EXPECT_THAT(mDOCore->GetSelections().GetAll().GetNext({}), DOHandle()) << "An object is leaked";
  mDOCore.reset();
  WKHandle::Cleanup();
  DOClassesTable::TearDownDOClassesTable();
  DDLDeclarations::ResetDOClassIDs();
  MethodIDGenerator::CleanupMethodIDTable();
  DDLDeclarations::UnloadAll();
}

std::vector<Bytes> ObjectTest::TakeSent(DOHandle station) {
  return std::exchange(RefTemplate<MailboxStation>(station)->inbox, {});
}

std::unique_ptr<Message> ObjectTest::MessageFrom(DOHandle sender, const Bytes& payload) {
  auto message = std::make_unique<Message>();
  message->AppendRaw(payload.data(), payload.size());
  message->SetSourceStation(sender.GetValue());
  return message;
}

void ObjectTest::Request(DOHandle sender, uint32_t method, const Bytes& arguments) {
  const auto request =
      MessageFrom(sender, Encoded(uint32_t{1}, method, BufferTail{Buffer(arguments)}));
  mDOCore->GetDOProtocolServer().ProcessRequest(*request);
}

void ObjectTest::ReceiveDuplica(DOHandle object, DOHandle master, const Bytes& datasets) {
  Request(master, DOProtocolClient::kCreateDuplica,
          Encoded(object, master, uint8_t{2}, *MessageFrom(master, datasets)->GetBuffer()));
}

Lamp& ObjectTest::MasterLamp() {
  Lamp& lamp = *Lamp::Create();
  EXPECT_TRUE(lamp.Publish());
  EXPECT_TRUE(lamp.AddDuplicaLocation(kLocal, kPeer, false, {}));
  TakeSent(kPeer);
  return lamp;
}

Lamp& ObjectTest::DuplicaLamp() {
  ReceiveDuplica(kRemoteLamp, kPeer, {1, 10, 20, 1, 30, 40});
  return *RefTemplate<Lamp>(kRemoteLamp);
}

}  // namespace Dideze
