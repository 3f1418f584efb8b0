#pragma once

#include <memory>
#include <string_view>

#include "engine/obj/Object.h"
#include "engine/os/file/FilePath.h"
#include "engine/rnd/texture/RndBitmap.h"

class FileLoader;

/// An image for materials to draw with, or a target whose pixels the back end makes. Lives in a
/// scene. Every change of the image lies between PresyncBitmap and SyncBitmap, where the back end
/// drops and rebuilds its own texture.
class RndTex : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Tex")

  /// A set of bits. Only a regular texture has a bitmap.
  enum Type : int {
    kRegular = 1,
    kRendered = 2,
    kMovie = 4,
    kBackBuffer = 8,  ///< As large as the screen.
    kFrontBuffer = 0x18,
    kRenderedNoZ = 0x22,
    kDepthTarget = 0xA2,
    kEffectTarget = 0x122,
    kAnySize = 0x1000,
  };

  enum LockFlags : int { kLockRead = 1, kLockDecoded = 2, kLockWrite = 4 };

  RndTex();
  ~RndTex() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  /// A blank image. `path` only chooses the layout; see PlatformBppOrder.
  void SetBitmap(int width, int height, int bpp, Type type, bool useMips,
                 std::string_view path = {});
  void SetBitmap(const RndBitmap& bitmap, std::string_view path = {});
  /// Waits for the loader. Without one, or without an image, the texture is empty.
  void SetBitmap(std::unique_ptr<FileLoader> loader);
  void SetBitmap(const FilePath& path);

  int Width() const { return mWidth; }
  int Height() const { return mHeight; }
  int Bpp() const { return mBpp; }
  int NumMips() const { return mNumMips; }
  Type GetType() const { return mType; }
  bool IsRenderTarget() const { return mType & kRendered; }
  bool PowerOf2() const;
  const FilePath& File() const { return mFile; }
  float MipMapK() const { return mMipMapK; }
  virtual void SetMipMapK(float k) { mMipMapK = k; }

  /// Makes `bitmap` a view of the image, or a 32-bit copy of a compressed one, until UnlockBitmap.
  /// `flags` are LockFlags.
  virtual void LockBitmap(RndBitmap& bitmap, int flags);
  virtual void UnlockBitmap() {}
  /// Drawing goes into the texture between these two.
  virtual void MakeDrawTarget() {}
  virtual void FinishDrawTarget() {}

  /// The layout of an image that is made at run time: true colour where the path contains "_norm",
  /// and otherwise compressed.
  static void PlatformBppOrder(std::string_view path, int& bpp, uint32_t& order);
  /// Waits for an image file. Empty when it is missing or, which is reported, damaged.
  static RndBitmap TakeImage(FileLoader& loader);
  /// Null for a shape that can be made at run time; else a report's format, which takes a name.
  static const char* CheckSize(int width, int height, int bpp, int numMips, Type type, bool strict);

 protected:
  virtual void PresyncBitmap() {}
  virtual void SyncBitmap() {}
  RndBitmap& Bitmap() { return mBitmap; }
  const RndBitmap& Bitmap() const { return mBitmap; }

 private:
  void AdoptShape(const RndBitmap& bitmap);
  void CountTargetMips();
  void CreateBlankBitmap(bool useMips, std::string_view path);
  void AdoptFile(std::unique_ptr<FileLoader> loader);
  void LoadType(BinStream& in);
  void OnSetBitmap(DataArray* msg);
  void OnSaveBmp(std::string_view path);

  RndBitmap mBitmap;
  float mMipMapK = -8;  ///< The bias of the level of detail.
  Type mType = kRegular;
  int mWidth = 0;
  int mHeight = 0;
  int mBpp = 32;
  int mNumMips = 0;
  FilePath mFile;

  // Between PreLoad and PostLoad.
  int mRevision = 0;
  std::unique_ptr<FileLoader> mLoader;
};
