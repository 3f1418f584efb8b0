#include "engine/rnd/scene/RndPollable.h"

#include "engine/obj/MessageTable.h"

DataNode RndPollable::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndPollable> kMessages{
      {"enter", &RndPollable::Enter},
      {"poll", &RndPollable::Poll},
      {"exit", &RndPollable::Exit},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void RndPollable::Enter() { HandleType(Message("enter")); }

void RndPollable::Exit() { HandleType(Message("exit")); }
