#include "backend/services/EntitiesService.h"

#include <algorithm>

#include "backend/BackEndServer.h"
#include "backend/services/ScoresService.h"
#include "game/online/protocols/QKEntitiesClient.h"

namespace Dideze {
namespace {

constexpr char kOwnerRecord[] = "owner";
constexpr char kCharacterRecord[] = "character";
constexpr char kBandRecord[] = "band";

constexpr size_t kMaxNameBytes = 64;
constexpr size_t kMaxMottoBytes = 256;
constexpr size_t kMaxRecordBytes = 16 << 10;
/// A game has up to thirty at a time, and does not say which it has deleted.
constexpr int kMaxOwned = 500;

/// The owner of the back end's own bands.
constexpr uint32_t kHouse = 0;
constexpr char kHouseName[] = "the house";

bool IsPrintable(std::string_view text, size_t maxBytes) {
  return text.size() <= maxBytes && std::ranges::none_of(text, [](uint8_t c) { return c < ' '; });
}

bool IsName(std::string_view text) {
  return IsPrintable(text, kMaxNameBytes) && text.find_first_not_of(' ') != text.npos;
}

bool IsMotto(std::string_view text) { return IsPrintable(text, kMaxMottoBytes); }

int8_t Verdict(bool accepted) {
  return accepted ? EntitiesService::kAccepted : EntitiesService::kRejected;
}

}  // namespace

EntitiesService::EntitiesService(BackEndServer& server)
    : Service(server, QKEntitiesClient::kProtocolID) {
  using enum QKEntitiesClient::Method;
  DeclareMethod(kUpdateCharacter, &EntitiesService::UpdateCharacter);
  DeclareMethod(kUpdateCharSecData, &EntitiesService::UpdateCharSecData);
  DeclareMethod(kUpdateDuvi, &EntitiesService::UpdateDuvi);
  DeclareMethod(kIsLegalCharacterName, &EntitiesService::JudgeName);
  DeclareMethod(kIsLegalDuviName, &EntitiesService::JudgeName);
  DeclareMethod(kIsLegalDuviMotto, &EntitiesService::JudgeMotto);
  DeclareMethod(kGetDuvi, &EntitiesService::GetDuvi);
  DeclareMethod(kGetPresenceInfo, &EntitiesService::GetPresenceInfo);
  Load();
}

void EntitiesService::Load() {
  GetStorage().ForEach<QKGuid, uint32_t>(kOwnerRecord, [this](const QKGuid& guid, uint32_t player) {
    mOwners[guid] = player;
    ++mNumOwned[player];
  });
  GetStorage().ForEach<QKGuid, QKCharacter>(
      kCharacterRecord,
      [this](const QKGuid& guid, const QKCharacter& character) { mCharacters[guid] = character; });
  GetStorage().ForEach<QKGuid, Band>(
      kBandRecord, [this](const QKGuid& guid, const Band& band) { mBands[guid] = band; });
}

const QKDuvi* EntitiesService::FindDuvi(const QKGuid& guid) const {
  const auto found = mBands.find(guid);
  return found == mBands.end() ? nullptr : &found->second.record;
}

const QKCharacter* EntitiesService::FindCharacter(const QKGuid& guid) const {
  const auto found = mCharacters.find(guid);
  return found == mCharacters.end() ? nullptr : &found->second;
}

uint32_t EntitiesService::OwnerOf(const QKGuid& guid) const {
  const auto found = mOwners.find(guid);
  return found == mOwners.end() ? 0 : found->second;
}

bool EntitiesService::Claim(const QKGuid& guid, uint32_t player) {
  if (mOwners.contains(guid)) return mOwners[guid] == player;
  if (mNumOwned[player] == kMaxOwned) return false;
  ++mNumOwned[player];
  mOwners[guid] = player;
  GetStorage().Put(kOwnerRecord, Storage::Pack(guid), Storage::Pack(player));
  return true;
}

template <class Record>
bool EntitiesService::Accepts(const QKGuid& guid, const Record& record) {
  if (Storage::Pack(record).size() > kMaxRecordBytes) return Refuse<bool>(Result::kInvalidArgument);
  return Claim(guid, GetCallerPID()) || Refuse<bool>(Result::kAccessDenied);
}

void EntitiesService::AddHouseBand(const QKGuid& guid, const QKDuvi& band) {
  mOwners[guid] = kHouse;
  mBands[guid].record = band;
}

// What follows the ";" is the password.
String EntitiesService::PublicName(uint32_t player) const {
  if (!Server().GetAccounts().IsPlayer(player)) return {};
  const std::string& name = Server().GetAccounts().Find(player)->name.Str();
  return name.substr(0, name.find(';'));
}

void EntitiesService::UpdateCharacter(const QKGuid& guid, const QKCharacter& character, int8_t,
                                      int8_t* verdict, uint32_t*) {
  if (!Accepts(guid, character)) return;
  *verdict = Verdict(IsName(character.m_strName));
  if (*verdict != kAccepted) return;
  mCharacters[guid] = character;
  mCharacters[guid].m_uiOwnerPID = GetCallerPID();
  GetStorage().Put(kCharacterRecord, Storage::Pack(guid), Storage::Pack(mCharacters[guid]));
}

void EntitiesService::UpdateCharSecData(const QKGuid& guid, uint32_t money, uint32_t*) {
  if (!Claim(guid, GetCallerPID())) return Refuse(Result::kAccessDenied);
  if (!FindCharacter(guid)) return;
  mCharacters[guid].m_uiMoney = money;
  GetStorage().Put(kCharacterRecord, Storage::Pack(guid), Storage::Pack(mCharacters[guid]));
}

void EntitiesService::UpdateDuvi(const QKGuid& guid, const QKDuvi& band, int8_t,
                                 const qList<QKGuid>& members,
                                 const qList<QKDuviTopScore>& topScores, int8_t* verdict,
                                 uint32_t*) {
  Band changed{.record = band, .members = members, .topScores = topScores};
  if (!Accepts(guid, changed)) return;
  *verdict = Verdict(IsName(band.m_strName) && IsMotto(band.m_strMotto));
  if (*verdict != kAccepted) return;
  changed.record.m_uiOwnerPID = GetCallerPID();
  if (FindDuvi(guid)) changed.created = mBands[guid].created;
  mBands[guid] = changed;
  GetStorage().Put(kBandRecord, Storage::Pack(guid), Storage::Pack(changed));
}

int8_t EntitiesService::JudgeName(const String& name, int8_t) { return Verdict(IsName(name)); }

int8_t EntitiesService::JudgeMotto(const String& motto, int8_t) { return Verdict(IsMotto(motto)); }

QKDuviProfile EntitiesService::GetDuvi(const QKGuid& guid) {
  if (!FindDuvi(guid)) return Refuse<QKDuviProfile>(Result::kInvalidArgument);
  const Band& band = mBands[guid];
  const ScoresService& scores = *Server().FindService<ScoresService>();
  const uint32_t owner = band.record.m_uiOwnerPID;
  QKDuviProfile profile{.band = band.record,
                        .created = band.created,
                        .fans = scores.Fans().ScoreOf(guid),
                        .tourScore = scores.Bands(ScoresService::kCareer).ScoreOf(guid),
                        .owner = {owner == kHouse ? kHouseName : PublicName(owner)},
                        .topScores = band.topScores};
  for (const QKGuid& member : band.members) {
    if (const QKCharacter* character = FindCharacter(member)) {
      profile.members.push_back(
          {character->m_strName, member, {PublicName(character->m_uiOwnerPID)}});
    }
  }
  return profile;
}

void EntitiesService::GetPresenceInfo(const qList<QKPlatformGuid>& users,
                                      qList<QKPresenceInfo>* presence) {
  for (const QKPlatformGuid& user : users) {
    const Accounts::Account* account = Server().GetAccounts().FindByName(user.m_strName);
    presence->push_back({user, account && Server().FindLoginOf(account->id)});
  }
}

}  // namespace Dideze
