#include "engine/os/stream/MemStream.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"
#include "support/EngineTest.h"

namespace {

class ProfileTest : public EngineTest {
 protected:
  ProfileTest()
      : EngineTest(R"(
          (profile_mgr (max_characters 2) (max_bands 1) (max_remote_bands 2))
          (sound (slider -96 -20 -10 0) (ratio_slider 0.5 1))
          (characters (prefab (ann (gender female)) (bob (gender male)) (cy (gender male) (valid 0))))
          (modifiers (features modifier_saving_feature)
             (modifiers (open unlocked (disables (modifier_saving_feature)) (activate {++ $uses}))
                        (secret hidden (disables (modifier_saving_feature))))))") {
    ContentMgr::Init();
    SongMgr::Init();
    for (const char* song : {"a", "b", "song"})
      TheSongMgr->AddSongData(SongFile(song), ".", kLocationDisc);
    ProfileMgr::Init();
    PrefabChar::Init();
    mProfile = TheProfileMgr->GetProfileFromPad(0);
    mProfile->SetSaveState(kSaveStateValid);
  }
  ~ProfileTest() override {
    PrefabChar::Terminate();
    ProfileMgr::Terminate();
    SongMgr::Terminate();
    ContentMgr::Terminate();
  }

  static DataArrayPtr SongFile(std::string_view name) {
    return Data(MakeString(R"((%s (name "Title") (artist "Al") (format 2) (anim_tempo 32)
        (song_scroll_speed 2000) (bank "a") (song (name "a") (midi_file "a") (tracks ()))))",
                           name));
  }

  DuviMember AddChar(std::string_view name) {
    const auto character = std::make_shared<TourCharLocal>(Data("(gender male) (height 0.5)"));
    character->SetCharName(name);
    mProfile->AddNewChar(character);
    return {character->Guid(), String(name)};
  }

  /// Lets the profile see somebody else's band with these members.
  VtGuid MeetBand(std::initializer_list<DuviMember> members) {
    TourDuviLocal band("Others");
    for (const DuviMember& member : members) band.AddMember(member);
    TheProfileMgr->CacheDuviData(&band);
    return band.Guid();
  }

  void FillProfile() {
    const DuviMember member = AddChar("Al");
    mProfile->AddNewDuvi(std::make_unique<TourDuviLocal>("Ours"));
    mProfile->GetDuvi(0)->AddMember(member);
    MeetBand({member});
    mProfile->UpdateSoloScore("song", kTrackBass, kDifficultyHard, 500);
    mProfile->RecordHighScore("song", 4, 900);
    mProfile->UnlockSong("song");
    mProfile->UnlockModifier("secret");
    mProfile->SetBeatComplete("shuffle", 3);
    mProfile->Options().SetLefty(true);
  }

  static void Fill(MemStream& stream, std::span<const uint8_t> bytes) {
    stream.Write(bytes.data(), bytes.size());
    stream.Seek(0);
  }

  Profile* mProfile = nullptr;
};

TEST_F(ProfileTest, AllThatIsSavedComesBack) {
  FillProfile();
  EXPECT_TRUE(TheProfileMgr->HasUnsavedDataForPad(0));
  MemStream stream(true);
  mProfile->Save(stream);
  mProfile->SaveLoadComplete(kSaveStateValid);
  EXPECT_FALSE(TheProfileMgr->HasUnsavedDataForPad(0));

  Profile loaded(0);
  stream.Seek(0);
  loaded.Load(stream);
  EXPECT_TRUE(stream.Eof() && !stream.Fail());
  EXPECT_FALSE(loaded.IsCharNameUnique("AL"));
  EXPECT_EQ(loaded.FindAllBandsForCharacterGuid(loaded.GetAllChars()[0]->Guid()).size(), 2u);
  EXPECT_EQ(loaded.GetSongHighScore("career", kTrackBass), 500);
  EXPECT_EQ(loaded.GetSongHighScore("song", kTrackNone), 900);
  EXPECT_TRUE(loaded.IsSongUnlocked("song") && loaded.IsModifierUnlocked("secret"));
  EXPECT_TRUE(loaded.IsBeatComplete("shuffle", 3) && loaded.Options().GetLefty());
}

