#pragma once

#include <map>

#include "backend/Service.h"
#include "game/online/protocols/QKEntityRecords.h"

namespace Dideze {

/// Keeps characters and bands. Each belongs to the player who was first to speak of it.
class EntitiesService : public Service {
 public:
  /// The verdicts on a name or a motto.
  static constexpr int8_t kAccepted = 0;
  static constexpr int8_t kRejected = 2;

  explicit EntitiesService(BackEndServer& server);

  /// Each is null until one has been accepted.
  const QKDuvi* FindDuvi(const QKGuid& guid) const;
  const QKCharacter* FindCharacter(const QKGuid& guid) const;
  /// Whether the character or band is that player's, as it becomes if it is nobody's and the player
  /// has not too many.
  bool Claim(const QKGuid& guid, uint32_t player);
  /// 0 for nobody.
  uint32_t OwnerOf(const QKGuid& guid) const;
  /// A band of the back end's own, which no player can claim.
  void AddHouseBand(const QKGuid& guid, const QKDuvi& band);
  /// What others may see of a player's login name; empty for nobody.
  String PublicName(uint32_t player) const;

 private:
  struct Band {
    QKDuvi record;
    DateTime created = DateTime::GetSystemTime();
    qList<QKGuid> members;
    qList<QKDuviTopScore> topScores;

    static constexpr std::tuple kFields{&Band::record, &Band::created, &Band::members,
                                        &Band::topScores};
  };

  void Load();
  /// Whether the caller may change it to that. Fails the call otherwise.
  template <class Record>
  bool Accepts(const QKGuid& guid, const Record& record);
  void UpdateCharacter(const QKGuid& guid, const QKCharacter& character, int8_t, int8_t* verdict,
                       uint32_t*);
  void UpdateCharSecData(const QKGuid& guid, uint32_t money, uint32_t*);
  void UpdateDuvi(const QKGuid& guid, const QKDuvi& band, int8_t, const qList<QKGuid>& members,
                  const qList<QKDuviTopScore>& topScores, int8_t* verdict, uint32_t*);
  int8_t JudgeName(const String& name, int8_t);
  int8_t JudgeMotto(const String& motto, int8_t);
  QKDuviProfile GetDuvi(const QKGuid& guid);
  void GetPresenceInfo(const qList<QKPlatformGuid>& users, qList<QKPresenceInfo>* presence);

  std::map<QKGuid, uint32_t> mOwners;
  std::map<uint32_t, int> mNumOwned;  ///< By player.
  std::map<QKGuid, QKCharacter> mCharacters;
  std::map<QKGuid, Band> mBands;
};

}  // namespace Dideze
