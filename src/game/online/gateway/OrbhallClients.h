#pragma once

#include "game/online/gateway/OrbhallGateway.h"
#include "game/online/protocols/QKConfigClient.h"
#include "game/online/protocols/QKDaziClient.h"
#include "game/online/protocols/QKEntitiesClient.h"
#include "game/online/protocols/QKLeaderboardsClient.h"
#include "game/online/protocols/QKScoresClient.h"

/// The protocols of one login, lent to the server's service clients. Made and destroyed under the
/// system lock.
struct OrbhallGateway::Clients {
  explicit Clients(Server& server);
  ~Clients();

  Server& server;
  Dideze::QKScoresClient scores;
  Dideze::QKLeaderboardsClient leaderboards;
  Dideze::QKEntitiesClient entities;
  Dideze::QKConfigClient config;
  Dideze::QKDaziClient battles;
};
