#pragma once

#include <memory>

#include "engine/math/Keys.h"
#include "engine/obj/Object.h"
#include "engine/os/file/FilePath.h"

class FileLoader;

/// Recolours a lighting preset through a ramp: the top row of an image, whose pixels say what each
/// hue becomes, and how saturated and how light. It lives in a venue.
class LightHue : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("LightHue")

  LightHue();
  ~LightHue() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  /// Without a ramp, the colour as it is.
  Vtn::Color TranslateColor(const Vtn::Color& color) const;

 private:
  /// Reads the ramp from the image, and waits for it.
  void Sync();
  /// Writes the image of the ramp that changes nothing, for an artist to start from.
  void OnSaveDefault(const String& path) const;

  FilePath mPath;
  std::unique_ptr<FileLoader> mLoader;
  Keys<Vector3> mKeys;  ///< Hue, saturation and lightness, by the hue that comes in.
};
