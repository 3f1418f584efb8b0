#include "engine/ui/list/ListElement.h"

#include "engine/obj/ObjUtil.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UILabel.h"

namespace {

void GrowBox(std::optional<Box>& box, const Box& other) {
  if (!box) box = other;
  box->GrowToContain(other.min, false);
  box->GrowToContain(other.max, false);
}

}  // namespace

void GrowBox(std::optional<Box>& box, RndMesh* mesh) {
  if (mesh->Verts().empty()) return;
  Box own;
  CalcBox(mesh, own);
  GrowBox(box, own);
}

/// One object of a row, which it owns, and how that takes the provider's data and colour.
class ListSlot {
 public:
  /// `def` is the slot's entry of "element".
  ListSlot(const DataArray* def, std::unique_ptr<Vtn::Object> object)
      : mName(def->Sym(0)),
        mHighlightOnly(def->FindOr("highlight_only", false)),
        mObject(std::move(object)),
        mDrawable(dynamic_cast<RndDrawable*>(mObject.get())) {}
  virtual ~ListSlot() = default;

  Symbol Name() const { return mName; }
  bool HightlightOnly() const { return mHighlightOnly; }
  Vtn::Object* Object() const { return mObject.get(); }
  /// These two are null for a custom object that is no such thing.
  RndTransformable* Trans() const { return dynamic_cast<RndTransformable*>(mObject.get()); }
  RndDrawable* Drawable() const { return mDrawable; }

  /// The material that SetColorAlpha changes, which other rows share.
  virtual RndMat* Mat() const { return nullptr; }
  virtual void Fill(const ListProvider& provider, int showing, int data) = 0;
  virtual void SetColorAlpha(const Vtn::Color&, float) {}
  virtual void BoundingBox(std::optional<Box>&) const {}
  virtual void Poll() {}
  virtual UIList* ChildList() const { return nullptr; }

 private:
  Symbol mName;
  bool mHighlightOnly = false;
  std::unique_ptr<Vtn::Object> mObject;
  RndDrawable* mDrawable = nullptr;
};

namespace {

class TextSlot : public ListSlot {
 public:
  TextSlot(const DataArray* def, const UILabel& pattern)
      : ListSlot(def, Vtn::Object::New<UILabel>()), mLabel(dynamic_cast<UILabel&>(*Object())) {
    mLabel.ResourceCopy(&pattern);
    mLabel.SetLocalized("");
  }

  RndMat* Mat() const override {
    const RndFont* font = mLabel.TextObj()->Font();
    return font ? font->Mat() : nullptr;
  }
  void Fill(const ListProvider& provider, int showing, int data) override {
    mLabel.SetLocalized(provider.Text(showing, data, Name()));
  }
  void SetColorAlpha(const Vtn::Color& color, float alpha) override {
    if (RndMat* mat = Mat()) mat->SetColor(color);
    mLabel.SetAlpha(alpha);
  }
  void BoundingBox(std::optional<Box>& box) const override {
    GrowBox(box, &mLabel.TextObj()->Mesh());
  }

 private:
  UILabel& mLabel;
};

class MeshSlot : public ListSlot {
 public:
  MeshSlot(const DataArray* def, const RndMesh& pattern)
      : ListSlot(def, NewRndCopy(&pattern)), mMesh(dynamic_cast<RndMesh&>(*Object())) {}

  RndMat* Mat() const override { return mMesh.Mat(); }
  void Fill(const ListProvider& provider, int showing, int data) override {
    mMesh.SetMat(provider.Mat(showing, data, Name()));
    mMesh.SetShowing(mMesh.Mat() != nullptr);
  }
  void SetColorAlpha(const Vtn::Color& color, float alpha) override {
    if (RndMat* mat = Mat()) {
      mat->SetColor(color);
      mat->SetAlpha(alpha);
    }
  }
  void BoundingBox(std::optional<Box>& box) const override { GrowBox(box, &mMesh); }

 private:
  RndMesh& mMesh;
};

class SubListSlot : public ListSlot {
 public:
  SubListSlot(const DataArray* def, const UIList& pattern, UIList* parent)
      : ListSlot(def, CloneObject(&pattern, true)), mList(dynamic_cast<UIList&>(*Object())) {
    mList.SetParent(parent);
  }

  // Filling it again from the same provider keeps its selection.
  void Fill(const ListProvider& provider, int showing, int data) override {
    ListProvider* rows = provider.Provider(showing, data, Name());
    const bool same = rows == mList.GetListState().Provider();
    const Symbol selected = same ? mList.SelectedSym(false) : Symbol();
    mList.SetProvider(rows);
    if (!selected.Null()) mList.SetSelected(selected, true, ListState::kNone);
  }
  void BoundingBox(std::optional<Box>& box) const override {
    Box own;
    mList.CalcBoundingBox(own);
    GrowBox(box, own);
  }
  void Poll() override { mList.Poll(); }
  UIList* ChildList() const override { return &mList; }

