#pragma once

#include "backend/services/BattlesService.h"
#include "e2e/harness/AppTest.h"
#include "game/net/support/LocalBackEnd.h"

class TourDuviLocal;

/// Hexadecimal digits, between which spaces do not count.
std::vector<uint8_t> Bytes(std::string_view hex);

/// The real game with a band that is out on tour, and a back end that has no battles yet.
class BattleTest : public AppTest {
 protected:
  BattleTest();

  /// Plugs a controller in for each, and seats their users.
  void Seat(std::initializer_list<Symbol> controllers);
  void LogIn();
  Dideze::BattlesService& Service();
  /// An hour of "papersatellites" in Harborlight, unless `change` says otherwise.
  Dideze::Battle& Open(std::string_view name,
                       const std::function<void(Dideze::QKDaziOpenBattleInfo&,
                                                Dideze::QKDaziBattleDetails&)>& change = {});

  std::optional<LocalBackEnd> mBackEnd;
  TourDuviLocal* mBand = nullptr;
};