TEST_F(ProfileTest, AStreamCutAnywhereLeavesTheProfileEmpty) {
  FillProfile();
  MemStream whole(true);
  mProfile->Save(whole);
  const std::vector<uint8_t> bytes = whole.TakeBytes();
  for (size_t size = 0; size < bytes.size(); ++size) {
    MemStream cut(true);
    Fill(cut, std::span(bytes).first(size));
    mProfile->Load(cut);
    ASSERT_TRUE(cut.Fail()) << size;
    ASSERT_EQ(mProfile->NumChars() + mProfile->GetSongHighScore("song", kTrackNone), 0) << size;
  }
}

TEST_F(ProfileTest, ReadsAStreamOfVersion0) {
  MemStream stream;
  stream << 0 << 0 << 0 << std::vector<Symbol>{"strumming"} << 1 << 2 << 3 << 4 << true << true;
  stream << 0 << 0;
  stream.Seek(0);
  mProfile->Load(stream);
  EXPECT_TRUE(stream.Eof() && !stream.Fail());
  EXPECT_TRUE(mProfile->IsLessonComplete("strumming"));
}

TEST_F(ProfileTest, OnlyBetterScoresCountAndTotalsAreCapped) {
  EXPECT_TRUE(mProfile->RecordHighScore("a", 5, 100));
  EXPECT_FALSE(mProfile->RecordHighScore("a", 5, 100));
  for (const char* song : {"a", "b"}) {
    mProfile->UpdateSoloScore(song, kTrackDrum, kDifficultyEasy, 1'900'000'000);
  }
  EXPECT_EQ(mProfile->GetSongHighScore("career", kTrackDrum), 2'000'000'000);
  mProfile->DeleteAll();
  EXPECT_EQ(mProfile->GetSongHighScore("a", kTrackDrum), 0);
  EXPECT_EQ(mProfile->GetSongHighScore("a", kTrackNone), 100);
}

TEST_F(ProfileTest, ACareerLeavesOutThePacksThatAreGone) {
  mProfile->UpdateSoloScore("a", kTrackDrum, kDifficultyEasy, 100);
  mProfile->UpdateSoloScore("gone", kTrackDrum, kDifficultyEasy, 1000);
  EXPECT_EQ(mProfile->GetSongHighScore("career", kTrackDrum), 100);
}

TEST_F(ProfileTest, KeepsAFewCopiesOfOtherBandsWhileItsCharactersPlayInThem) {
  const DuviMember al = AddChar("Al");
  const DuviMember bo = AddChar("Bo");
  EXPECT_EQ(mProfile->GetRemoteDuvi(MeetBand({})), nullptr);
  const VtGuid oldest = MeetBand({al});
  const VtGuid solo = MeetBand({al});
  const VtGuid duo = MeetBand({al, bo});
  EXPECT_EQ(mProfile->GetRemoteDuvi(oldest), nullptr);

  mProfile->DeleteChar(al.guid);
  EXPECT_EQ(mProfile->GetRemoteDuvi(solo), nullptr);
  EXPECT_EQ(mProfile->GetRemoteDuvi(duo)->RosterSize(), 1);
}

TEST_F(ProfileTest, APeersBandNamesNoPathAndShowsNoUncheckedName) {
  MemStream stream;
  stream << 6 << "Band" << VtGuid() << std::vector<DuviMember>{{VtGuid(), "Rude Name", true}};
  stream << 0 << 0 << 0 << 0 << 1 << uint8_t{0} << "../../secret" << 0 << "" << DateTime() << "";
  stream << 0 << "";
  stream.Seek(0);
  RemoteDuviData band;
  band.Load(stream);
  EXPECT_TRUE(stream.Eof() && !stream.Fail());
  EXPECT_EQ(band.GetDuviLogo(), "ui/image/bandlogo_buhhescs4_keep.png");
  EXPECT_EQ(band.GetRoster()[0].name, "XXXX XXXX");
}

TEST_F(ProfileTest, TheOptionsRecordHasItsSizeAndANewerOneChangesNothing) {
  Script("{profile_mgr set_username \"Al\"} {profile_mgr set_crowd_volume 1}");
  MemStream stream(true);
  TheProfileMgr->SaveGlobalOptions(stream);
  EXPECT_EQ(stream.Size(), 175);
  EXPECT_EQ(TheProfileMgr->GetGlobalOptionsSize(), 175);

  TheProfileMgr->SetCrowdVolume(99);
  EXPECT_EQ(TheProfileMgr->GetCrowdVolumeDb(), 0);
  stream.Seek(0);
  TheProfileMgr->LoadGlobalOptions(stream);
  EXPECT_EQ(TheProfileMgr->GetCrowdVolumeDb(), -20);

  std::vector<uint8_t> bytes = stream.TakeBytes();
  bytes[0] = 4;
  MemStream newer(true);
  Fill(newer, bytes);
  TheProfileMgr->SetCrowdVolume(2);
  TheProfileMgr->LoadGlobalOptions(newer);
  EXPECT_TRUE(newer.Fail());
  EXPECT_EQ(TheProfileMgr->GetCrowdVolumeDb(), -10);
}

TEST_F(ProfileTest, VideoAndAudioLagAreSetIndependently) {
  EXPECT_EQ(Script("{profile_mgr get_sync_offset -1}"), 19.0f);
  TheProfileMgr->SetExcessAudioLag(40);
  TheProfileMgr->SetExcessVideoLag(15);
  EXPECT_EQ(TheProfileMgr->GetExcessAudioLag(), 40);
  EXPECT_EQ(TheProfileMgr->GetSyncOffset(-1), 4);
}

TEST_F(ProfileTest, AFeatureStaysOffUntilItsLastModifierEndsAndThenCheatersArePurged) {
  ModifierMgr modifiers;
  modifiers.ActivateModifier("secret");
  EXPECT_FALSE(modifiers.IsModifierActive("secret"));
  EXPECT_TRUE(modifiers.IsHidden(2));

  mProfile->UnlockModifier("secret");
  for (const char* mod : {"open", "open", "secret", "unknown"}) modifiers.ActivateModifier(mod);
  EXPECT_EQ(Script("$uses"), 1);
  modifiers.ToggleModifierActive("open");
  EXPECT_FALSE(modifiers.IsFeatureEnabled(ModifierMgr::kSavingFeature));
  modifiers.ToggleModifierActive("secret");
  EXPECT_EQ(mProfile->GetSaveState(), kSaveStatePurge);
}

TEST_F(ProfileTest, ACharactersMoneyAloneIsReasonToUpload) {
  TourCharLocal& character = *mProfile->GetCharFromGuid(AddChar("Al").guid);
  character.SetDirty(false, TourSavable::kDirtyUpload | TourSavable::kDirtyUploadSec);
  EXPECT_FALSE(TheProfileMgr->NeedsUpload());
  character.SetDirty(true, TourSavable::kDirtyUploadSec);
  EXPECT_TRUE(TheProfileMgr->NeedsUpload());
  character.UploadAttempted();
  EXPECT_FALSE(TheProfileMgr->NeedsUpload()) << "too soon after the last attempt";
}

TEST_F(ProfileTest, PrefabDrawsRepeatWithTheSeedAndHonourWhatIsWanted) {
  const auto draws = [] {
    PrefabChar::SetRandomSeed(7);
    String names;
    for (int i = 0; i < 12; ++i) names += PrefabChar::Available(0, {}, false)->PrefabName().Str();
    return names;
  };
  EXPECT_EQ(draws(), draws());
  EXPECT_TRUE(Contains(draws(), "ann") && Contains(draws(), "bob") && !Contains(draws(), "cy"));

  const DataArrayPtr names = Data("group ann");
  CharData* const bob[] = {PrefabChar::Find("bob")};
  EXPECT_EQ(PrefabChar::Available(1, {.gender = "male", .names = names}, true), bob[0]);
  EXPECT_EQ(PrefabChar::Available(1, {.gender = "male", .excluded = bob}, true), nullptr);
  EXPECT_EQ(mWarnings.Take("No prefab"), 1);
}

TEST_F(ProfileTest, ADescriptionRunsNothingAndReportsWhatItLacks) {
  CharDesc description(Data("(gender {set $ran 1}) (height 1) (outfit (hair bob (colors 3)))"));
  EXPECT_FALSE(description.Valid());
  EXPECT_TRUE(description.GetGender().Null());
  EXPECT_EQ(Script("$ran"), 0);
  EXPECT_EQ(CharDesc::GetHeightIndex(description.Height()), 4);
  EXPECT_EQ(description.OutfitColor("hair", "bob", 0), 3);
  EXPECT_EQ(description.OutfitColor("hair", "bob", 1), 0);
  EXPECT_TRUE(description.SelectedOutfit("shoes").Null());
  EXPECT_EQ(mWarnings.Take("has no shoes"), 1);
}

}  // namespace
