#pragma once

#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListProvider.h"

/// Lists the bands that can play the jukebox: a random one, and then the leader's own. Scripts get
/// it from "get_jukebox_duvi_provider".
class JukeboxDuviProvider : public ListProviderObject {
 public:
  JukeboxDuviProvider();
  ~JukeboxDuviProvider() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  void Custom(int showing, int data, Symbol slot, Vtn::Object* object) const override;

  /// Empty for the random band.
  String GetDuviName(int data) const;
};

/// While it is up, the game plays itself.
class JukeboxPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("JukeboxPanel")

  JukeboxPanel();
  ~JukeboxPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;

  /// The chosen row of the list of bands; -1 before a choice.
  int GetDuvi() const { return mBand; }
  void SetDuvi(int band) { mBand = band; }
  static void SetAutoplay(bool autoplay);

 private:
  int mBand = -1;
  JukeboxDuviProvider mProvider;
};

extern JukeboxDuviProvider* TheJukeboxDuviProvider;
extern JukeboxPanel* TheJukeboxPanel;
