#pragma once

#include <array>
#include <memory>

#include "engine/obj/Object.h"
#include "engine/os/file/FilePath.h"
#include "engine/rnd/texture/RndBitmap.h"

class FileLoader;

/// Six square images that surround a point. Scenes may hold one, but no back end draws with it.
class RndCubeTex : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("CubeTex")

  enum CubeFace : int { kRight, kLeft, kTop, kBottom, kFront, kBack, kNumFaces };

  RndCubeTex();
  ~RndCubeTex() override;

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  /// An image that is not square leaves the face without a file.
  void SetBitmap(CubeFace face, const FilePath& path);
  /// Those of the last faces that made a cube.
  int Width() const { return mWidth; }
  int Bpp() const { return mBpp; }
  int NumMips() const { return mNumMips; }

 protected:
  // After each change of a face, Sync if the six now make a cube and otherwise Reset.
  virtual void Sync() {}
  virtual void Reset() {}

 private:
  struct Face {
    FilePath file;
    RndBitmap bitmap;
    std::unique_ptr<FileLoader> loader;  ///< Between PreLoad and PostLoad.
  };

  void FinishLoading(Face& face);
  bool FacesMakeCube() const;
  void Update();
  template <CubeFace kFace>
  bool SyncFace(DataNode& value, DataArray* path, int index, PropOp op);

  std::array<Face, kNumFaces> mFaces;
  int mWidth = 0;
  int mBpp = 32;
  int mNumMips = 0;
};
