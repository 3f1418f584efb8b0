#include "engine/ui/list/ListDisplay.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/list/ListElement.h"
#include "engine/ui/list/UIList.h"

namespace {

/// The highlight passes to the next row half way through a step.
constexpr float kHighlightHandover = 0.5f;

Symbol StateSym(UIComponent::State state) { return UIComponent::StateToSym(state); }

bool Shows(ListDisplay::ListShowing showing, Symbol state) {
  if (showing != ListDisplay::kShowWhenFocused) return showing == ListDisplay::kShowAlways;
  return state == StateSym(UIComponent::kFocused) || state == StateSym(UIComponent::kSelected);
}

}  // namespace

ListDisplay::ListDisplay(UIList& list, const ListState& state)
    : mList(list),
      mState(state),
      mBackArrow(Vtn::Object::New<RndMesh>()),
      mNextArrow(Vtn::Object::New<RndMesh>()),
      mHighlight(Vtn::Object::New<RndMesh>()) {}

ListDisplay::~ListDisplay() = default;

std::array<RndMesh*, 3> ListDisplay::Decorations() const {
  return {mBackArrow.get(), mNextArrow.get(), mHighlight.get()};
}

void ListDisplay::UpdateObjects(DataArray* typeDef, ObjectDir* dir) {
  mDirty = true;
  mRows.clear();
  mSpareRow.reset();
  for (RndMesh* mesh : Decorations()) mesh->SetShowing(false);
  if (!typeDef) return;

  typeDef->FindData("vertical", mSettings.vertical);
  mElementDef = typeDef->FindArray("element");
  const DataArray* highlight = typeDef->FindArray("highlight");
  mHighlightColors = highlight->FindArray("colors", false);
  highlight->FindData("draw_first", mDrawHighlightFirst, false);
  if (!dir) return;

  CopyTypeMesh(*mBackArrow, dir, typeDef->FindArray("back_arrow"));
  CopyTypeMesh(*mNextArrow, dir, typeDef->FindArray("next_arrow"));
  CopyTypeMesh(*mHighlight, dir, highlight);
  mSpareRow = std::make_unique<ListElement>(&mList, dir, mElementDef, true);
  mRows.resize(mState.NumDisplay());
  for (auto& row : mRows) row = std::make_unique<ListElement>(&mList, dir, mElementDef, false);
}

void ListDisplay::CopyTypeMesh(RndMesh& mesh, ObjectDir* dir, const DataArray* entry) {
  const String name = entry->Str(1);
  const RndMesh* pattern = name.empty() ? nullptr : dir->Find<RndMesh>(name);
  if (pattern) mesh.Copy(pattern, Vtn::Object::kCopyShallow);
  mesh.SetShowing(pattern != nullptr);
  mesh.SetTransParent(&mList);
}

int ListDisplay::NumDisplay() const {
  if (mState.Circular()) return mState.NumDisplay();
  return std::min(mState.NumDisplay(), mState.NumShowing() + mState.LeadingSlots());
}

ListElement* ListDisplay::Element(int slot) const {
  const int index = slot - FirstSlot();
  return index >= 0 && index < std::ssize(mRows) ? mRows[index].get() : nullptr;
}

UIList* ListDisplay::ChildList(int slot) const {
  const ListElement* row = Element(slot);
  return row && mState.Display2Data(slot) != ListState::kNone ? row->ChildList() : nullptr;
}

template <class Visit>
void ListDisplay::ForEachRowInView(Visit visit) const {
  const int endSlot = FirstSlot() + NumDisplay() + (InStep() ? 1 : 0);
  int previous = ListState::kNone;
  for (int slot = FirstSlot(); slot < endSlot && Element(slot); ++slot) {
    const int data = mState.Display2Data(slot);
    if (data == ListState::kNone) continue;
    if (!mState.Circular() && data <= previous) break;
    previous = data;
    visit(*Element(slot), mState.Display2Showing(slot), data);
  }
}

void ListDisplay::Poll() {
  if (mDirty) FillAll();
  PollElements();
}

void ListDisplay::FillAll() {
  ForEachRowInView([this](ListElement& row, int showing, int data) {
    row.Fill(*mState.Provider(), showing, data);
  });
  mDirty = false;
}

void ListDisplay::FillElement(int slot) {
  const int data = mState.Display2Data(slot);
  if (data == ListState::kNone) return;
  Element(slot)->Fill(*mState.Provider(), mState.Display2Showing(slot), data);
}

void ListDisplay::StartScroll() {
  CompleteScroll();
  mStepDirection = mState.CurrentScroll() > 0 ? 1 : -1;
  if (!mSpareRow) return;
  const int entering = mStepDirection < 0 ? -1 : static_cast<int>(mRows.size());
  mRows.insert(mStepDirection < 0 ? mRows.begin() : mRows.end(), std::move(mSpareRow));
  FillElement(entering);
}

void ListDisplay::CompleteScroll() {
  if (!InStep()) return;
  const auto leaving = mStepDirection > 0 ? mRows.begin() : mRows.end() - 1;
  mSpareRow = std::move(*leaving);
  mRows.erase(leaving);
}

void ListDisplay::PollElements() {
  ForEachRowInView([](ListElement& row, int, int) { row.Poll(); });
  mGapTotal = 0;
  mSelectedGap = 0;
  const float shift = FirstSlot() - mStepDirection * mState.StepPercent();
  for (int i = 0; i < std::ssize(mRows); ++i) {
    const float position = mSettings.spacing * (i + shift) + mGapTotal;
    if (const int data = mState.Display2Data(i); data != ListState::kNone) {
      const float gap =
          mState.Provider()->GapSize(mState.Display2Showing(i), data, mState.SelectedData());
      mGapTotal += gap;
      if (i < mState.SelectedDisplay()) mSelectedGap += gap;
    }
    ListElement& row = *mRows[i];
    row.SetLocalPos({});  // Without this, what the list adds across its axis would pile up.
    SetTransPos(row, position);
    mList.AdjustTrans(&row, i);
    row.SetFade(Fade(position));
  }
}

