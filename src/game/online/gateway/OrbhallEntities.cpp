// The gateway's requests about characters, bands and their owners.

#include "engine/os/stream/MemStream.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/online/gateway/DuviProfileCache.h"
#include "game/online/gateway/OrbhallClients.h"
#include "game/online/records/PresenceResultList.h"

/// Makes the service's verdict the code of the completion message.
class OrbhallGateway::IdUpdater : public Updatable {
 public:
  int8_t* Answer() { return &mAnswer; }
  void Update(Message* completion) override {
    OrbhallOpCompleteMsg(completion->Data()).SetCode(mAnswer);
  }

 private:
  int8_t mAnswer = 0;
};

namespace {

Dideze::QKCharacter ToRecord(TourCharLocal& character, uint32_t owner) {
  MemStream data;
  character.SaveDb(data);
  return {.m_uiOwnerPID = owner,
          .m_strName = character.CharName(),
          .m_strHometown = character.Hometown().Str(),
          .m_bufData = Dideze::Buffer(data.Bytes()),
          .m_uiMoney = static_cast<uint32_t>(character.Money())};
}

Dideze::QKDuvi ToRecord(const TourDuvi& band, uint32_t owner) {
  return {.m_uiOwnerPID = owner,
          .m_strName = band.DuviName(),
          .m_strMotto = band.GetMotto(),
          .m_strHometown = band.Hometown().Str(),
          .m_strLogo = band.GetDuviLogoName(),
          .m_uiWorldFame = static_cast<uint32_t>(band.WorldFame()),
          .m_uiStarRating = static_cast<uint32_t>(band.StarRating()),
          .m_uiDifficultyRating = static_cast<uint32_t>(band.DifficultyRating()),
          .m_uiTourScore = static_cast<uint32_t>(band.TourScore(true))};
}

Dideze::qList<Dideze::QKGuid> MembersOf(const TourDuvi& band) {
  Dideze::qList<Dideze::QKGuid> guids;
  for (const DuviMember& member : band.GetRoster()) {
    guids.push_back(OrbhallGateway::VtToQKGuid(member.guid));
  }
  return guids;
}

Dideze::qList<Dideze::QKDuviTopScore> TopScoresOf(const TourDuvi& band) {
  Dideze::qList<Dideze::QKDuviTopScore> scores;
  for (const SongStatus& best : band.GetTopSongs(DuviData::kNumTopSongs)) {
    scores.push_back({.m_strSong = best.song.Str(),
                      .m_uiScore = static_cast<uint32_t>(best.score),
                      .m_uiExtra = static_cast<uint32_t>(best.stars)});
  }
  return scores;
}

/// Fills a profile of the cache, and takes it out again if the call ends in any other way.
class DuviRowConverter : public Updatable {
 public:
  DuviRowConverter(DuviProfileCache& cache, const VtGuid& band) : mCache(cache), mBand(band) {}
  ~DuviRowConverter() override {
    if (!mDone) mCache.InvalidateDuviProfile(mBand);
  }

  Dideze::QKDuviProfile* Answer() { return &mAnswer; }

  // The profile may have gone to another band meanwhile.
  void Update(Message*) override {
    mDone = true;
    if (RemoteDuviData* target = mCache.FindDuviProfile(mBand)) {
      target->Assign(Facts(), mAnswer.tourScore, mAnswer.band.m_uiTourScore, TopSongs());
    }
  }

 private:
  RemoteDuviData::Facts Facts() const {
    const Dideze::QKDuvi& band = mAnswer.band;
    return {.name = band.m_strName.Str(),
            .guid = mBand,
            .roster = Roster(),
            .fans = static_cast<int>(mAnswer.fans),
            .worldFame = static_cast<int>(band.m_uiWorldFame),
            .starRating = static_cast<int>(band.m_uiStarRating),
            .difficultyRating = static_cast<uint8_t>(band.m_uiDifficultyRating),
            .logoPatch = band.m_strLogo.Str(),
            .motto = band.m_strMotto.Str(),
            .creationDate = OrbhallGateway::FromServiceDate(mAnswer.created),
            .hometown = band.m_strHometown.CStr(),
            .ownerName = mAnswer.owner.m_strName.Str()};
  }

  std::vector<DuviMember> Roster() const {
    std::vector<DuviMember> roster;
    for (const Dideze::QKDuviMember& member : mAnswer.members) {
      roster.push_back({OrbhallGateway::QKToVtGuid(member.m_oGuid), member.m_strName.Str()});
    }
    return roster;
  }

  std::vector<SongStatus> TopSongs() const {
    std::vector<SongStatus> songs;
    for (const Dideze::QKDuviTopScore& best : mAnswer.topScores) {
      songs.push_back({.song = best.m_strSong.CStr(),
                       .name = best.m_strDisplayName.Str(),
                       .stars = static_cast<int>(best.m_uiExtra),
                       .score = static_cast<int>(best.m_uiScore)});
    }
    return songs;
  }

