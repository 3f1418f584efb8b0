#include "game/online/battles/BattleTest.h"

#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"

void BattleTest::SetUp() {
  ServiceTest::SetUp();
  ASSERT_TRUE(
      RunUntil([] { return Script("{&& {ui current_screen} {! {ui in_transition}}}").Bool(); }));
  mBand = &NewBand("Ours");
  TheTour->SetDuvi(mBand);
}

void BattleTest::Seat(std::initializer_list<Symbol> controllers) {
  for (const Symbol type : controllers) Plug(type);
  Script("{ui goto_screen {new UIScreen seating_screen (band_seated TRUE)}}");
  RunSeconds(1);
  for (size_t num = 0; num < controllers.size(); ++num) {
    Script(MakeString("{band seat {user_mgr get_duvi_user %d}}", num));
    EXPECT_TRUE(RunUntil([] { return !Script("{band get is_seating}").Bool(); }));
  }
}

Dideze::BattlesService& BattleTest::Service() {
  return *BackEnd().FindService<Dideze::BattlesService>();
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
