#include "backend/Accounts.h"

#include <algorithm>

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/crypto/ChecksumAlgorithm.h"
#include "middleware/crypto/KeyDerivation.h"
#include "platform/net/SecureRandom.h"

namespace Dideze {

namespace {

constexpr char kRecord[] = "account";

std::string_view SecretOf(const String& name) {
  const std::string_view text = name.Str();
  return text.substr(std::min(text.find(';'), text.size()));
}

/// Each id takes another number of the same steps from the password to the key. The rest of them
/// lead to where all ids would end.
String EndOf(uint32_t id, const Key& key) {
  constexpr uint32_t kSteps = MD5KeyDerivation::kIterationModulus;
  return MD5Checksum::MD5DerivedKey(key.GetContent(), kSteps - id % kSteps).ToString();
}

}  // namespace

Key RandomKey() {
  Key key;
  platform::FillSecureRandom(key.PrepareContent(Ticket::kSessionKeyLength));
  return key;
}

String Accounts::Account::Alias() const {
  const size_t end = name.Str().find(';');
  return end == std::string::npos ? name : name.Str().substr(0, end + 1) + std::to_string(id);
}

Accounts::Accounts(const String& guestPassword, Storage& storage) : mStorage(storage) {
  constexpr uint32_t kOwnID = Credentials::kBackEndPrincipalID;
  static_assert(kGuestID == kOwnID + 1);
  mAccounts[kOwnID] = {kOwnID, "", RandomKey()};
  Add({kGuestID, "guest", MD5KeyDerivation().CreateKey(kGuestID, guestPassword)});
  mStorage.ForEach<uint32_t, String, Buffer>(
      kRecord, [this](uint32_t id, const String& name, const Buffer& key) {
        Add({id, name, Key(key.GetContent())});
      });
}

const Accounts::Account& Accounts::Add(const Account& account) {
  mIDs[account.name] = mIDs[account.Alias()] = account.id;
  if (!SecretOf(account.name).empty()) mIDsBySecret[EndOf(account.id, account.key)] = account.id;
  return mAccounts[account.id] = account;
}

const Accounts::Account* Accounts::Create(const String& name, const Key& initialKey) {
  if (mIDs.contains(name)) return nullptr;
  const Account* known = FindBySecret(name, initialKey);
  const uint32_t last = mAccounts.rbegin()->first;
  const uint32_t id = known ? known->id : IsPlayer(last) ? last + 1 : mFirstPlayerID;
  if (known) {
    mIDs.erase(known->Alias());
    mIDs.erase(known->name);
  }
  const Account& account = Add({id, name, MD5KeyDerivation().FinalizeKey(id, initialKey)});
  mStorage.Put(kRecord, Storage::Pack(id),
               Storage::Pack(account.Alias(), Buffer(account.key.GetContent())));
  return &account;
}

const Accounts::Account* Accounts::FindBySecret(const String& name, const Key& initialKey) const {
  const std::string_view secret = SecretOf(name);
  const auto found = mIDsBySecret.find(EndOf(0, initialKey));
  if (secret.empty() || found == mIDsBySecret.end()) return nullptr;
  const Account* account = Find(found->second);
  const std::string_view known = SecretOf(account->name);
  return known == secret || known == SecretOf(account->Alias()) ? account : nullptr;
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
