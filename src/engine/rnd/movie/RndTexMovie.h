#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/os/file/FilePath.h"
#include "engine/rnd/movie/Movie.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"

class WiiTex;

/// Plays a movie file into a texture while its scene is active, or with `preload` from the time it
/// is loaded. Its script type may answer "change_file" with another movie. Lives in a scene.
class RndTexMovie : public RndDrawable, public RndPollable {
 public:
  OBJ_CLASS_NAME("TexMovie")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  void DrawShowing() override;
  void DrawPreClear() override { DrawToTexture(); }
  void Poll() override;
  void Enter() override;
  void Exit() override;

  /// Starts the new movie.
  void SetFile(const FilePath& file);
  bool IsPlaying() const { return mMovie.IsOpen(); }

 private:
  void BeginMovie();
  void DrawToTexture();
  void UpdatePreClearState();

  ObjOwnerPtr<WiiTex> mOutputTex{this};
  bool mLoop = true;
  bool mPreload = false;
  bool mDrawPreClear = true;
  FilePath mFile;
  Movie mMovie;
};
