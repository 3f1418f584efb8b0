#include "backend/services/Services.h"

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/ConfigService.h"
#include "backend/services/EntitiesService.h"
#include "backend/services/FriendsService.h"
#include "backend/services/LeaderboardsService.h"
#include "backend/services/LoginServices.h"
#include "backend/services/MatchMakingService.h"
#include "backend/services/MessagingService.h"

namespace Dideze {

void AddServices(BackEndServer& server) {
  server.AddService<TicketService>();
  server.AddService<AccountService>();
  server.AddService<ConnectionService>();
  server.AddService<NATTraversalService>();
  server.AddService<SearchService>(server.AddService<MatchMakingService>());
  server.AddService<FriendsService>();
  server.AddService<DeliveryService>(server.AddService<MessagingService>());
  server.AddService<ConfigService>();
  const auto& entities = server.AddService<EntitiesService>();
  server.AddService<LeaderboardsService>(server.AddService<ScoresService>(), entities);
  server.AddService<BattlesService>(entities);
}

}  // namespace Dideze
