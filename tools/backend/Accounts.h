#pragma once

#include <map>

#include "middleware/crypto/Key.h"

namespace Dideze {

/// The principals that the back end knows, itself and the guest among them. Owned by the
/// BackEndServer.
class Accounts {
 public:
  struct Account {
    uint32_t id = 0;
    String name;
    Key key;  ///< Seals what only the principal may read.
  };

  static constexpr uint32_t kGuestID = 3;
  static constexpr size_t kMaxNameLength = 256;

  explicit Accounts(const String& guestPassword);

  /// `initialKey` is what a station derives from the password. Null when the name is taken.
  /// A player who takes another name keeps their account: their names end in the same secret.
  const Account* Create(const String& name, const Key& initialKey);

  /// Null when there is none. The back end itself has no name.
  const Account* Find(uint32_t id) const;
  const Account* FindByName(const String& name) const;
  bool IsPlayer(uint32_t id) const { return id > kGuestID && Find(id); }

 private:
  Account* FindBySecret(const String& name, const Key& initialKey);

  std::map<uint32_t, Account> mAccounts;
  std::map<String, uint32_t> mIDs;
};

/// A key that nobody can guess.
Key RandomKey();

}  // namespace Dideze
