#pragma once

#include <memory>

#include "engine/os/file/FilePath.h"
#include "engine/ui/UIComponent.h"

class FileLoader;
class RndMesh;
class RndTex;

/// A widget that loads an image in the background and puts it on a mesh of its scene. The mesh is
/// hidden meanwhile.
class UIPicture : public UIComponent {
 public:
  OBJ_CLASS_NAME("UIPicture")

  UIPicture();
  ~UIPicture() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void SetTypeDef(DataArray* def) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Poll() override;
  void Exit() override;

  RndTex* Tex() const { return mTex.get(); }
  void SetTex(const FilePath& file);
  /// While off, an image only goes into Tex.
  void SetHookTex(bool hook);

 private:
  /// Takes the image if it has arrived, and otherwise abandons it.
  void FinishLoading();
  void HookupMesh();

  ObjPtr<RndMesh> mMesh{this};
  FilePath mTexFile;  ///< The last one asked for.
  FilePath mLoadedFile;
  std::unique_ptr<RndTex> mTex;
  std::unique_ptr<FileLoader> mLoader;
  bool mHookTex = true;
};
