#pragma once

#include <memory>

#include "engine/system/data/DataArray.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListProvider.h"

class DataLoader;
class Stream;
class UIList;
struct ButtonDownMsg;

/// Rolls the credits once through its scene's "credits.lst", to music that fades as it exits. The
/// lines come from the language's credits file, each an array that begins with its kind.
class CreditsPanel : public UIPanel, public ListProvider {
 public:
  OBJ_CLASS_NAME("CreditsPanel")

  CreditsPanel();
  ~CreditsPanel() override;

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

  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

 private:
  DataNode OnMsg(const ButtonDownMsg& msg);
  Symbol KindOf(int line) const;
  void OpenMusic();

  std::unique_ptr<DataLoader> mLoader;
  DataArrayPtr mCredits;
  ObjPtr<UIList> mList{this};
  std::unique_ptr<Stream> mMusic;
};
