#include "engine/ui/list/UIList.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/User.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "engine/ui/Navigation.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIMsgs.h"

namespace {

class EmptyProvider : public ListProvider {
 public:
  int NumData() const override { return 0; }
  String Text(int, int, Symbol) const override { return {}; }
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
};

constinit EmptyProvider sEmptyProvider;

int IntOr(const DataArray* msg, int index, int fallback) {
  return index < msg->Size() ? msg->Int(index) : fallback;
}

void Focus(UIList* list, ObjectDir* scene) {
  if (auto* panel = dynamic_cast<PanelDir*>(scene)) panel->SetFocusComponent(list);
}

}  // namespace

void UIList::Init() {
  Register<UIList>();
  TheUI->InitResources(StaticClassName());
}

UIList::UIList() { mListState.AddSink(this); }

UIList::~UIList() = default;

DataNode UIList::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIList> kMessages{
      {ButtonDownMsg::kType, &UIList::OnButtonDown},
      {ListScrollStartMsg::kType,
       [](UIList& self) {
         self.mDisplay.StartScroll();
         return 1;
       }},
      {ListScrollMsg::kType, &UIList::OnListScroll},
      {"selected_sym", [](UIList& self) { return self.SelectedSym(true); }},
      {"selected_pos", &UIList::SelectedPos},
      {"num_display", &UIList::NumDisplay},
      {"first_showing", &UIList::FirstShowing},
      {"set_provider", &UIList::OnSetProvider},
      {"set_data",
       [](UIList& self, const DataArrayPtr& array, std::optional<int> first) {
         self.SetData(array, first.value_or(0));
         return 1;
       }},
      {"disable_data",
       [](UIList& self, Symbol row) {
         if (self.mDataProvider) self.mDataProvider->Disable(row);
       }},
      {"set_selected", &UIList::OnSetSelected},
      {"set_selected_simulate_scroll", &UIList::OnSetSelectedSimulateScroll},
      {"set_dirty", &UIList::MakeDirty},
      {"scroll",
       [](UIList& self, int steps, std::optional<User*> user) {
         self.mUser = user.value_or(nullptr);
         self.Scroll(steps);
         return 1;
       }},
      {"is_scrolling", &UIList::IsScrolling},
      {"set_num_display", &UIList::SetNumDisplay},
      {"auto_scroll", &UIList::AutoScroll},
      {"stop_auto_scroll", &UIList::StopAutoScroll},
  };
  return kMessages.Dispatch<ScrollSelect, UIComponent>(*this, msg, warn);
}

bool UIList::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Display = ListDisplay::Settings;
  static const PropertyTable<UIList> kProperties{
      {"spacing", &UIList::DisplaySetting<&Display::spacing>, &UIList::Update},
      {"arrow_offset", &UIList::DisplaySetting<&Display::arrowOffset>},
      {"arrow_showing", &UIList::DisplaySetting<&Display::arrowShowing>},
      {"arrow_only_scroll", &UIList::DisplaySetting<&Display::arrowOnlyScroll>},
      {"arrows_on_highlight", &UIList::DisplaySetting<&Display::arrowsOnHighlight>},
      {"highlight_showing", &UIList::DisplaySetting<&Display::highlightShowing>},
      {"fade_offset", &UIList::DisplaySetting<&Display::fadeOffset>},
      {"display_num", &UIList::NumDisplay, &UIList::SetNumDisplay},
      {"circular", &UIList::StateSetting<&ListState::Circular>, &UIList::SetCircular},
      {"circular_only", &UIList::StateSetting<&ListState::Circular>, &UIList::SetCircularOnly},
      {"scroll_time", &UIList::StateSetting<&ListState::Speed>, &UIList::SetSpeed},
      {"paginate", &UIList::mPaginate},
      {"min_display", &UIList::StateSetting<&ListState::MinDisplay>,
       [](UIList& self, int slot) { self.mListState.SetMinDisplay(slot); }},
      {"scroll_past_min_display", &UIList::StateSetting<&ListState::ScrollPastMinDisplay>,
       [](UIList& self, bool past) { self.mListState.SetScrollPastMinDisplay(past); }},
      {"max_display", &UIList::StateSetting<&ListState::MaxDisplay>,
       [](UIList& self, int slot) { self.mListState.SetMaxDisplay(slot); }},
      {"scroll_past_max_display", &UIList::StateSetting<&ListState::ScrollPastMaxDisplay>,
       [](UIList& self, bool past) { self.mListState.SetScrollPastMaxDisplay(past); }},
      {"num_data", &UIList::mNumPlaceholders, &UIList::Update},
      {"auto_scroll_pause", &UIList::mAutoScrollPause},
  };
  return kProperties.Sync<ScrollSelect, UIComponent>(*this, value, path, index, op);
}

