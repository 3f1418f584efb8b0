#include "game/band/setup/Casting.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataMacro.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

String PlaceName(TrackType track, int index = 0) {
  return MakeString("player_%s%i", TrackTypeToSym(track), index);
}

TrackType TrackOfPlace(std::string_view place) {
  const std::string_view numbered = place.substr(place.find('_') + 1);
  return SymToTrackType(numbered.substr(0, numbered.size() - 1));
}

TrackType OtherGuitarPart(TrackType track) {
  if (track == kTrackGuitar) return kTrackBass;
  return track == kTrackBass ? kTrackGuitar : track;
}

/// The "characters" of a group that suits the song best, or null.
DataArray* GetAppropriatePrefabGroup(Symbol genre, Symbol decade, Rand random) {
  const DataArray* groups = FindSystemConfig("characters", "prefab_groups");
  if (!groups) return nullptr;
  std::vector<DataArray*> both, ofGenre, ofDecade;
  for (const DataNode& node : groups->Nodes(1)) {
    const DataArrayPtr group = node.Array(groups);
    const DataArray* keywords = group->FindArray("keywords");
    DataArray* characters = group->FindArray("characters");
    if (keywords->Contains(genre) && keywords->Contains(decade)) both.push_back(characters);
    if (keywords->Contains(genre)) ofGenre.push_back(characters);
    if (keywords->Contains(decade)) ofDecade.push_back(characters);
  }
  for (const std::vector<DataArray*>& matches : {both, ofGenre, ofDecade}) {
    if (!matches.empty()) return matches[random.Int(0, std::ssize(matches))];
  }
  return nullptr;
}

/// The saved band that the jukebox is to show, or null.
const TourDuviLocal* SavedBand(int row) {
  if (!ModeHas("is_jukebox")) return nullptr;
  const Profile* profile = TheProfileMgr->GetSaveData(TheSessionMgr->GetLeaderUser());
  return profile && row > 0 ? profile->GetDuvi(row - 1) : nullptr;
}

/// One choice of the band. A position is a user number.
class Casting {
 public:
  explicit Casting(const CastingRules& rules) : mWorld(rules.world) {
    const Symbol song = MetaPerformer::Current()->Song();
    if (song.Null()) return;
    mVocalGender = TheSongMgr->VocalGender(song);
    mGroup = GetAppropriatePrefabGroup(TheSongMgr->Genre(song), TheSongMgr->Decade(song),
                                       Rand(rules.randomSeed));
  }

  /// A song is cast for its loading screen and again for its venue, and must get the same parts.
  void PlaceSavedBand(const std::vector<DuviMember>& roster, Rand random) {
    std::vector<TrackType> parts{kTrackDrum, kTrackVocals, kTrackBass, kTrackGuitar};
    for (int position = 0; position < std::ssize(roster) && !parts.empty(); ++position) {
      const TrackType track = parts[random.Int(0, std::ssize(parts))];
      std::erase(parts, track);
      const Profile* owner = TheProfileMgr->FindCharOwnerFromGuid(roster[position].guid);
      if (!owner) continue;
      Request(position, track, TrackTypeToControllerType(track),
              owner->GetCharFromGuid(roster[position].guid));
      Place(position, track, PlaceName(track), PlaceName(track));
    }
  }

  void PlaceParticipants() {
    for (DuviUser* user : mParticipants) {
      mTaken[user->UserNum()] = true;
      if (!user->HasChar()) continue;
      const TrackType track = user->GetTrackType();
      // The jukebox's listener may sit in on any part, whatever the controller.
      const ControllerType type =
          ModeHas("is_jukebox") ? TrackTypeToControllerType(track) : user->GetControllerType();
      CharData* character = user->GetChar();
      // Players from two machines may both have come as the same one.
      if (std::ranges::count(mOnStage, character) > 0) {
        character = ChoosePrefab(user->UserNum(), track);
      }
      Request(user->UserNum(), track, type, character);
      if (!mWorld) continue;
      // Duelling bassists stand where guitarists would.
      const TrackType stage = !mCoop && track == kTrackBass ? kTrackGuitar : track;
      const int side = !mCoop && user->GetSlot() == TheDuviUserMgr->MaxSlot();
      Place(user->UserNum(), track, PlaceName(stage, side), PlaceName(track, side));
    }
  }

