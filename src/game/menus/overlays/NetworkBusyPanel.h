#pragma once

#include "engine/system/Timer.h"
#include "engine/ui/UIPanel.h"

class RndGroup;

/// Shows that the front end waits for the network, and holds its input meanwhile. So that it does
/// not flicker, it stays for the type's "min_duration". TheDuviUI draws it over every screen.
class NetworkBusyPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("NetworkBusyPanel")

  static inline NetworkBusyPanel* sInstance = nullptr;

  NetworkBusyPanel() { sInstance = this; }
  ~NetworkBusyPanel() override { sInstance = nullptr; }

  DataNode Handle(DataArray* msg, bool warn) override;
  void SetTypeDef(DataArray* def) override;
  void Enter() override;
  void Poll() override;

  void SetBusy(bool busy);
  /// Follows the help bar's height.
  void SetHeightFrame(int frame);

 private:
  bool mBusy = false;
  Timer mShown;
  int mMinDurationMs = 0;
  ObjPtr<RndGroup> mHeightGroup{this};
};