  DuviProfileCache& mCache;
  VtGuid mBand;
  Dideze::QKDuviProfile mAnswer;
  bool mDone = false;
};

}  // namespace

OrbhallGateway::EntityCall OrbhallGateway::BeginEntityCall(bool loggedIn, Vtn::Object* callback,
                                                           int callerValue) {
  if (!loggedIn) {
    SendFailure(callback, OrbhallOpCompleteMsg::kNotLoggedIn, callerValue);
    return {};
  }
  ContextWrapper* wrapper = mPool.NewContextWrapper(callback, nullptr, callerValue);
  if (!wrapper) return {};
  auto updater = std::make_unique<IdUpdater>();
  const EntityCall call{wrapper->GetContext(), updater->Answer()};
  wrapper->AdoptFiller(std::move(updater));
  return call;
}

void OrbhallGateway::UpdateChar(TourCharLocal* character, Vtn::Object* callback, int callerValue,
                                int flags) {
  const uint32_t owner =
      character ? PlayerIDOf(TheProfileMgr->FindPlayerNumFromTourchar(character)) : 0;
  const EntityCall call = BeginEntityCall(owner != 0, callback, callerValue);
  if (!call) return;
  mProfiles->InvalidateDuviProfileByMember(character->Guid());
  mClients->entities.CallUpdateCharacter(call.context, VtToQKGuid(character->Guid()),
                                         ToRecord(*character, owner), flags, call.code, nullptr);
}

void OrbhallGateway::UpdateCharSecData(TourCharLocal* character, Vtn::Object* callback,
                                       int callerValue) {
  const uint32_t owner =
      character ? PlayerIDOf(TheProfileMgr->FindPlayerNumFromTourchar(character)) : 0;
  if (const EntityCall call = BeginEntityCall(owner != 0, callback, callerValue)) {
    mClients->entities.CallUpdateCharSecData(call.context, VtToQKGuid(character->Guid()),
                                             character->Money(), nullptr);
  }
}

void OrbhallGateway::UpdateDuvi(TourDuvi* band, Vtn::Object* callback, int callerValue, int flags) {
  const uint32_t owner = band ? PlayerIDOf(TheProfileMgr->FindPlayerNumFromTourDuvi(band)) : 0;
  const EntityCall call = BeginEntityCall(owner != 0, callback, callerValue);
  if (!call) return;
  InvalidateDuviProfile(band->Guid());
  mClients->entities.CallUpdateDuvi(call.context, VtToQKGuid(band->Guid()), ToRecord(*band, owner),
                                    flags, MembersOf(*band), TopScoresOf(*band), call.code,
                                    nullptr);
}

void OrbhallGateway::VerifyCharName(std::string_view name, Vtn::Object* callback, int callerValue,
                                    int flags) {
  if (const EntityCall call = BeginEntityCall(IsConnected(), callback, callerValue)) {
    mClients->entities.CallIsLegalCharacterName(call.context, Dideze::String(name), flags,
                                                call.code);
  }
}

void OrbhallGateway::VerifyDuviName(std::string_view name, Vtn::Object* callback, int callerValue,
                                    int flags) {
  if (const EntityCall call = BeginEntityCall(IsConnected(), callback, callerValue)) {
    mClients->entities.CallIsLegalDuviName(call.context, Dideze::String(name), flags, call.code);
  }
}

void OrbhallGateway::VerifyDuviMotto(std::string_view motto, Vtn::Object* callback, int callerValue,
                                     int flags) {
  if (const EntityCall call = BeginEntityCall(IsConnected(), callback, callerValue)) {
    mClients->entities.CallIsLegalDuviMotto(call.context, Dideze::String(motto), flags, call.code);
  }
}

void OrbhallGateway::GetDuviProfile(const VtGuid& band, RemoteDuviData** out, Vtn::Object* callback,
                                    int callerValue) {
  *out = mProfiles->FindDuviProfile(band);
  if (*out || !IsConnected()) {
    if (callback) callback->Handle(OrbhallOpCompleteMsg(*out != nullptr, 0, 0), true);
    return;
  }
  ContextWrapper* wrapper = mPool.NewContextWrapper(callback, nullptr, callerValue);
  if (!wrapper) return;
  *out = mProfiles->GetNewProfile(band);
  auto converter = std::make_unique<DuviRowConverter>(*mProfiles, band);
  mClients->entities.CallGetDuvi(wrapper->GetContext(), VtToQKGuid(band), converter->Answer());
  wrapper->AdoptFiller(std::move(converter));
}

void OrbhallGateway::InvalidateDuviProfile(const VtGuid& band) {
  mProfiles->InvalidateDuviProfile(band);
}

void OrbhallGateway::GetPresenceInfo(std::span<const OnlineID* const> users,
                                     PresenceResultList& list, Vtn::Object* callback) {
  Call* call = BeginCall(list, callback);
  if (!call) return;
  Dideze::qList<Dideze::QKPlatformGuid> names;
  for (const OnlineID* user : users) names.push_back({user->GetName()});
  mClients->entities.CallGetPresenceInfo(call, names, list.Answer());
}
