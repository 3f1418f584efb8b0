#pragma once

#include "engine/ui/PanelDir.h"

/// A panel's scene that stands in front of another, its "panel_dir". It is drawn and polled itself,
/// and leaves the focus, the components, the scripts' names and the first go at messages to that
/// one. Its panel owns it.
class RenderDir : public PanelDir {
 public:
  OBJ_CLASS_NAME("RenderDir")

  static void Init() { Register<RenderDir>(); }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  /// Without a panel_dir, the directory that holds this one.
  ObjectDir* DataDir() override;

  bool Entering() override;
  bool Exiting() override;
  UIComponent* FocusComponent() override;
  UIComponent* FindComponent(std::string_view name) override;
  void SetFocusComponent(UIComponent* component) override;

 private:
  /// One that leads back to this directory counts as none.
  void SetPanelDir(PanelDir* dir);

  ObjOwnerPtr<PanelDir> mPanelDir{this};
};
