#pragma once

#include <array>
#include <memory>

#include "engine/obj/ObjDirPtr.h"
#include "engine/ui/UIPanel.h"

class CharDataProvider;
class Fader;
class MetaMusic;
class ModifierMgr;
class Shop;
class Tour;
struct DuviManagementLists;

/// The panel that every front-end screen holds, which scripts make under the name "meta". It owns
/// the modifiers and the tour, plays the menus' music and the song preview, and keeps the task
/// clock in step with the interface's while no song does.
class MetaPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("MetaPanel")

  /// Registers the front end's classes, net messages and script functions, and makes its managers.
  static void Init();
  static void Terminate();

  MetaPanel();
  ~MetaPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;
  void Enter() override;
  void Exit() override;
  bool Exiting() override;
  void Poll() override;
  void Draw() override {}

  /// Follows the options. All music of the menus is to have it among its faders.
  static Fader* MusicLevel();
  /// Null while the panel is not loaded.
  MetaMusic* GetMetaMusic() const { return mMusic.get(); }
  /// A track of a list of `count` nodes, the first of which is its key. Given enough tracks, it is
  /// none of the last three.
  int PickLoopIndex(int count);

 private:
  void OnSendBackSoundMsgToAll();
  void LoadMusic();
  void ReloadMusic();
  void PollBackgroundSfx();
  void CalcSfxPlayTime();
  void UpdatePostProc();

  std::unique_ptr<ModifierMgr> mModifiers;
  std::unique_ptr<Tour> mTour;
  std::unique_ptr<DuviManagementLists> mBandLists;
  std::unique_ptr<CharDataProvider> mCharList;
  std::unique_ptr<Shop> mShop;

  String mSfxName;
  float mMinSfxDelay = 0;  ///< Seconds.
  float mMaxSfxDelay = 0;
  float mNextSfxTime = 0;  ///< UI seconds.

  std::array<int, 3> mRecentLoops{-1, -1, -1};
  size_t mNextRecentLoop = 0;
  std::unique_ptr<MetaMusic> mMusic;
  bool mHasTrack = false;
  bool mDeleteMusicPending = false;
  ObjDirPtr<ObjectDir> mBank;
};
