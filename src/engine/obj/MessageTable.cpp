#include "engine/obj/MessageTable.h"

#include <algorithm>

#include "engine/obj/MsgSource.h"
#include "engine/system/Debug.h"

MessageTableBase::MessageTableBase() = default;
MessageTableBase::~MessageTableBase() = default;

void MessageTableBase::Add(const Handler& handler) {
  mNames.emplace_back(handler.name);
  mHandlers.push_back(handler);
}

DataNode MessageTableBase::Run(void* self, DataArray* msg) const {
  const auto found = std::find(mNames.begin(), mNames.end(), msg->Sym(Message::kNameIndex));
  if (found == mNames.end()) return DataNode::Unhandled();
  const Handler& handler = mHandlers[found - mNames.begin()];
  return handler.thunk(self, handler.callable, msg);
}

void ReportUnhandled(Vtn::Object* object, DataArray* msg) {
  const Symbol name = msg->Sym(Message::kNameIndex);
  // A source answers what it has passed on to a subscriber as unhandled, but that is no mistake.
  const auto* source = dynamic_cast<const MsgSource*>(object);
  if (source && source->HasSinkFor(name)) return;
  const String where = msg->File().Null() ? "" : MakeString(" (%s:%d)", msg->File(), msg->Line());
  Warn("%s unhandled msg: %s%s", PathName(object), name, where);
}
