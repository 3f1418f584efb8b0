#pragma once

#include "engine/ui/UIPanel.h"
#include "game/band/songs/ContentMgr.h"

class RndGroup;

/// A progress bar for while the content manager takes in several packs, if the screen allows it.
/// TheDuviUI draws it during transitions.
class ContentLoadingPanel : public UIPanel, public ContentMgr::Callback {
 public:
  OBJ_CLASS_NAME("ContentLoadingPanel")

  ContentLoadingPanel();
  ~ContentLoadingPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll() override;

  /// Holds until the end of the pass.
  void AllowedToShow(bool allowed);
  bool HasDataToShow() const { return mTotal > 1; }

  void ContentMountBegun(int packs) override;
  void ContentMounted(const char*, const char*) override { CountPack(); }
  void ContentFailed(const char*) override { CountPack(); }
  void ContentDone() override;

 private:
  void CountPack();
  void ShowIfPossible();
  RndGroup* Bar() const;

  bool mAllowed = false;
  int mTotal = 0;
  int mDone = 0;
};
