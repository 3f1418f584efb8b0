#pragma once

#include "engine/os/load/Loader.h"
#include "engine/system/data/DataFile.h"

/// Reads a file of script text when the load queue comes to it.
class DataLoader : public Loader {
 public:
  /// Makes this the loader of ".dta" files.
  static void Register();

  DataLoader(const FilePath& path, LoaderPos pos, DataOrigin origin = DataOrigin::kTrusted)
      : Loader(path, pos), mOrigin(origin) {}

  bool IsLoaded() const override { return mLoaded; }
  /// Null until loaded, and when the file is missing or does not read.
  const DataArrayPtr& Data() const { return mData; }

 protected:
  void PollLoading() override;

 private:
  DataOrigin mOrigin;
  bool mLoaded = false;
  DataArrayPtr mData;
};
