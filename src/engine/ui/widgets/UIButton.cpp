#include "engine/ui/widgets/UIButton.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/UIManager.h"

void UIButton::Init() {
  Register<UIButton>();
  TheUI->InitResources(StaticClassName());
}

DataNode UIButton::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIButton> kMessages{{ButtonDownMsg::kType, &UIButton::OnMsg}};
  return kMessages.Dispatch<UILabel>(*this, msg, warn);
}

DataNode UIButton::OnMsg(const ButtonDownMsg& msg) {
  if (msg.Action() != kActionConfirm || GetState() != kFocused) return DataNode::Unhandled();
  SendSelect(msg.GetUser());
  return 1;
}

void UIButton::PreLoad(BinStream& in) {
  in.SkipRevision();
  UILabel::PreLoad(in);
}
