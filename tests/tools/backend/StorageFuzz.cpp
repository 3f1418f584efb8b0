// What the back end has saved, damaged so that the database itself is sound.

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/EntitiesService.h"
#include "backend/services/MessagingService.h"
#include "backend/services/ScoresService.h"
#include "middleware/support/MiddlewareTest.h"
#include "support/TempFolder.h"
#include "support/fuzz/Fuzz.h"

namespace Dideze {
namespace {

constexpr uint32_t kPlayer = 4, kFriend = 5;
constexpr QKGuid kBand{0, 0, 0, 1}, kCharacter{0, 0, 0, 2};
constexpr char kSong[] = "slowneon";

struct Record {
  const char* kind;
  Storage::Bytes key, value;
};

std::vector<Record> SoundRecords() {
  const auto pack = [](const auto&... values) { return Storage::Pack(values...); };
  MessagingService::Letter letter;
  letter.recipientID = kPlayer;
  return {
      {"account", pack(kPlayer), pack(String("Ann;4"), Buffer(RandomKey().GetContent()))},
      {"friend request", pack(kPlayer, kFriend), {}},
      {"letter", pack(1u), pack(letter)},
      {"owner", pack(kBand), pack(kPlayer)},
      {"character", pack(kCharacter), pack(QKCharacter{})},
      {"band", pack(kBand),
       pack(QKDuvi{}, DateTime(), qList<QKGuid>{kCharacter}, qList<QKDuviTopScore>(1))},
      {"player's score", pack(kPlayer, int8_t{1}, String(kSong)), pack(100u)},
      {"band's score", pack(kBand, String(kSong)), pack(100u)},
      {"band's fans", pack(kBand), pack(100u)},
      {"battle", pack(1u), pack(String("duel"), Battle::Now())},
      {"battle's result", pack(1u, kBand), pack(Battle::Entry{.band = kBand, .score = 10})},
      {"battler's friends", pack(kPlayer), pack(std::vector<uint32_t>{kFriend})},
  };
}

class StorageFuzz : public MiddlewareTest {
 protected:
  /// Whether a back end can start from these records, and go on.
  bool Serve(const std::vector<Record>& records) {
    const TempFolder folder;
    {
      Storage storage(folder.Path());
      for (const auto& [kind, key, value] : records) storage.Put(kind, key, value);
      EXPECT_TRUE(storage.Save());
    }
    BackEndServer server("guest-secret", folder.Path());
    Battle& battle = server.FindService<BattlesService>()->Open({.eventName = "duel"},
                                                                {.timeLeftInSeconds = 3600}, {});
    battle.Record({.band = kBand, .score = 20});
    server.GetAccounts().Create("Bob;8127391824", RandomKey());
    server.FindService<EntitiesService>()->Claim(kBand, kPlayer);
    return server.GetStorage().Save();
  }
};

TEST_F(StorageFuzz, Record) {
  const std::vector<Record> sound = SoundRecords();
  std::vector<std::string> seeds;
  for (size_t index = 0; index < sound.size(); ++index) {
    const auto& [kind, key, value] = sound[index];
    seeds.push_back(std::string{static_cast<char>(index), static_cast<char>(key.size())} +
                    FuzzSeed(key) + FuzzSeed(value));
  }
  Fuzz(seeds, [&](std::string_view input) {
    if (input.size() < 2) return false;
    std::vector<Record> records = sound;
    Record& changed = records[static_cast<uint8_t>(input[0]) % records.size()];
    const size_t keySize = static_cast<uint8_t>(input[1]);
    input.remove_prefix(2);
    changed.key = FuzzBytes(input.substr(0, keySize));
    changed.value = FuzzBytes(input.substr(std::min(keySize, input.size())));
    return Serve(records);
  });
}

}  // namespace
}  // namespace Dideze
