#pragma once

#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListProvider.h"

/// Lists the tour's challenges, which are the battles that are open. It is its list's provider:
/// scripts hand it to the list again whenever the tour's battles have changed.
class OpenBattlesPanel : public UIPanel, public ListProvider {
 public:
  OBJ_CLASS_NAME("OpenBattlesPanel")

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override;
  /// The slots are "name" and "time_left", which is as of the fetch.
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
};
