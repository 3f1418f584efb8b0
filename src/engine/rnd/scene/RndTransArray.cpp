#include "engine/rnd/scene/RndTransArray.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndTransAnim.h"

DataNode RndTransArray::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndTransArray>::DispatchToBases<RndAnimatable, RndTransformable, Vtn::Object>(
      *this, msg, warn);
}

bool RndTransArray::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GridLayout> kGrid{
      {"rows", &GridLayout::rows},
      {"cols", &GridLayout::cols},
      {"row_spacing", &GridLayout::rowSpacing},
      {"col_spacing", &GridLayout::colSpacing},
      {"row_keys", &GridLayout::rowKeys},
      {"col_keys", &GridLayout::colKeys},
      {"row_spacing_keys", &GridLayout::rowSpacingKeys},
      {"col_spacing_keys", &GridLayout::colSpacingKeys},
  };
  static const PropertyTable<RingLayout> kRing{
      {"radius", &RingLayout::radius},
      {"rotate", &RingLayout::rotate},
      {"invert_order", &RingLayout::invertOrder},
      {"radius_keys", &RingLayout::radiusKeys},
  };
  static const PropertyTable<TnmLayout> kTnm{
      {"trans_anim", &TnmLayout::anim},
      {"start", &TnmLayout::start},
      {"end", &TnmLayout::end},
      {"offset", &TnmLayout::offset},
      {"offset_keys", &TnmLayout::offsetKeys},
  };
  static const PropertyTable<RndTransArray> kProperties{{"targets", &RndTransArray::mTargets}};
  return kGrid.Sync<>(mGrid, value, path, index, op) ||
         kRing.Sync<>(mRing, value, path, index, op) || kTnm.Sync<>(mTnm, value, path, index, op) ||
         kProperties.Sync<RndAnimatable, RndTransformable, Vtn::Object>(*this, value, path, index,
                                                                        op);
}

void RndTransArray::Copy(const Vtn::Object* from, CopyType type) {
  const auto* source = dynamic_cast<const RndTransArray*>(from);
  if (!source) return;
  RndAnimatable::Copy(from, type);
  RndTransformable::Copy(from, type);
  mTargets = source->mTargets;
  mGrid = source->mGrid;
  mRing = source->mRing;
  mTnm = source->mTnm;
}

void RndTransArray::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  RndTransformable::Load(in);
  in >> mTargets;
  mGrid.Load(in);
  mRing.Load(in);
  mTnm.Load(in);
}

void RndTransArray::SetTypeDef(DataArray* def) {
  Vtn::Object::SetTypeDef(def);
  mLayout = LayoutNamed(Type());
}

TransLayout* RndTransArray::LayoutNamed(Symbol name) {
  if (name == Symbol("grid")) return &mGrid;
  if (name == Symbol("ring")) return &mRing;
  if (name == Symbol("trans_anim")) return &mTnm;
  return nullptr;
}

void RndTransArray::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  UpdateLayout();
}

void RndTransArray::UpdateLayout() {
  if (mLayout) mLayout->Update(Frame(), WorldXfm(), mTargets);
}
