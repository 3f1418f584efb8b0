#pragma once

#include <vector>

#include "engine/ui/UIPanel.h"
#include "game/menus/outfits/ShotCycle.h"

class CompositeCharacter;
class DuviUser;
class UIProxy;

/// Holds "loading<slot>.grp" for each band slot, which the select panel shows while that slot's
/// character loads. Scripts make it.
class CharLoadingPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("CharLoadingPanel")

  void Enter() override;
};

/// Shows the cache's characters side by side, each band slot's in the proxy "<mode><slot>.pxy" of
/// its WorldDir; or, given a creator user, that user's alone in "creator.pxy". The bottom screen
/// may hide one by answering FALSE to "show_char". Scripts make one such panel.
class CharSelectPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("CharSelectPanel")

  static inline CharSelectPanel* sInstance = nullptr;

  /// "coop" for four players, "hth" for two, and otherwise empty.
  static Symbol Mode();

  /// Has the character strike a pose of its attitude, and then stand as before.
  static void ShowAttitude(CompositeCharacter& character);

  CharSelectPanel();
  ~CharSelectPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void FinishLoad() override;
  void Enter() override;
  void Poll() override;

  void SetCreatorUser(DuviUser* user);
  void SetLoadingPanel(CharLoadingPanel* panel) { mLoadingPanel = panel; }
  void SelectCam(std::string_view base) { mShots.Select(base); }
  void SelectNextCam();
  /// Has the creator user's character show its attitude, unless it is doing so.
  void PlayAttitudeGroup();
  /// Takes the character, which may be null, out of any other proxy.
  void HookupProxy(UIProxy* proxy, CompositeCharacter* character);

 private:
  /// `userNum` is -1 for an empty slot.
  void ShowUser(int index, UIProxy* proxy, int userNum);
  void ShowLoading(int index, bool show) const;

  ObjPtr<DuviUser> mCreatorUser;
  ObjPtr<UIProxy> mCreatorProxy;
  ObjVector<ObjPtr<UIProxy>> mProxies;  ///< By band slot; any may be null.
  uint32_t mLastAttitude = 0;
  ObjPtr<CharLoadingPanel> mLoadingPanel{this};
  ShotCycle mShots{*this};
};
