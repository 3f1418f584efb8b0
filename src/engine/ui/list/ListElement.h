#pragma once

#include <memory>
#include <vector>

#include "engine/rnd/scene/RndTransformable.h"

class ListProvider;
class RndMesh;
class ListSlot;
class UIList;

/// One row of a list, which owns it: a slot for each entry of the type's "element".
class ListElement : public RndTransformable {
 public:
  /// `dir` has the slots' templates. A slot without one is left out, and with `report` reported.
  ListElement(UIList* list, ObjectDir* dir, DataArray* def, bool report);
  ~ListElement() override;

  void Fill(const ListProvider& provider, int showing, int data);
  void Poll();
  void Draw(const ListProvider& provider, int showing, int data, Symbol componentState,
            Symbol rowState, DataArray* def);

  /// The opacity of its slots.
  float Fade() const { return mFade; }
  void SetFade(float fade) { mFade = fade; }
  /// The label, mesh, list or other object of a slot; null when there is no such slot.
  Vtn::Object* SlotObject(Symbol name) const;
  /// The first nested list, or null.
  UIList* ChildList() const;

  /// Grows the box round the slots.
  void BoundingBox(std::optional<Box>& box) const;
  bool Collide(const Segment& segment, float& distance, Plane& plane) const;
  int CollidePlane(const Plane& plane) const;

 private:
  std::vector<std::unique_ptr<ListSlot>> mSlots;
  float mFade = 1;
};

/// Grows the box, or starts it, round a mesh that has vertices.
void GrowBox(std::optional<Box>& box, RndMesh* mesh);
