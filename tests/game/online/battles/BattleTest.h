#pragma once

#include "backend/services/BattlesService.h"
#include "game/online/service/ServiceTest.h"

/// The real game with a band that is out on tour, and a back end that has no battles yet.
class BattleTest : public ServiceTest {
 protected:
  void SetUp() override;

  /// Plugs a controller in for each, and seats their users.
  void Seat(std::initializer_list<Symbol> controllers);
  Dideze::BattlesService& Service();
  /// An hour of "papersatellites" in Harborlight, unless `change` says otherwise.
  Dideze::Battle& Open(std::string_view name,
                       const std::function<void(Dideze::QKDaziOpenBattleInfo&,
                                                Dideze::QKDaziBattleDetails&)>& change = {});

  TourDuviLocal* mBand = nullptr;
};
