#pragma once

#include "engine/math/Keys.h"
#include "engine/rnd/scene/RndAnimatable.h"

/// All of KeyAnimator that does not depend on the class.
class KeyAnimatorBase : public RndAnimatable {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  bool OwnsKeys() const { return mKeysOwner == this; }

 protected:
  KeyAnimatorBase();

  KeyAnimatorBase* Lender() const { return mKeysOwner; }
  void BorrowFrom(KeyAnimatorBase* owner);

 private:
  ObjOwnerPtr<KeyAnimatorBase> mKeysOwner;  ///< Never null, and never part of a ring.
};

/// The base of the animators that play key lists into one target. `KeySet` is a record of the
/// lists; if they hold references, it is constructed with the animator. Several animators of class
/// `Self` can play the keys of one, their keys owner, and return to their own when it dies.
template <class Self, class KeySet>
class KeyAnimator : public KeyAnimatorBase {
 public:
  /// Never null.
  Self* KeysOwner() const { return static_cast<Self*>(Lender()); }
  /// With null, or an animator whose owners lead back here, this one plays its own keys.
  void SetKeysOwner(Self* owner) { BorrowFrom(owner); }

 protected:
  KeySet& OwnKeys() { return mKeys; }
  const KeySet& OwnKeys() const { return mKeys; }
  KeySet& PlayedKeys() const { return static_cast<KeyAnimator*>(Lender())->mKeys; }

  void LoadKeysOwner(BinStream& in) {
    ObjPtr<Self> owner(this);
    in >> owner;
    SetKeysOwner(owner);
  }

  /// A shallow copy shares the keys, and so does a merge from an animator that borrows its own.
  void CopyKeys(const Self& from, CopyType type) {
    if (type == kCopyShallow || (type == kCopyMerge && !from.OwnsKeys())) {
      SetKeysOwner(from.KeysOwner());
    } else {
      mKeys = from.PlayedKeys();
      SetKeysOwner(nullptr);
    }
  }

 private:
  KeySet NoKeys() {
    if constexpr (std::is_constructible_v<KeySet, Vtn::Object*>) {
      return KeySet(this);
    } else {
      return {};
    }
  }

  KeySet mKeys = NoKeys();
};

/// Moves from the `present` value toward a `keyed` one by the weight `blend`, arriving exactly.
template <class T>
T BlendToward(const T& present, const T& keyed, float blend) {
  return blend == 1 ? keyed : Interp(present, keyed, blend);
}

/// The same toward a list's value at a frame. An empty list gives `present`.
template <class T>
T BlendKeys(const Keys<T>& keys, float frame, const T& present, float blend) {
  T keyed = present;
  keys.AtFrame(frame, keyed);
  return BlendToward(present, keyed, blend);
}
