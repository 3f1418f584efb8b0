#pragma once

#include "engine/ui/widgets/UILabel.h"

struct ButtonDownMsg;

/// A label that the player can press while it has the focus.
class UIButton : public UILabel {
 public:
  OBJ_CLASS_NAME("UIButton")

  static void Init();

  DataNode Handle(DataArray* msg, bool warn) override;
  void PreLoad(BinStream& in) override;

 private:
  DataNode OnMsg(const ButtonDownMsg& msg);
};