// Even without a fade offset, a row fades in at the bottom.
float ListDisplay::Fade(float position) const {
  const float spacing = mSettings.spacing;
  const int count = mState.NumDisplay();
  const float top = std::min(count / 2, mSettings.fadeOffset) * spacing;
  const float bottom = (count - 1) * spacing - top + mGapTotal;
  if (position < top && mSettings.fadeOffset > 0) return (position + spacing) / (top + spacing);
  if (position > bottom) return 1 - (position - bottom) / (count * spacing - bottom);
  return 1;
}

void ListDisplay::SetTransPos(RndTransformable& trans, float position) const {
  Vector3& local = trans.DirtyLocalXfm().v;
  if (mSettings.vertical) {
    local.z = -position;
  } else {
    local.x = position;
  }
}

void ListDisplay::SetListPos(RndTransformable& trans, int slot, float base) const {
  SetTransPos(trans, slot * mSettings.spacing + base);
}

void ListDisplay::PreDraw() {
  if (mDirty) return;
  ForEachRowInView([this](ListElement&, int, int data) { mState.Provider()->PreDraw(data); });
}

void ListDisplay::Draw(Symbol state) {
  if (mDirty) return;
  PlaceDecorations();
  const bool highlighted = Shows(mSettings.highlightShowing, state);
  if (highlighted && mDrawHighlightFirst) DrawHighlight(state);
  DrawRows(state, highlighted);
  if (highlighted && !mDrawHighlightFirst) DrawHighlight(state);

  if (!Shows(mSettings.arrowShowing, state)) return;
  const bool always = !mSettings.arrowOnlyScroll;
  if (always || mState.CanScrollBack(mSettings.arrowsOnHighlight)) DrawArrow(*mBackArrow);
  if (always || mState.CanScrollNext(mSettings.arrowsOnHighlight)) DrawArrow(*mNextArrow);
}

void ListDisplay::PlaceDecorations() {
  const int selected = mState.SelectedDisplay();
  const float offset = mSettings.arrowOffset;
  if (mSettings.arrowsOnHighlight) {
    SetListPos(*mBackArrow, selected, mSelectedGap - offset);
    SetListPos(*mNextArrow, selected, mSelectedGap + offset);
  } else {
    SetListPos(*mBackArrow, 0, -offset);
    SetListPos(*mNextArrow, mState.NumDisplay() - 1, mGapTotal + offset);
  }
  SetListPos(*mHighlight, selected, mSelectedGap);
}

void ListDisplay::DrawRows(Symbol state, bool highlighted) {
  static const Symbol kHighlight("highlight");
  const bool handedOver = mState.IsScrolling() && mState.StepPercent() > kHighlightHandover;
  const int selected =
      mState.Display2Showing(mState.SelectedDisplay() + (handedOver ? mStepDirection : 0));
  const ListProvider& provider = *mState.Provider();
  ForEachRowInView([&](ListElement& row, int showing, int data) {
    Symbol rowState = StateSym(UIComponent::kNormal);
    if (!provider.IsActive(data)) {
      rowState = StateSym(UIComponent::kDisabled);
    } else if (highlighted && showing == selected) {
      rowState = kHighlight;
    }
    row.Draw(provider, showing, data, provider.State(showing, data, state), rowState, mElementDef);
  });
}

void ListDisplay::DrawHighlight(Symbol state) {
  if (RndMat* mat = mHighlight->Mat(); mat && mHighlightColors) {
    if (state != StateSym(UIComponent::kSelecting)) {
      const int data = mState.SelectedData();
      if (data != ListState::kNone)
        state = mState.Provider()->State(mState.Selected(), data, state);
      if (state != StateSym(UIComponent::kDisabled)) state = StateSym(UIComponent::kNormal);
    }
    mat->SetColor(mHighlightColors->Find<Vtn::Color>(state));
  }
  DrawWithSelection(*mHighlight);
}

void ListDisplay::DrawArrow(RndMesh& arrow) {
  if (mSettings.arrowsOnHighlight) {
    DrawWithSelection(arrow);
  } else {
    arrow.Draw();
  }
}

void ListDisplay::DrawWithSelection(RndMesh& mesh) {
  const Transform placed = mesh.LocalXfm();
  mList.AdjustTrans(&mesh, mState.SelectedDisplay());
  mesh.Draw();
  mesh.SetLocalXfm(placed);
}

void ListDisplay::CalcBoundingBox(Box& box) const {
  std::optional<Box> total;
  for (RndMesh* mesh : Decorations()) GrowBox(total, mesh);
  for (const auto& row : mRows) row->BoundingBox(total);
  box = total.value_or(Box{mList.WorldXfm().v, mList.WorldXfm().v});
}

bool ListDisplay::Collide(const Segment& segment, float& distance, Plane& plane) const {
  const auto hit = [&](const auto& part) -> bool {
    return part->Collide(segment, distance, plane);
  };
  return std::ranges::any_of(Decorations(), hit) || std::ranges::any_of(mRows, hit);
}

int ListDisplay::CollidePlane(const Plane& plane) const {
  int side = RndDrawable::kBehindPlane;
  const auto reaches = [&](const auto& part) {
    side = part->CollidePlane(plane);
    return side != RndDrawable::kBehindPlane;
  };
  const bool reached =
      std::ranges::any_of(Decorations(), reaches) || std::ranges::any_of(mRows, reaches);
  return reached ? side : RndDrawable::kBehindPlane;
}
