#pragma once

#include <compare>
#include <cstdint>

#include "middleware/rmc/Codec.h"

namespace Dideze {

class StringStream;

/// Tells the objects of one class apart. 0 is "not yet identified".
enum class DOID : uint32_t {};

/// The name of a duplicated object on every station: 10 bits of class id above 22 of object id.
/// 0 names nothing.
class DOHandle {
 public:
  static constexpr uint32_t kMaxObjectID = 0x3FFFFE;

  constexpr DOHandle() = default;
  constexpr explicit DOHandle(uint32_t value) : mValue(value) {}
  constexpr DOHandle(uint32_t classID, DOID id)
      : mValue(classID << kIDBits | (static_cast<uint32_t>(id) & kIDMask)) {}

  constexpr uint32_t GetValue() const { return mValue; }
  constexpr bool IsValid() const { return mValue != 0; }
  constexpr uint32_t GetDOClassID() const { return mValue >> kIDBits; }
  constexpr DOID GetDOID() const { return DOID{mValue & kIDMask}; }
  constexpr void SetDOClassID(uint32_t classID) { *this = DOHandle(classID, GetDOID()); }
  constexpr void SetDOID(DOID id) { *this = DOHandle(GetDOClassID(), id); }
  constexpr auto operator<=>(const DOHandle&) const = default;

  constexpr bool IsA(uint32_t classID) const { return GetDOClassID() == classID; }
  /// False when the handle's class is not registered.
  bool IsAKindOf(uint32_t classID) const;
  bool IsACoreDO() const;
  bool IsAUserDO() const { return !IsACoreDO(); }
  bool IsAWKHandle() const;

  const char* GetClassNameString() const;
  const char* GetDatasetNameString(uint8_t index) const;

 private:
  static constexpr uint32_t kIDBits = 22;
  static constexpr uint32_t kIDMask = (1 << kIDBits) - 1;

  uint32_t mValue = 0;
};

template <>
struct Codec<DOHandle> : NumberCodec<DOHandle, uint32_t, &DOHandle::GetValue> {};

/// The class name and the value in hexadecimal.
StringStream& operator<<(StringStream& stream, DOHandle handle);

/// A handle on which all stations agree without a message, because they initialise these globals in
/// the same order. Used under the system lock.
class WKHandle : public DOHandle {
 public:
  constexpr WKHandle() = default;
  WKHandle(const WKHandle&) = delete;
  WKHandle& operator=(const WKHandle&) = delete;

  /// Takes the next well-known object id.
  void Init(uint32_t classID);
  /// Forgets all the handles, which keep their values, and starts the ids from 1 again.
  static void Cleanup();

  static bool IsAWKHandle(DOHandle handle);
  static bool AtLeastOneCreated();
  /// Whether every well-known object has entered the store.
  static bool AllInDOS();

  /// Whether this station has created the object.
  bool IsCreated() const { return mCreated; }
  void SetCreated() { mCreated = true; }

 private:
  static inline WKHandle* s_phFirst = nullptr;
  static inline uint32_t s_iCurrentID = 1;

  bool mInitialized = false;
  bool mCreated = false;
  WKHandle* mNext = nullptr;
};

inline constinit WKHandle g_hdoPromotionReferee;
inline constinit WKHandle g_hdoSession;

}  // namespace Dideze
