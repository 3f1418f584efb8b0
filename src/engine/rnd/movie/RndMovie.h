#pragma once

#include <memory>

#include "engine/obj/ObjPtr.h"
#include "engine/os/file/FilePath.h"
#include "engine/rnd/scene/RndAnimatable.h"

class FileLoader;
class RndTex;

/// Shows the frames of an SIVideo in a texture, one for each frame of its animation. This half
/// holds the settings, and the back end's subclass does the showing. Lives in a scene.
class RndMovie : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("Movie")

  RndMovie();
  ~RndMovie() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  bool Loop() override { return mLoop; }

  /// With `stream` the frames are read as they are shown, instead of all at once.
  virtual void SetFile(const FilePath& file, bool stream);
  virtual void SetTex(RndTex* tex);

  const FilePath& GetFile() const { return mFile; }
  bool Streams() const { return mStream; }
  RndTex* Tex() const { return mTex; }

 protected:
  /// A loader for the whole file: the one that PreLoad queued, or else a new one.
  std::unique_ptr<FileLoader> TakeLoader();

 private:
  FilePath mFile;
  bool mStream = false;
  bool mLoop = true;
  ObjOwnerPtr<RndTex> mTex{this};

  // Between PreLoad and PostLoad.
  int mRevision = 0;
  std::unique_ptr<FileLoader> mLoader;
};
