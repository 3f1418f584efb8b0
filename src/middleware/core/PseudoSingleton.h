#pragma once

#include <cstdint>

namespace Dideze {

/// The objects of which a middleware instance has one each.
enum class InstanceSlot : uint32_t {
  kProductFacade,
  kNetwork,
  kDuplicationSpaceTable,
  kCore,
  kDOCore,
};

/// Lists its owner in a slot of the instance table for as long as it lives:
///
///     static Network* GetInstance() { return PseudoSingleton::FindInstance<Network>(kSlot); }
///     PseudoSingleton mSingleton{kSlot, this};
///
/// A second owner of a slot stays unlisted, and SystemError::kMultipleInstances is signalled.
class PseudoSingleton {
 public:
  static constexpr uint32_t kSlotCount = 11;

  PseudoSingleton(InstanceSlot slot, void* owner);
  PseudoSingleton(const PseudoSingleton&) = delete;
  PseudoSingleton& operator=(const PseudoSingleton&) = delete;
  ~PseudoSingleton();

  bool IsRegistered() const { return mRegistered; }

  /// The slot's owner, or null. T is the type of the pointer that was registered. Takes no lock.
  template <class T>
  static T* FindInstance(InstanceSlot slot) {
    return static_cast<T*>(FindOwner(slot));
  }

  /// A process holds one instance, whose context is 0. Changing the context is an invalid
  /// operation.
  static uint32_t GetCurrentContext() { return 0; }
  static bool SetContext(uint32_t context);

 private:
  static void* FindOwner(InstanceSlot slot);

  InstanceSlot mSlot;
  bool mRegistered = false;
};

/// A global that belongs to the middleware instance; its user resets it at teardown. Guarded by the
/// system lock.
template <class T>
class PseudoGlobalVariable {
 public:
  constexpr explicit PseudoGlobalVariable(const T& initial = {})
      : mValue(initial), mDefault(initial) {}

  T& GetValue() { return mValue; }
  void SetValue(const T& value) { mValue = value; }
  void ResetContext() { mValue = mDefault; }

 private:
  T mValue;
  const T mDefault;
};

}  // namespace Dideze
