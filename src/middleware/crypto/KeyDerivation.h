#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string_view>

#include "middleware/base/RootObject.h"
#include "middleware/base/threads/CriticalSection.h"
#include "middleware/crypto/Key.h"

namespace Dideze {

class CallContext;

/// Remembers the last key derived under each id. Owned by the host; safe on any thread.
class KeyCache {
 public:
  /// False unless the id's key was derived from this same input.
  bool RetrieveKey(uint32_t id, std::span<const uint8_t> input, Key* key) const;
  void AddKey(uint32_t id, std::span<const uint8_t> input, const Key& key);

 private:
  struct Entry {
    Key input;
    Key key;
  };

  CriticalSection mLock;
  std::map<uint32_t, Entry> mEntries;
};

/// Turns a password into a principal's key. CreateKey does the work of InitializeKey, which is long
/// and the same for every principal, followed by FinalizeKey.
class KeyDerivation : public VirtualRootObject {
 public:
  virtual Key CreateKey(uint32_t principalID, std::string_view password) const = 0;
  virtual Key InitializeKey(std::string_view password) const = 0;
  virtual Key FinalizeKey(uint32_t principalID, const Key& initialKey) const = 0;

  /// The same as asynchronous calls; false when the call cannot start.
  virtual bool CreateKey(CallContext* context, uint32_t principalID, std::string_view password,
                         Key* result, KeyCache* cache) const = 0;
  virtual bool InitializeKey(CallContext* context, std::string_view password,
                             Key* result) const = 0;
  virtual bool FinalizeKey(CallContext* context, uint32_t principalID, const Key& initialKey,
                           Key* result) const = 0;
};

/// Iterated MD5. The counts are shared with the back end.
class MD5KeyDerivation : public KeyDerivation {
 public:
  static constexpr uint32_t kBaseIterations = 50'000;
  static constexpr uint32_t kIterationModulus = 512;

  Key CreateKey(uint32_t principalID, std::string_view password) const override;
  Key InitializeKey(std::string_view password) const override;
  Key FinalizeKey(uint32_t principalID, const Key& initialKey) const override;

  bool CreateKey(CallContext* context, uint32_t principalID, std::string_view password, Key* result,
                 KeyCache* cache) const override;
  bool InitializeKey(CallContext* context, std::string_view password, Key* result) const override;
  bool FinalizeKey(CallContext* context, uint32_t principalID, const Key& initialKey,
                   Key* result) const override;
};

}  // namespace Dideze
