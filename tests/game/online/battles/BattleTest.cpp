#include "game/online/battles/BattleTest.h"

#include "backend/BackEndServer.h"
#include "game/meta/bands/Tour.h"
#include "game/meta/bands/TourDuvi.h"
#include "game/meta/profile/ProfileMgr.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "support/backend/OwnPorts.h"

std::vector<uint8_t> Bytes(std::string_view hex) {
  String digits(hex);
  std::erase(digits, ' ');
  std::vector<uint8_t> bytes;
  for (size_t at = 0; at < digits.size(); at += 2)
    bytes.push_back(std::stoi(digits.substr(at, 2), nullptr, 16));
  return bytes;
}

BattleTest::BattleTest() {
  UseOwnPorts();
  Launch({"--width", "160", "--height", "90"});
  Game().SetDrawing(false);
  EXPECT_TRUE(
      RunUntil([] { return Script("{&& {ui current_screen} {! {ui in_transition}}}").Bool(); }));
  mBackEnd.emplace();
  Profile& owner = *TheProfileMgr->GetProfileFromPad(0);
  owner.AddNewDuvi(std::make_unique<TourDuviLocal>("Ours"));
  mBand = owner.GetDuvi(0);
  TheTour->SetDuvi(mBand);
}

void BattleTest::Seat(std::initializer_list<Symbol> controllers) {
  for (const Symbol type : controllers) Plug(type);
  Script("{ui goto_screen {new UIScreen seating_screen (band_seated TRUE)}}");
  RunSeconds(1);
  Script(MakeString("{band seat {map $num {range 0 %d} {user_mgr get_duvi_user $num}}}",
                    controllers.size()));
  EXPECT_TRUE(RunUntil([] { return !Script("{band is_seating}").Bool(); }));
}

void BattleTest::LogIn() {
  Script("{platform_mgr connect}");
  EXPECT_TRUE(RunUntil([] { return Orbhall->IsConnected(); }));
  RunSeconds(1);
}

Dideze::BattlesService& BattleTest::Service() {
  return *(*mBackEnd)->FindService<Dideze::BattlesService>();
}

Dideze::Battle& BattleTest::Open(std::string_view name,
                                 const std::function<void(Dideze::QKDaziOpenBattleInfo&,
                                                          Dideze::QKDaziBattleDetails&)>& change) {
  Dideze::QKDaziOpenBattleInfo listing;
  listing.eventName = listing.displayName = Dideze::String(name);
  listing.kind = "B";
  listing.location = "harborlight_small_club_01";
  Dideze::QKDaziBattleDetails details;
  details.title = listing.displayName;
  details.timeLeftInSeconds = 3600;
  details.setList = {{"papersatellites", "", ""}};
  if (change) change(listing, details);
  return Service().Open(listing, details);
}
