#include "game/net/support/LocalBackEnd.h"

#include <gtest/gtest.h>

#include "backend/BackEndServer.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "middleware/core/Scheduler.h"

using Dideze::Scheduler;
using Dideze::ScopedCS;

LocalBackEnd::LocalBackEnd(Factory make) : mMake(make) {
  Start(0);
  TheNet->GetServer()->SetAddress(Address());
}

LocalBackEnd::~LocalBackEnd() {
  Server& login = *TheNet->GetServer();
  if (login.IsConnected()) {
    login.Logout();
    Scheduler::WaitUntil(Dideze::kInfiniteTimeout,
                         [&] { return !login.GetSecureConnectionClient(); });
  }
  Kill();
}

String LocalBackEnd::Address() const { return "127.0.0.1:" + std::to_string(mServer->GetPort()); }

void LocalBackEnd::Kill() {
  ScopedCS lock(Scheduler::SystemLock());
  mServer.reset();
}

void LocalBackEnd::Restart() {
  const uint16_t port = mServer->GetPort();
  Kill();
  Start(port);
}

void LocalBackEnd::Start(uint16_t port) {
  ScopedCS lock(Scheduler::SystemLock());
  const auto guestPassword = SystemConfig("net", "server")->Find<String>("guest_password");
  mServer = mMake ? mMake(guestPassword) : std::make_unique<Dideze::BackEndServer>(guestPassword);
  EXPECT_TRUE(mServer->Listen(port));
}
