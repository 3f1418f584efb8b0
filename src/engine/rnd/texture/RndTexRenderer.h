#pragma once

#include <vector>

#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/scene/RndDrawable.h"

class RndCam;
class RndDir;
class RndTex;

/// Draws another drawable into a texture, whenever something has changed. Animating it animates
/// that drawable. Lives in a scene.
class RndTexRenderer : public RndDrawable, public RndAnimatable {
 public:
  OBJ_CLASS_NAME("TexRenderer")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void DrawShowing() override;
  void DrawPreClear() override { DrawToTexture(); }
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;

  void SetFrame(float frame, float blend) override;
  float StartFrame() override;
  float EndFrame() override;
  void ListAnimChildren(std::vector<RndAnimatable*>& children) const override;

  RndTex* OutputTexture() const { return mOutputTexture; }
  void SetOutputTexture(RndTex* texture);
  RndDrawable* GetDraw() const { return mDraw; }
  void SetDraw(RndDrawable* draw);
  /// What is drawn, if it can be animated.
  RndAnimatable* GetAnim() const;
  void Invalidate() { mNeedsRender = true; }

  /// Whether it draws at the start of the frame, rather than in its place among the drawables.
  void SetDrawPreClear(bool preClear);
  void AddPreClearDraw();
  void RemovePreClearDraw();
  void UpdatePreClearState();

 protected:
  /// Called before and after each pass.
  virtual void DrawBefore() {}
  virtual void DrawAfter() {}

 private:
  void DrawToTexture();
  bool MayDraw() const;
  void Render();
  RndCam* ChooseCam(const RndDir* dir) const;
  void AimImpostor(RndCam& cam, RndDir& dir) const;
  void DrawThrough(RndCam& cam);

  ObjPtr<RndDrawable> mDraw{this};
  ObjPtr<RndCam> mCam{this};
  ObjPtr<RndTex> mOutputTexture{this};
  /// Unless 0, a directory is framed to this height as the current camera would see it.
  float mImpostorHeight = 0;
  bool mForce = false;  ///< Renders every time.
  bool mDrawPreClear = true;
  bool mDrawWorldOnly = false;
  bool mDrawResponsible = true;  ///< The directory leaves the drawable to this renderer.
  bool mPrimeDraw = false;       ///< The first render draws twice.
  bool mNeedsRender = true;
  bool mFirstRender = true;
  bool mDrawing = false;
};
