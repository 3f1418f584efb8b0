#include "engine/rnd/anim/KeyAnimator.h"

#include "engine/obj/MessageTable.h"

KeyAnimatorBase::KeyAnimatorBase() : mKeysOwner(this, this) {}

DataNode KeyAnimatorBase::Handle(DataArray* msg, bool warn) {
  return MessageTable<KeyAnimatorBase>::DispatchToBases<RndAnimatable, Vtn::Object>(*this, msg,
                                                                                    warn);
}

void KeyAnimatorBase::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (!mKeysOwner.Is(from)) return;
  auto* heir = dynamic_cast<KeyAnimatorBase*>(to);
  BorrowFrom(heir && heir->ClassName() == ClassName() ? heir->Lender() : nullptr);
}

void KeyAnimatorBase::BorrowFrom(KeyAnimatorBase* owner) {
  mKeysOwner = this;
  if (!owner) return;
  const KeyAnimatorBase* last = owner;
  while (!last->OwnsKeys()) last = last->Lender();
  if (last != this) mKeysOwner = owner;
}
