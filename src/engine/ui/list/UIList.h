#pragma once

#include <memory>

#include "engine/ui/UIComponent.h"
#include "engine/ui/list/ListDisplay.h"
#include "engine/ui/list/ListProvider.h"
#include "engine/ui/list/ListState.h"
#include "engine/ui/widgets/ScrollSelect.h"

struct ButtonDownMsg;

/// A widget that shows a window on a provider's rows and moves a selection through them. What a
/// frame costs does not depend on how many there are. Until it is given a provider it is its own,
/// and shows the placeholders of its type.
///
/// Positions here are showing positions; see ListState.
class UIList : public UIComponent, public ListProvider, public ScrollSelect {
 public:
  OBJ_CLASS_NAME("UIList")

  static void Init();

  UIList();
  ~UIList() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  void Enter() override;
  void Poll() override;
  void Update() override;
  void DrawShowing() override;
  using ListProvider::PreDraw;
  /// Lets the provider prepare the rows in view.
  void PreDraw() { mDisplay.PreDraw(); }
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override { return mDisplay.CollidePlane(plane); }
  void CalcBoundingBox(Box& box) const { mDisplay.CalcBoundingBox(box); }
  /// Is shown each row once it has been placed, and with the selected slot the highlight and any
  /// arrows that are beside it.
  virtual void AdjustTrans(RndTransformable*, [[maybe_unused]] int slot) {}

  // The rows

  /// Selects the first row. Null empties the list, and so does the death of a provider that is an
  /// object; any other must outlast its use.
  void SetProvider(ListProvider* provider);
  /// Shows an array from its element `first` on; see DataProvider.
  void SetData(DataArray* array, int first);
  /// The rows are filled again at the next poll. Until then the list neither draws nor scrolls.
  void MakeDirty() { mDisplay.MakeDirty(); }

  int NumData() const override { return mNumPlaceholders; }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

  // The selection

  int Selected() const { return mListState.Selected(); }
  int SelectedPos() const { return Selected(); }
  int SelectedDisplay() const { return mListState.SelectedDisplay(); }
  /// -1 in an empty list.
  int SelectedData() const { return mListState.SelectedData(); }
  /// With `fail`, a row that has no symbol is reported.
  Symbol SelectedSym(bool fail) const;
  int FirstShowing() const { return mListState.FirstShowing(); }

  /// Jumps, and sends nothing. For a `firstShowing` of -1 the list places its window.
  void SetSelected(int position, int firstShowing = ListState::kNone);
  /// False, and with `fail` reported, when no row has the symbol.
  bool SetSelected(Symbol symbol, bool fail, int firstShowing);
  /// The same as if the player had scrolled there, with one "component_scroll".
  void SetSelectedSimulateScroll(int position);
  bool SetSelectedSimulateScroll(Symbol symbol, bool fail);

  // Scrolling

  void Scroll(int steps);
  bool IsScrolling() const { return mListState.IsScrolling(); }
  /// Runs from end to end and back, with a pause before each run.
  void AutoScroll();
  void StopAutoScroll() { mAutoScrolling = false; }
  bool IsAutoScrolling() const { return mAutoScrolling; }

  // The layout

  int NumDisplay() const { return mListState.NumDisplay(); }
  void SetNumDisplay(int count);
  void SetCircular(bool circular);
  /// The same without making the rows anew.
  void SetCircularOnly(bool circular);
  void SetSpacing(float spacing);
  void SetArrowOffset(float offset) { mDisplay.EditSettings().arrowOffset = offset; }
  void SetFadeOffset(int rows) { mDisplay.EditSettings().fadeOffset = rows; }
  void SetSpeed(float secondsPerRow) { mListState.SetSpeed(secondsPerRow); }
  ListState& GetListState() { return mListState; }
  const ListState& GetListState() const { return mListState; }
  const ListDisplay& GetListDisplay() const { return mDisplay; }

  // Lists nested in rows

  void SetParent(UIList* parent) { mParentList = parent; }
  /// That of the selected row, or null.
  UIList* ChildList() const { return mDisplay.ChildList(SelectedDisplay()); }
  /// These two move the focus.
  void SelectChildList(UIList* child);
  void SelectParentList();

 protected:
  int SelectedAux() const override { return Selected(); }
  void SetSelectedAux(int value) override { SetSelected(value); }

 private:
  template <auto kMember>
  auto& DisplaySetting() {
    return mDisplay.EditSettings().*kMember;
  }
  template <auto kGetter>
  auto StateSetting() const {
    return (mListState.*kGetter)();
  }

  void LoadDisplay(BinStream& in, int rev);
  void LoadScrolling(BinStream& in, int rev);
  void TakeProvider(ListProvider* provider);
  void RefillNow();
  /// -1, and with `fail` reported, when no row has the symbol.
  int FindRow(Symbol symbol, bool fail) const;
  void ContinueAutoScroll();

  DataNode OnButtonDown(const ButtonDownMsg& msg);
  bool TakeScrollPress(const ButtonDownMsg& msg);
  bool TakeChoicePress(JoypadAction action);
  int OnListScroll();
  void OnSetProvider(ListProvider* provider);
  bool OnSetSelected(DataArray* msg);
  bool OnSetSelectedSimulateScroll(DataArray* msg);

  std::unique_ptr<DataProvider> mDataProvider;
  ObjOwnerPtr<Vtn::Object> mProviderObject{this};
  ListState mListState{this};
  ListDisplay mDisplay{*this, mListState};
  int mNumPlaceholders = 100;
  bool mPaginate = false;
  ObjPtr<User> mUser{this};  ///< Who last pressed a button or scrolled.
  UIList* mParentList = nullptr;

  float mAutoScrollPause = 2;  ///< Seconds.
  bool mAutoScrolling = false;
  int mAutoScrollDirection = 1;
  std::optional<float> mNextAutoScroll;  ///< In UI seconds.

  int mLoadRev = 0;
};
