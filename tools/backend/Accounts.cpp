#include "backend/Accounts.h"

#include <algorithm>

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/crypto/KeyDerivation.h"
#include "platform/net/SecureRandom.h"

namespace Dideze {

namespace {

std::string_view SecretOf(const String& name) {
  const std::string_view text = name.Str();
  return text.substr(std::min(text.find(';'), text.size()));
}

}  // namespace

Key RandomKey() {
  Key key;
  platform::FillSecureRandom(key.PrepareContent(Ticket::kSessionKeyLength));
  return key;
}

Accounts::Accounts(const String& guestPassword) {
  constexpr uint32_t kOwnID = Credentials::kBackEndPrincipalID;
  static_assert(kGuestID == kOwnID + 1);
  mAccounts[kOwnID] = {kOwnID, "", RandomKey()};
  Create("guest", MD5KeyDerivation().InitializeKey(guestPassword));
}

const Accounts::Account* Accounts::Create(const String& name, const Key& initialKey) {
  if (mIDs.contains(name)) return nullptr;
  if (Account* known = FindBySecret(name, initialKey)) {
    mIDs.erase(known->name);
    mIDs[name] = known->id;
    known->name = name;
    return known;
  }
  const uint32_t id = mAccounts.rbegin()->first + 1;
  mIDs[name] = id;
  return &(mAccounts[id] = {id, name, MD5KeyDerivation().FinalizeKey(id, initialKey)});
}

Accounts::Account* Accounts::FindBySecret(const String& name, const Key& initialKey) {
  const std::string_view secret = SecretOf(name);
  if (secret.empty()) return nullptr;
  for (auto& [id, account] : mAccounts) {
    if (IsPlayer(id) && SecretOf(account.name) == secret &&
        account.key == MD5KeyDerivation().FinalizeKey(id, initialKey)) {
      return &account;
    }
  }
  return nullptr;
}

const Accounts::Account* Accounts::Find(uint32_t id) const {
  const auto found = mAccounts.find(id);
  return found != mAccounts.end() ? &found->second : nullptr;
}

const Accounts::Account* Accounts::FindByName(const String& name) const {
  const auto found = mIDs.find(name);
  return found != mIDs.end() ? Find(found->second) : nullptr;
}

}  // namespace Dideze
