#include "game/net/peer/DidezeSession.h"

#include "engine/os/user/PlatformMgr.h"
#include "engine/system/CriticalSection.h"
#include "engine/system/Debug.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/peer/Declarations.h"
#include "middleware/base/SystemError.h"
#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/SessionClock.h"
#include "middleware/session/Station.h"

using Dideze::DuplicatedObject;
using Dideze::Scheduler;
using Dideze::ScopedCS;
using Dideze::Session;
using Dideze::Station;
using Dideze::SystemError;

namespace {

/// The facade of the last session, while it leaves.
struct Teardown {
  std::unique_ptr<Dideze::VuvU> facade;
  Dideze::CallContext context;
};

std::unique_ptr<Teardown> sTeardown;

// A session that listens can be joined. One that does not needs no port, and so no network.
void CreateSession() {
  if (ThePlatformMgr->IsConnected() && Session::CreateSession(nullptr, true)) return;
  if (Session::CreateSession(nullptr, false)) return;
  Warn("The middleware cannot create a session: %s",
       SystemError::GetErrorString(SystemError::GetLast()).CStr());
}

}  // namespace

/// Hears of the middleware's operations, on the network thread.
class DidezeSession::VuvUCallback : public Dideze::OperationCallback {
 public:
  VuvUCallback() : OperationCallback(kPriority) {}

  void CallMethod(Dideze::Operation* operation) override {
    ScopedLock lock(mLock);
    if (const auto* change = Dideze::ChangeMasterStationOperation::DynamicCast(operation)) {
      mHostLeft |= change->GetTargetHandle().IsA(Session::s_uiClassID) &&
                   change->GetNewMasterStation() == Station::GetLocalStation();
    } else if (const auto* removal = Dideze::RemoveFromStoreOperation::DynamicCast(operation)) {
      const Dideze::DOHandle object = removal->GetTargetHandle();
      if (!object.IsA(Station::s_uiClassID)) return;
      const Station* station = Station::Find(object);
      const bool isLoss = !station || station->GetState() != Station::Leaving;
      mDepartures.push_back({Station::ConvertDOHandleToID(object), isLoss});
    }
  }

  bool TakeHostLeft() {
    ScopedLock lock(mLock);
    return std::exchange(mHostLeft, false);
  }

  std::vector<Departure> TakeDepartures() {
    ScopedLock lock(mLock);
    return std::exchange(mDepartures, {});
  }

 private:
  static constexpr int32_t kPriority = 1000;

  CriticalSection mLock;
  bool mHostLeft = false;
  std::vector<Departure> mDepartures;
};

DidezeSession::DidezeSession(bool create) : mCallback(std::make_unique<VuvUCallback>()) {
  FinishDeleting();
  ScopedCS lock(Scheduler::SystemLock());
  mFacade = std::make_unique<Dideze::VuvU>(Dideze::InitDOClasses);
  DuplicatedObject::GetOperationManager()->RegisterCallback(mCallback.get());
  if (create) CreateSession();
}

DidezeSession::~DidezeSession() {
  ScopedCS lock(Scheduler::SystemLock());
  DuplicatedObject::GetOperationManager()->UnregisterCallback(mCallback.get());
  sTeardown = std::make_unique<Teardown>();
  sTeardown->facade = std::move(mFacade);
  sTeardown->facade->Terminate(&sTeardown->context);
  TheNetMessenger->FlushMessages();
}

void DidezeSession::Poll() {
  if (sTeardown && !sTeardown->context.CallIsInProgress()) sTeardown.reset();
}

bool DidezeSession::StillDeleting() { return sTeardown != nullptr; }

void DidezeSession::FinishDeleting() {
  if (!sTeardown) return;
  sTeardown->context.Wait();
  sTeardown.reset();
}

uint32_t DidezeSession::LocalMachine() {
  return Station::ConvertDOHandleToID(Station::GetLocalStation());
}

uint32_t DidezeSession::HostMachine() {
  ScopedCS lock(Scheduler::SystemLock());
  return Station::ConvertDOHandleToID(Session::GetSessionMaster());
}

bool DidezeSession::IsMaster() {
  ScopedCS lock(Scheduler::SystemLock());
  const Session* session = Session::GetInstance();
  return session && session->IsADuplicationMaster();
}

bool DidezeSession::IsHostGoing() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!Session::GetInstance()) return false;
  const Station* host = Station::Find(Session::GetSessionMaster());
  return !host || host->IsDeparting() || host->IsFaulty();
}

uint64_t DidezeSession::SessionTimeMs() { return Dideze::SessionClock::GetTime().Millis(); }

std::vector<uint32_t> DidezeSession::OtherMachines() {
  ScopedCS lock(Scheduler::SystemLock());
  std::vector<uint32_t> machines;
  for (const Station& station : Dideze::SelectionIteratorTemplate<Station>()) {
    if (station.IsAPeer() && !station.IsDeparting()) machines.push_back(station.GetStationID());
  }
  return machines;
}

void DidezeSession::Drop(uint32_t machine) {
  ScopedCS lock(Scheduler::SystemLock());
  if (Station* station = Station::Find(Station::ConvertIDToDOHandle(machine))) {
    station->SignalFault(true);
  }
}

void DidezeSession::CancelJoinSession() {
  ScopedCS lock(Scheduler::SystemLock());
  Dideze::ObjDupProtocol::GetInstance()->StopToListen();
  for (Station& station : Dideze::SelectionIteratorTemplate<Station>()) {
    if (station.IsAPeer()) station.SignalFault(true);
  }
}

bool DidezeSession::HasHostLeft() { return mCallback->TakeHostLeft(); }

std::vector<DidezeSession::Departure> DidezeSession::TakeDepartures() {
  return mCallback->TakeDepartures();
}
