#include "engine/rnd/text/RndCursor.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/effects/RndBlur.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"

RndCursor::RndCursor() = default;

RndCursor::~RndCursor() = default;

DataNode RndCursor::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndCursor>::DispatchToBases<RndAnimatable, RndDrawable, Vtn::Object>(
      *this, msg, warn);
}

bool RndCursor::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return RndDrawable::SyncProperty(value, path, index, op) ||
         RndAnimatable::SyncProperty(value, path, index, op);
}

void RndCursor::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndCursor*>(from)) {
    mText = source->mText;
    mBlur = source->mBlur;
    mMaskOffset = source->mMaskOffset;
    mHold = source->mHold;
  }
  RecreateMask();
  RecreateCursor();
}

void RndCursor::Load(BinStream& in) {
  if (in.Get<int32_t>() >= 1) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  RndDrawable::Load(in);
  in >> mText >> mBlur >> mMaskOffset >> mHold;
  RecreateMask();
  RecreateCursor();
}

void RndCursor::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (mText.Is(from)) {
    mText = dynamic_cast<RndText*>(to);
    RecreateMask();
  } else if (mBlur.Is(from)) {
    mBlur = dynamic_cast<RndBlur*>(to);
    RecreateCursor();
  }
}

float RndCursor::TextLength() const { return mText ? mText->Text().size() : 0; }

float RndCursor::StutterFrame() const {
  const float whole = std::floor(Frame());
  return Frame() <= whole + mHold ? whole : whole + (Frame() - whole - mHold) / (1 - mHold);
}

void RndCursor::DrawShowing() {
  if (!mText || !mText->Showing()) return;
  const float length = TextLength();
  const float reveal = length > 0 ? mWidth * std::clamp(StutterFrame() / length, 0.0f, 1.0f) : 0;
  if (mMask) {
    mMask->SetLocalPos({reveal, mMaskOffset, 0});
    mMask->Draw();
  }
  mText->Draw();
  DrawCursor(reveal);
}

void RndCursor::DrawCursor(float reveal) {
  if (!mBlurClone || !mBlurClone->Mesh()) return;
  const bool typing = Frame() >= 0 && Frame() <= EndFrame();
  Transform& xfm = mBlurClone->Mesh()->DirtyLocalXfm();
  xfm.v = {mLeft + reveal, 0, mMiddle};
  xfm.m.x = typing ? kAxisX : Vector3{};
  mBlurClone->Draw();
}

void RndCursor::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (mText) children.push_back(mText);
  if (mMask) children.push_back(mMask.get());
  if (mBlurClone) children.push_back(mBlurClone.get());
}

void RndCursor::RecreateMask() {
  mMask.reset();
  if (!mText || !mText->Font()) return;
  if (RndMat* mat = mText->Font()->Mat()) mat->SetZMode(RndMat::kZModeTransparent);
  if (mText->Lines().size() != 1) return;

  const Vector3 first = mText->GetCharPos(0);
  const float right = mText->GetCharPos(mText->Text().size()).x;
  const float top = first.z;
  const float bottom = top - mText->Size();
  mLeft = first.x;
  mWidth = right - mLeft;
  mMiddle = (top + bottom) / 2;

  const auto corner = [](float x, float z) {
    return MeshVert{.pos = {x, 0, z}, .color = {0, 0, 0, 0}};
  };
  mMask = New<RndMesh>();
  mMask->SetTransParent(mText);
  mMask->Verts() = {corner(mLeft, top), corner(mLeft, bottom), corner(right, top),
                    corner(right, bottom)};
  mMask->Faces() = {{0, 1, 2}, {2, 1, 3}};
  mMask->Sync(RndMesh::kSyncAll);
}

void RndCursor::RecreateCursor() {
  mBlurClone.reset();
  if (!mBlur || !mBlur->Mesh()) return;
  mBlurClone = New<RndBlur>();
  mBlurClone->Copy(mBlur, kCopyShallow);
  RndMesh& mesh = *mBlurClone->Mesh();
  mesh.SetTransParent(mText);
  if (mesh.Mat()) mesh.Mat()->SetZMode(RndMat::kZModeDisable);
}
