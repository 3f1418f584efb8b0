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

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;

  static void SetAutoplay(bool autoplay);

 private:
  JukeboxDuviProvider mProvider;
};

extern JukeboxDuviProvider* TheJukeboxDuviProvider;