 private:
  UIList& mList;
};

class CustomListSlot : public ListSlot {
 public:
  CustomListSlot(const DataArray* def, Symbol className, const Vtn::Object& pattern)
      : ListSlot(def, Vtn::Object::NewObject(className)),
        mAlphable(dynamic_cast<ListAlphable*>(Object())) {
    auto* component = dynamic_cast<UIComponent*>(Object());
    const auto* look = dynamic_cast<const UIComponent*>(&pattern);
    if (component && look) {
      component->ResourceCopy(look);
    } else {
      Object()->Copy(&pattern, Vtn::Object::kCopyDeep);
    }
  }

  void Fill(const ListProvider& provider, int showing, int data) override {
    provider.Custom(showing, data, Name(), Object());
  }
  void SetColorAlpha(const Vtn::Color&, float alpha) override {
    if (mAlphable) mAlphable->SetAlpha(alpha);
  }

 private:
  ListAlphable* mAlphable = nullptr;
};

/// From (name (object kind template) ...). Null when the scene lacks such a template.
std::unique_ptr<ListSlot> MakeSlot(const DataArray* def, ObjectDir* dir, UIList* list) {
  const DataArray* object = def->FindArray("object");
  const Symbol kind = object->Sym(1);
  const Vtn::Object* pattern = dir->FindObject(object->Str(2));
  if (kind == "text") {
    const auto* label = dynamic_cast<const UILabel*>(pattern);
    return label ? std::make_unique<TextSlot>(def, *label) : nullptr;
  }
  if (kind == "mesh") {
    const auto* mesh = dynamic_cast<const RndMesh*>(pattern);
    return mesh ? std::make_unique<MeshSlot>(def, *mesh) : nullptr;
  }
  if (kind == "list") {
    const auto* subList = dynamic_cast<const UIList*>(pattern);
    return subList ? std::make_unique<SubListSlot>(def, *subList, list) : nullptr;
  }
  if (!pattern || !Vtn::Object::IsRegistered(kind)) return nullptr;
  return std::make_unique<CustomListSlot>(def, kind, *pattern);
}

}  // namespace

ListElement::ListElement(UIList* list, ObjectDir* dir, DataArray* def, bool report) {
  SetTransParent(list);
  for (const DataNode& node : def->Nodes(1)) {
    const DataArrayPtr entry = node.Array(def);
    if (std::unique_ptr<ListSlot> slot = MakeSlot(entry, dir, list)) {
      if (RndTransformable* trans = slot->Trans()) trans->SetTransParent(this);
      mSlots.push_back(std::move(slot));
    } else if (report) {
      Warn("%s has no template for the slot %s of %s", PathName(dir), entry->Sym(0),
           PathName(list));
    }
  }
}

ListElement::~ListElement() = default;

void ListElement::Fill(const ListProvider& provider, int showing, int data) {
  for (const auto& slot : mSlots) slot->Fill(provider, showing, data);
}

void ListElement::Poll() {
  for (const auto& slot : mSlots) slot->Poll();
}

void ListElement::Draw(const ListProvider& provider, int showing, int data, Symbol componentState,
                       Symbol rowState, DataArray* def) {
  for (const auto& slot : mSlots) {
    if (!slot->Drawable() || (slot->HightlightOnly() && rowState != "highlight")) continue;
    RndMat* mat = slot->Mat();
    const Vtn::Color own = mat ? mat->GetColor() : Vtn::Color();
    Vtn::Color color = own;
    provider.GetColor(color, showing, data, slot->Name(), componentState, rowState, def);
    slot->SetColorAlpha(color, mFade);
    slot->Drawable()->Draw();
    if (mat) {
      mat->SetColor(own);
      mat->SetAlpha(own.a);
    }
  }
}

Vtn::Object* ListElement::SlotObject(Symbol name) const {
  for (const auto& slot : mSlots) {
    if (slot->Name() == name) return slot->Object();
  }
  return nullptr;
}

UIList* ListElement::ChildList() const {
  for (const auto& slot : mSlots) {
    if (UIList* child = slot->ChildList()) return child;
  }
  return nullptr;
}

void ListElement::BoundingBox(std::optional<Box>& box) const {
  for (const auto& slot : mSlots) slot->BoundingBox(box);
}

bool ListElement::Collide(const Segment& segment, float& distance, Plane& plane) const {
  for (const auto& slot : mSlots) {
    if (slot->Drawable() && slot->Drawable()->Collide(segment, distance, plane)) return true;
  }
  return false;
}

int ListElement::CollidePlane(const Plane& plane) const {
  for (const auto& slot : mSlots) {
    if (!slot->Drawable()) continue;
    const int side = slot->Drawable()->CollidePlane(plane);
    if (side != RndDrawable::kAcrossPlane) return side;
  }
  return RndDrawable::kBehindPlane;
}
