#include "game/hud/widgets/RenderDir.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

DataNode RenderDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RenderDir> kMessages{
      {"is_proxy", &RenderDir::IsProxy},
      {"find_self", [](RenderDir& self, const String& name) { return self.FindObject(name); }},
  };
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled() && mPanelDir) result = mPanelDir->Handle(msg, false);
  return result.IsUnhandled() ? PanelDir::Handle(msg, warn) : result;
}

bool RenderDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RenderDir> kProperties{
      {"panel_dir", &RenderDir::mPanelDir, &RenderDir::SetPanelDir},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void RenderDir::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  if (const auto* source = dynamic_cast<const RenderDir*>(from)) SetPanelDir(source->mPanelDir);
}

void RenderDir::PreLoad(BinStream& in) {
  in.SkipRevision();
  PanelDir::PreLoad(in);
}

void RenderDir::PostLoad(BinStream& in) {
  PanelDir::PostLoad(in);
  ObjPtr<PanelDir> named(this);
  in >> named;
  SetPanelDir(named);
}

void RenderDir::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mPanelDir.Is(from)) SetPanelDir(dynamic_cast<PanelDir*>(to));
  PanelDir::Replace(from, to);
}

void RenderDir::SetPanelDir(PanelDir* dir) {
  const RenderDir* next = dynamic_cast<RenderDir*>(dir);
  while (next && next != this) next = dynamic_cast<RenderDir*>(next->mPanelDir.Get());
  mPanelDir = next == this ? nullptr : dir;
}

ObjectDir* RenderDir::DataDir() { return mPanelDir ? mPanelDir.Get() : Vtn::Object::DataDir(); }

bool RenderDir::Entering() { return PanelDir::Entering() || (mPanelDir && mPanelDir->Entering()); }

bool RenderDir::Exiting() { return PanelDir::Exiting() || (mPanelDir && mPanelDir->Exiting()); }

UIComponent* RenderDir::FocusComponent() {
  return mPanelDir ? mPanelDir->FocusComponent() : PanelDir::FocusComponent();
}

UIComponent* RenderDir::FindComponent(std::string_view name) {
  return mPanelDir ? mPanelDir->FindComponent(name) : PanelDir::FindComponent(name);
}

void RenderDir::SetFocusComponent(UIComponent* component) {
  if (mPanelDir) {
    mPanelDir->SetFocusComponent(component);
  } else {
    PanelDir::SetFocusComponent(component);
  }
}