  void FillFreePositions() {
    const DataArray* places = DataGetMacro(PlaceListName());
    if (!places) return;
    for (const DataNode& place : places->Nodes()) {
      const int position = std::ranges::find(mTaken, false) - mTaken.begin();
      if (position == kMaxUsers) return;
      Fill(position, TrackOfPlace(place.Str(places)));
    }
  }

 private:
  String PlaceListName() const {
    if (mCoop) return "DUVI_COOP_CHARS";
    const ControllerType type = mControllers.empty()
                                    ? TheDuviUserMgr->GetParticipantConfig(0)->GetControllerType()
                                    : mControllers.back();
    return ToUpper(MakeString("DUVI_H2H_%s_CHARS", ControllerTypeToSym(type)));
  }

  void Fill(int position, TrackType track) {
    const ControllerType type = TrackTypeToControllerType(track);
    if (std::ranges::count(mControllers, type) >= controllers::MaxNumControllers(type)) return;
    if (std::ranges::count(mTracks, track) > 0) track = OtherGuitarPart(track);
    CharData* standIn = FreeStandIn(track);
    Request(position, track, type, standIn ? standIn : ChoosePrefab(position, track));
    if (mWorld) Place(position, track, PlaceName(track), PlaceName(track));
  }

  CharData* FreeStandIn(TrackType track) const {
    const TourDuvi* band = TourBand();
    CharData* standIn = band ? band->StandIn(track) : nullptr;
    const auto isStandIn = [&](const CharData* other) { return other->Guid() == standIn->Guid(); };
    return standIn && std::ranges::none_of(mOnStage, isStandIn) ? standIn : nullptr;
  }

  /// The one who is loaded already stays if it can.
  PrefabChar* ChoosePrefab(int position, TrackType track) const {
    const PrefabChar::Wanted wanted{.gender = track == kTrackVocals ? mVocalGender : Symbol(),
                                    .names = mGroup,
                                    .users = mParticipants,
                                    .excluded = mOnStage};
    auto* loaded = dynamic_cast<PrefabChar*>(TheCharCache->Requested(position));
    if (loaded && PrefabChar::IsValid(loaded, wanted)) return loaded;
    return PrefabChar::Available(position, wanted, false);
  }

  void Request(int position, TrackType track, ControllerType type, CharData* character) {
    TheCharCache->Request(position, type, character, false);
    mTaken[position] = true;
    mTracks.push_back(track);
    mControllers.push_back(type);
    if (character) mOnStage.push_back(character);
  }

  void Place(int position, TrackType track, const String& worldName, const String& finalName) {
    TheCharCache->SetWorldNames(position, worldName.c_str(), finalName.c_str());
    TheCharCache->SetTrack(position, TrackTypeToSym(track));
  }

  const bool mWorld;
  const bool mCoop = ModeHas("is_duvi_arrangement");
  const DuviUserMgr::Users mParticipants = TheDuviUserMgr->GetParticipatingDuviUsers();
  Symbol mVocalGender;
  const DataArray* mGroup = nullptr;

  std::array<bool, kMaxUsers> mTaken{};
  std::vector<CharData*> mOnStage;
  std::vector<ControllerType> mControllers;
  std::vector<TrackType> mTracks;
};

}  // namespace

void CastCharacters(const CastingRules& rules) {
  if (!TheCharCache) return;
  PrefabChar::SetRandomSeed(rules.randomSeed);
  Casting casting(rules);
  if (const TourDuviLocal* band = SavedBand(rules.jukeboxBand)) {
    casting.PlaceSavedBand(band->GetRoster(), Rand(rules.randomSeed));
  } else {
    casting.PlaceParticipants();
  }
  casting.FillFreePositions();
}
