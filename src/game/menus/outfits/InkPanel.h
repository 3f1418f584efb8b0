#pragma once

#include "engine/ui/UIPanel.h"
#include "engine/ui/list/ListProvider.h"

/// Tattoos by their names, which are also the tokens of their titles.
class InkProvider : public ListProviderObject {
 public:
  void SetList(DataArray* list) { mList = list; }

  int NumData() const override { return mList ? mList->Size() : 0; }
  Symbol DataSymbol(int data) const override { return mList->Sym(data); }
  String Text(int, int data, Symbol) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

 private:
  DataArrayPtr mList;
};

/// Lists a gender's tattoos in "ink.lst", and describes the selected one in "ink.lbl" and
/// "ink_desc.lbl". Scripts make it, and put the tattoo on.
class InkPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("InkPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;

  void SetGender(Symbol gender);
  /// Selects the first tattoo.
  void Refresh();
  void Update();

 private:
  static constexpr char kNoGender[] = "neutral";

  InkProvider mProvider;
  Symbol mGender{kNoGender};
};
