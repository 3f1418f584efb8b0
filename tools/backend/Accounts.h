#pragma once

#include <map>

#include "backend/Storage.h"
#include "middleware/crypto/Key.h"

namespace Dideze {

/// The principals that the back end knows, itself and the guest among them. Owned by the
/// BackEndServer.
class Accounts {
 public:
  struct Account {
    uint32_t id = 0;
    String name;  ///< The login name; from a restart until the player is back, the alias.
    Key key;      ///< Seals what only the principal may read.

    /// What others are told, and what is saved: what follows a login name's ";" is the password, so
    /// the id stands in its place.
    String Alias() const;
  };

  static constexpr uint32_t kGuestID = 3;
  static constexpr size_t kMaxNameLength = 256;

  Accounts(const String& guestPassword, Storage& storage);

  /// The id of the first player, as long as there is none.
  void SetFirstPlayerID(uint32_t id) { mFirstPlayerID = id; }

  /// `initialKey` is what a station derives from the password. Null when the name is taken.
  /// A player who takes another name keeps their account: their names end in the same secret.
  const Account* Create(const String& name, const Key& initialKey);

  /// Null when there is none. The back end itself has no name.
  const Account* Find(uint32_t id) const;
  /// Takes an alias too.
  const Account* FindByName(const String& name) const;
  bool IsPlayer(uint32_t id) const { return id > kGuestID && Find(id); }

 private:
  const Account* FindBySecret(const String& name, const Key& initialKey) const;
  const Account& Add(const Account& account);

  Storage& mStorage;
  uint32_t mFirstPlayerID = kGuestID + 1;
  std::map<uint32_t, Account> mAccounts;
  std::map<String, uint32_t> mIDs;  ///< By name and by alias.
  /// The players whose names end in their password, by what that password comes to for any id.
  std::map<String, uint32_t> mIDsBySecret;
};

/// A key that nobody can guess.
Key RandomKey();

}  // namespace Dideze
