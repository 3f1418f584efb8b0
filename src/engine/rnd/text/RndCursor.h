#pragma once

#include <memory>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"

class RndBlur;
class RndMesh;
class RndText;

/// Types a one-line text out, a character for each frame, with a blur riding on the leading edge.
/// What has not been typed yet is hidden by the depth of a quad in front of it. Lives in a scene.
class RndCursor : public RndAnimatable, public RndDrawable {
 public:
  OBJ_CLASS_NAME("Cursor")

  RndCursor();
  ~RndCursor() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  float EndFrame() override { return TextLength() + mHold; }
  void DrawShowing() override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;

  /// How many characters show: the frame, held still for the first part of each.
  float StutterFrame() const;

 private:
  float TextLength() const;
  void RecreateMask();
  void RecreateCursor();
  void DrawCursor(float reveal);

  ObjOwnerPtr<RndText> mText{this};
  ObjOwnerPtr<RndBlur> mBlur{this};
  std::unique_ptr<RndBlur> mBlurClone;
  std::unique_ptr<RndMesh> mMask;
  float mMaskOffset = -0.1f;  ///< Along y; negative is in front of the text.
  float mHold = 0.8f;         ///< The fraction of each frame for which the reveal stands still.

  // The line, as it was when the mask was made.
  float mWidth = 0;
  float mLeft = 0;
  float mMiddle = 0;
};