void UIList::Copy(const Vtn::Object* from, CopyType type) {
  UIComponent::Copy(from, type);
  const auto* source = dynamic_cast<const UIList*>(from);
  if (!source) return;
  mDisplay.EditSettings() = source->mDisplay.GetSettings();
  const ListState& state = source->mListState;
  mListState.SetSpeed(state.Speed());
  mListState.SetMinDisplay(state.MinDisplay());
  mListState.SetScrollPastMinDisplay(state.ScrollPastMinDisplay());
  mListState.SetMaxDisplay(state.MaxDisplay());
  mListState.SetScrollPastMaxDisplay(state.ScrollPastMaxDisplay());
  mListState.SetCircular(state.Circular(), false);
  mPaginate = source->mPaginate;
  SetSelectToScroll(source->SelectToScroll());
  mNumPlaceholders = source->mNumPlaceholders;
  mAutoScrollPause = source->mAutoScrollPause;
  SetNumDisplay(state.NumDisplay());
}

void UIList::PreLoad(BinStream& in) {
  in >> mLoadRev;
  UIComponent::PreLoad(in);
}

void UIList::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  LoadDisplay(in, mLoadRev);
  LoadScrolling(in, mLoadRev);
  Update();
}

void UIList::LoadDisplay(BinStream& in, int rev) {
  ListDisplay::Settings display;
  in >> display.spacing >> display.arrowOffset;
  if (rev >= 7) {
    in >> display.arrowShowing >> display.arrowOnlyScroll;
  } else if (rev >= 5 && in.Get<bool>()) {
    display.arrowShowing = ListDisplay::kShowWhenFocused;
  }
  if (rev >= 9) in >> display.arrowsOnHighlight;
  if (rev >= 11) in >> display.highlightShowing;
  in >> display.fadeOffset;
  mDisplay.EditSettings() = display;
}

void UIList::LoadScrolling(BinStream& in, int rev) {
  mListState.SetNumDisplay(in.Get<int32_t>(), false);
  mListState.SetCircular(in.Get<bool>(), false);
  mListState.SetSpeed(in.Get<float>());
  const bool pastMinDisplay = rev >= 13 && in.Get<bool>();
  mListState.SetScrollPastMaxDisplay(rev < 8 || in.Get<bool>());
  if (rev >= 3) in >> mPaginate;
  if (rev >= 4) SetSelectToScroll(in.Get<bool>());
  mListState.SetMinDisplay(rev >= 10 ? in.Get<int32_t>() : 0);
  mListState.SetScrollPastMinDisplay(pastMinDisplay);
  mListState.SetMaxDisplay(rev >= 6 ? in.Get<int32_t>() : ListState::kNone);
  if (rev == 1) in.Skip(2 * sizeof(int32_t));
  if (rev >= 12) in >> mNumPlaceholders;
  if (rev >= 14) in >> mAutoScrollPause;
}

void UIList::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mProviderObject.Is(from)) TakeProvider(dynamic_cast<ListProvider*>(to));
  UIComponent::Replace(from, to);
}

void UIList::Enter() {
  UIComponent::Enter();
  Reset();
}

void UIList::Poll() {
  UIComponent::Poll();
  const float now = TheTaskMgr->UISeconds();
  mListState.Poll(now);
  mDisplay.Poll();
  if (mAutoScrolling && mNextAutoScroll && now >= *mNextAutoScroll) {
    mNextAutoScroll.reset();
    Scroll(mAutoScrollDirection);
  }
}

void UIList::Update() {
  UIComponent::Update();
  mDisplay.UpdateObjects(TypeDef(), ResourceDir());
}

void UIList::DrawShowing() { mDisplay.Draw(DrawState(this)); }

RndDrawable* UIList::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  return mDisplay.Collide(segment, distance, plane) ? this : nullptr;
}

void UIList::SetProvider(ListProvider* provider) {
  TakeProvider(provider);
  RefillNow();
}

void UIList::SetData(DataArray* array, int first) {
  auto provider = std::make_unique<DataProvider>(array, first);
  TakeProvider(provider.get());
  mDataProvider = std::move(provider);
}

void UIList::TakeProvider(ListProvider* provider) {
  mProviderObject = dynamic_cast<Vtn::Object*>(provider);
  mDisplay.CompleteScroll();
  mListState.SetProvider(provider ? provider : &sEmptyProvider, ResourceDir());
  MakeDirty();
}

void UIList::OnSetProvider(ListProvider* provider) {
  if (provider) {
    SetProvider(provider);
  } else {
    Warn("%s: set_provider needs a list provider", PathName(this));
  }
}

String UIList::Text(int, int, Symbol slot) const {
  return TypeDef()->FindArray("element", slot)->FindOr("dummy", String());
}

RndMat* UIList::Mat(int showing, int data, Symbol slot) const {
  return ResourceDir()->Find<RndMat>(UIList::Text(showing, data, slot), false);
}

Symbol UIList::SelectedSym(bool fail) const {
  const int data = SelectedData();
  if (data == ListState::kNone) return {};
  const Symbol symbol = mListState.Provider()->DataSymbol(data);
  if (symbol.Null() && fail) Warn("%s: row %d has no symbol", PathName(this), data);
  return symbol;
}

