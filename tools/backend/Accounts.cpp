#include "backend/Accounts.h"

#include <algorithm>

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/crypto/KeyDerivation.h"
#include "platform/net/SecureRandom.h"

namespace Dideze {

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
  const uint32_t id = mAccounts.rbegin()->first + 1;
  if (!mIDs.emplace(name, id).second) return nullptr;
  return &(mAccounts[id] = {id, name, MD5KeyDerivation().FinalizeKey(id, initialKey)});
}

const Accounts::Account* Accounts::Find(uint32_t id) const {
  const auto found = mAccounts.find(id);
  return found != mAccounts.end() ? &found->second : nullptr;
}

const Accounts::Account* Accounts::FindByName(const String& name) const {
  const auto found = mIDs.find(name);
  return found != mIDs.end() ? Find(found->second) : nullptr;
}

bool Accounts::AreSamePlayer(uint32_t first, uint32_t second) const {
  const auto secretOf = [this](uint32_t id) {
    const std::string name = IsPlayer(id) ? Find(id)->name.Str() : "";
    return name.substr(std::min(name.find(';'), name.size()));
  };
  return first == second || (!secretOf(first).empty() && secretOf(first) == secretOf(second));
}

}  // namespace Dideze
