#include "engine/world/venue/EventAnim.h"

#include "engine/obj/MessageTable.h"

DataNode EventAnim::Handle(DataArray* msg, bool warn) {
  return MessageTable<EventAnim>::DispatchToBases<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

void EventAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
}

void EventAnim::Load(BinStream& in) {
  Vtn::Object::Load(in);
  RndAnimatable::Load(in);
}
