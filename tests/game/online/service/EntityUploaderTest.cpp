#include "backend/services/EntitiesService.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/tour/TourDuvi.h"
#include "game/online/gateway/EntityUploader.h"
#include "game/online/service/ServiceTest.h"

namespace {

using Uploader = ServiceTest;

TEST_F(Uploader, AProfileGoesUpAndWhatWasRejectedIsNamed) {
  const auto character = std::make_shared<TourCharLocal>(DataArray::New().Get());
  character->SetCharName("Kim");
  Owner().AddNewChar(character);
  TourDuviLocal& good = NewBand("Us");
  TourDuviLocal& bad = NewBand(" ");
  LogIn();
  EXPECT_TRUE(TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester));
  EXPECT_FALSE(TheEntityUploader->VerifyDuviName("Us", nullptr, &mRequester));
  EXPECT_EQ(AwaitAnswer(), "0 1") << "It is busy";
  EXPECT_EQ(AwaitAnswer(), "1 0 (2  )");
  EXPECT_FALSE(character->IsDirtyUpload() || good.IsDirtyUpload() || good.IsNameUnchecked());
  EXPECT_TRUE(bad.IsNameUnchecked());
  const auto* kept = BackEnd().FindService<Dideze::EntitiesService>()->FindCharacter(
      OrbhallGateway::VtToQKGuid(character->Guid()));
  ASSERT_NE(kept, nullptr);
  EXPECT_EQ(kept->m_strName.Str(), "Kim");

  // Nothing is due until a minute has passed, and then only the money.
  BackEnd().requests.clear();
  character->SetDirty(true, TourSavable::kDirtyUploadSec);
  for (const size_t sent : {0, 1}) {
    TheEntityUploader->UpdateChar(character.get(), &mRequester);
    EXPECT_EQ(AwaitAnswer(), "1 0");
    ASSERT_EQ(BackEnd().requests.size(), sent);
    RunSeconds(61);
  }
  EXPECT_EQ(BackEnd().requests.front()[1], 3);
  EXPECT_FALSE(character->IsUploadSecNeeded());
}

TEST_F(Uploader, ALargeProfileGoesUpWhole) {
  std::vector<TourDuviLocal*> bands;
  for (int i = 0; i < 25; ++i) bands.push_back(&NewBand(MakeString("Band %d", i)));
  LogIn();
  TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester);
  EXPECT_EQ(AwaitAnswer(), "1 0");
  for (const TourDuviLocal* band : bands) EXPECT_FALSE(band->IsDirtyUpload()) << band->DuviName();
}

TEST_F(Uploader, AnUploadThatFailsOrTimesOutStaysDue) {
  TourDuviLocal* bands[] = {&NewBand("Offline"), &NewBand("Failed"), &NewBand("Late")};
  TheEntityUploader->UpdateDuvi(bands[0], &mRequester);
  EXPECT_EQ(AwaitAnswer(), "0 1");
  LogIn();
  BackEnd().answer = Bytes();
  TheEntityUploader->UpdateDuvi(bands[1], &mRequester);
  EXPECT_EQ(AwaitAnswer(), "0 1");
  BackEnd().silent = true;
  TheEntityUploader->UpdateFromProfile(&Owner(), &mRequester);
  EXPECT_EQ(AwaitAnswer(14.5f), "none");
  EXPECT_EQ(AwaitAnswer(), "0 1");
  for (const TourDuviLocal* band : bands)
    EXPECT_TRUE(band->IsDirtyUpload() && band->IsNameUnchecked());
}

TEST_F(Uploader, ACheckSetsItsOwnFlagIfThereIsAnybodyToHaveOne) {
  TourDuviLocal& band = NewBand("Us");
  LogIn();
  TheEntityUploader->VerifyDuviName("Us", &band, &mRequester);
  EXPECT_EQ(AwaitAnswer(), "1 0");
  TheEntityUploader->VerifyDuviMotto("\n", &band, &mRequester);
  EXPECT_EQ(AwaitAnswer(), "1 2");
  EXPECT_TRUE(!band.IsNameUnchecked() && band.IsMottoUnchecked() && band.IsDirtyUpload());

  TheEntityUploader->VerifyCharName("Kim", nullptr, &mRequester);
  EXPECT_EQ(AwaitAnswer(), "1 0");
  TheEntityUploader->UpdateDuvi(&band, &mRequester);
  Owner().DeleteDuvi(band.Guid());
  EXPECT_EQ(AwaitAnswer(), "1 0");
}

}  // namespace
