#include "engine/obj/Task.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskTimeline.h"

Task::~Task() {
  if (mTimeline) mTimeline->Remove(this);
}

DataNode Task::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Task> kMessages{{"finish", &Task::Finish}};
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void MessageTask::Poll(float) {
  Finish();
  // The receiver may delete this task, so the message is held from here.
  const DataArrayPtr message = std::move(mMessage);
  if (mTarget) mTarget->Handle(message, true);
}
