#pragma once

#include <memory>
#include <vector>

#include "engine/os/file/FilePath.h"
#include "engine/ui/UIPanel.h"
#include "game/band/songs/ContentMgr.h"

class FileCache;

/// Reads the small files of the current performer's song into memory while its screen loads. It
/// loads even when some are missing; the property "preload_ok" says whether all were there.
class PreloadPanel : public UIPanel, public ContentMgr::Callback {
 public:
  OBJ_CLASS_NAME("PreloadPanel")

  PreloadPanel();
  ~PreloadPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;

  void ContentMounted(const char* pack, const char* folder) override;
  void ContentFailed(const char* pack) override;

 private:
  void StartCache();
  void AddFile(std::string_view path, DataArray* data = nullptr);
  void SubstituteScene();

  std::shared_ptr<FileCache> mCache;  ///< One for all preload panels.
  bool mPreloadOk = true;
  bool mCacheStarted = false;
  bool mSubstituteRequested = false;
  Symbol mPendingContent;
  std::vector<FilePath> mFiles;  ///< The song's scene first.
};
