#pragma once

#include <string_view>

#include "engine/math/Color.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/texture/MatShaderOptions.h"

class RndTex;

/// How a surface is drawn. It only holds settings, and notes for the back end that they have
/// changed. Lives in a scene.
class RndMat : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Mat")

  enum Blend : int {
    kBlendDest,
    kBlendSrc,
    kBlendAdd,
    kBlendSrcAlpha,
    kBlendSrcAlphaAdd,
    kBlendSubtract,
    kBlendMultiply,
    kBlendPremultiplied,
  };
  enum ZMode : int {
    kZModeDisable,
    kZModeNormal,
    kZModeTransparent,  ///< Tests without writing.
    kZModeForce,        ///< Writes without testing.
    kZModeDecal,
  };
  enum TexGen : int {
    kTexGenNone,
    kTexGenXfm,  ///< Transformed about the middle of the texture.
    kTexGenSphere,
    kTexGenProjected,
    kTexGenXfmOrigin,
    kTexGenEnviron,
  };
  enum TexWrap : int { kTexWrapClamp, kTexWrapRepeat };
  enum DirtyBits : int { kDirtyColor = 1, kDirtyState = 2, kDirtyAll = 3 };

  /// The material named after an image file, which is made in `dir` if it is not there.
  static RndMat* LookupOrCreateMat(std::string_view imageName, ObjectDir* dir);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  const Vtn::Color& GetColor() const { return mLook.color; }
  float Alpha() const { return mLook.color.a; }
  Blend GetBlend() const { return mLook.blend; }
  ZMode GetZMode() const { return mLook.zMode; }
  TexGen GetTexGen() const { return mLook.texGen; }
  TexWrap GetTexWrap() const { return mLook.texWrap; }
  const Transform& TexXfm() const { return mLook.texXfm; }
  RndTex* DiffuseTex() const { return mDiffuseTex; }
  RndMat* NextPass() const { return mNextPass; }
  bool Intensify() const { return mLook.intensify; }
  bool UseEnviron() const { return mLook.useEnviron; }
  bool Prelit() const { return mLook.prelit; }
  bool AlphaCut() const { return mLook.alphaCut; }
  int AlphaThreshold() const { return mLook.alphaThreshold; }
  bool AlphaWrite() const { return mLook.alphaWrite; }
  bool Cull() const { return mLook.cull; }
  bool FadeOut() const { return mLook.fadeOut; }

  /// Both leave the alpha alone.
  void SetColor(float r, float g, float b);
  void SetColor(const Vtn::Color& color) { SetColor(color.r, color.g, color.b); }
  void SetAlpha(float alpha);
  void SetBlend(Blend blend) { SetState(mLook.blend, blend); }
  void SetZMode(ZMode mode) { SetState(mLook.zMode, mode); }
  void SetTexGen(TexGen texGen) { SetState(mLook.texGen, texGen); }
  void SetTexWrap(TexWrap wrap) { SetState(mLook.texWrap, wrap); }
  void SetTexXfm(const Transform& xfm) { SetState(mLook.texXfm, xfm); }
  void SetUseEnviron(bool use) { SetState(mLook.useEnviron, use); }
  void SetPrelit(bool prelit) { SetState(mLook.prelit, prelit); }
  void SetAlphaCut(bool cut) { SetState(mLook.alphaCut, cut); }
  void SetAlphaThreshold(int threshold) { SetState(mLook.alphaThreshold, threshold); }
  void SetAlphaWrite(bool write) { SetState(mLook.alphaWrite, write); }
  void SetCull(bool cull) { SetState(mLook.cull, cull); }
  void SetDiffuseTex(RndTex* tex);
  void SetNextPass(RndMat* next) { mNextPass = next; }
  void SetShaderOptions(MatShaderOptions options) { mLook.shaderOptions = options; }
  /// Unlit and opaque white.
  void MakeWhite();

  /// DirtyBits: what has changed since the back end last took the settings.
  int Dirty() const { return mDirty; }
  void ClearDirty() { mDirty = 0; }

  // Two-colour materials tint a pattern into their diffuse texture.

  bool TwoColor() const { return mLook.twoColor; }
  const Vtn::Color& Color1() const { return mLook.color1; }
  const Vtn::Color& Color2() const { return mLook.color2; }
  void SetColor1(const Vtn::Color& color) { SetState(mLook.color1, color); }
  void SetColor2(const Vtn::Color& color) { SetState(mLook.color2, color); }
  /// Tints the pattern with the colours as they are now.
  void CompositeTwoColor();
  /// Compresses the result, and deletes the pattern and the mask.
  void FinalizeTwoColor();

 private:
  /// The settings that are plain values.
  struct Look {
    Vtn::Color color;
    Blend blend = kBlendSrc;
    ZMode zMode = kZModeNormal;
    int stencilMode = 0;
    TexGen texGen = kTexGenNone;
    TexWrap texWrap = kTexWrapRepeat;
    Transform texXfm;
    int alphaThreshold = 0;  ///< From 0 to 255.
    bool alphaCut = false;
    bool alphaWrite = false;
    bool intensify = false;
    bool useEnviron = true;
    bool prelit = false;
    bool cull = true;
    bool pointLights = false;
    bool projLights = false;
    bool fog = false;
    bool fadeOut = false;
    bool colorAdjust = false;
    bool twoColor = false;
    Vtn::Color color1;
    Vtn::Color color2;
    MatShaderOptions shaderOptions;
  };

  template <class T>
  void SetState(T& setting, const T& value) {
    setting = value;
    StateChanged();
  }
  template <auto kMember>
  auto& Setting() {
    return mLook.*kMember;
  }
  void ColorChanged() { mDirty |= kDirtyColor; }
  void StateChanged() { mDirty |= kDirtyState; }

  void LoadTexturing(BinStream& in, int rev);
  void LoadTwoColor(BinStream& in, int rev);
  void LoadLighting(BinStream& in, int rev);
  DataArrayPtr AllowedNextPasses();
  DataArrayPtr AllowedNormalMaps();

  Look mLook;
  ObjPtr<RndTex> mDiffuseTex{this};
  ObjPtr<RndMat> mNextPass{this};
  ObjPtr<RndTex> mCustomDiffuseMap{this};
  ObjPtr<RndTex> mTwoColorMask{this};
  int mDirty = kDirtyAll;
};
