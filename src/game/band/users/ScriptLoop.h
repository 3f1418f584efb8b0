#pragma once

#include "engine/obj/Message.h"
#include "engine/system/data/DataContext.h"

/// Carries out the message (receiver name $variable {command} ...) for each of `items`, with the
/// variable set to what `project` makes of it. The variable gets its value back afterwards.
template <class Items, class Project>
void RunScriptLoop(DataArray* msg, const Items& items, Project project) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  for (const auto& item : items) {
    variable = project(item);
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  }
}