int UIList::FindRow(Symbol symbol, bool fail) const {
  const int data = mListState.Provider()->DataIndex(symbol);
  if (data < 0 && fail) Warn("%s has no row %s", PathName(this), symbol);
  return data;
}

void UIList::SetSelected(int position, int firstShowing) {
  mDisplay.CompleteScroll();
  mListState.SetSelected(position, firstShowing);
  RefillNow();
}

bool UIList::SetSelected(Symbol symbol, bool fail, int firstShowing) {
  const int row = FindRow(symbol, fail);
  if (row >= 0) SetSelected(row, firstShowing);
  return row >= 0;
}

void UIList::SetSelectedSimulateScroll(int position) {
  mDisplay.CompleteScroll();
  mListState.SetSelectedSimulateScroll(position);
  RefillNow();
}

bool UIList::SetSelectedSimulateScroll(Symbol symbol, bool fail) {
  const int row = FindRow(symbol, fail);
  if (row >= 0) SetSelectedSimulateScroll(row);
  return row >= 0;
}

void UIList::RefillNow() {
  MakeDirty();
  mDisplay.Poll();
  if (ChildList()) Poll();
}

/// {list set_selected position [first]} or {list set_selected symbol [fail [first]]}
bool UIList::OnSetSelected(DataArray* msg) {
  const DataNode row = msg->Evaluate(2);
  if (row.IsText()) {
    const bool fail = IntOr(msg, 3, true);
    return SetSelected(row.ForceSym(), fail, IntOr(msg, 4, ListState::kNone));
  }
  if (row.Type() == kDataInt) SetSelected(row.Int(), IntOr(msg, 3, ListState::kNone));
  return row.Type() == kDataInt;
}

bool UIList::OnSetSelectedSimulateScroll(DataArray* msg) {
  const DataNode row = msg->Evaluate(2);
  if (row.IsText()) return SetSelectedSimulateScroll(row.ForceSym(), IntOr(msg, 3, true));
  if (row.Type() == kDataInt) SetSelectedSimulateScroll(row.Int());
  return row.Type() == kDataInt;
}

void UIList::Scroll(int steps) {
  if (!mDisplay.IsDirty()) mListState.Scroll(steps, false);
}

void UIList::AutoScroll() {
  mAutoScrolling = true;
  mAutoScrollDirection = 1;
  mNextAutoScroll = TheTaskMgr->UISeconds() + mAutoScrollPause;
}

void UIList::ContinueAutoScroll() {
  const int position = Selected();
  if (position == 0 || position + NumDisplay() == mListState.Provider()->NumData()) {
    mAutoScrollDirection = -mAutoScrollDirection;
    mNextAutoScroll = TheTaskMgr->UISeconds() + mAutoScrollPause;
  } else {
    Scroll(mAutoScrollDirection);
  }
}

int UIList::OnListScroll() {
  mDisplay.CompleteScroll();
  if (mAutoScrolling) ContinueAutoScroll();
  if (mListState.IsActive(SelectedData())) TheUI->Handle(UIComponentScrollMsg(this, mUser), false);
  return 1;
}

DataNode UIList::OnButtonDown(const ButtonDownMsg& msg) {
  mUser = msg.GetUser();
  const bool taken =
      (CanScroll() && TakeScrollPress(msg)) || (!IsScrolling() && TakeChoicePress(msg.Action()));
  return taken ? 1 : DataNode::Unhandled();
}

bool UIList::TakeScrollPress(const ButtonDownMsg& msg) {
  const bool vertical = mDisplay.GetSettings().vertical;
  if (const int rows = ScrollDirection(msg, JoypadControllerType(msg.UserNum()), vertical)) {
    Scroll(rows);
    return true;
  }
  const int pages = PageDirection(msg.Action());
  if (pages == 0) return CatchNavAction(msg.Action());
  if (mPaginate) mListState.PageScroll(pages);
  return mPaginate;
}

bool UIList::TakeChoicePress(JoypadAction action) {
  if (action == kActionConfirm) {
    if (SelectScrollSelect(this, mUser)) return true;
    if (UIList* child = ChildList()) SelectChildList(child);
    SendSelect(mUser);
    return true;
  }
  if (action != kActionCancel) return false;
  if (RevertScrollSelect(this, mUser)) return true;
  SelectParentList();
  return mParentList != nullptr;
}

void UIList::SelectChildList(UIList* child) { Focus(child, Dir()); }

void UIList::SelectParentList() {
  if (mParentList) Focus(mParentList, mParentList->Dir());
}

void UIList::SetNumDisplay(int count) {
  mListState.SetNumDisplay(count, true);
  Update();
}

void UIList::SetCircular(bool circular) {
  SetCircularOnly(circular);
  Update();
}

void UIList::SetCircularOnly(bool circular) {
  mDisplay.CompleteScroll();
  mListState.SetCircular(circular, true);
}

void UIList::SetSpacing(float spacing) {
  mDisplay.EditSettings().spacing = spacing;
  Update();
}
