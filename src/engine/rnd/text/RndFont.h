#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/math/Vector.h"
#include "engine/obj/ObjPtr.h"

class RndBitmap;
class RndMat;
class RndTex;

/// A bitmap font: where each Latin-1 character lies in a material's texture, and how characters are
/// spaced. Lengths are in cell widths. It may borrow the glyphs and kerning of another font, its
/// texture owner. Lives in a scene.
class RndFont : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Font")

  static constexpr int kNumChars = 256;

  struct CharInfo {
    float u = 0;  ///< The glyph's left edge in the texture.
    float v = 0;  ///< Its cell's top edge.
    float width = 0;
    float advance = 0;
  };

  struct KernInfo {
    char first = 0;
    char second = 0;
    float kerning = 0;

    bool operator==(const KernInfo&) const = default;
  };

  /// How scene records name a pair. The second character counts as signed.
  static constexpr int32_t KerningKey(char first, char second) {
    return static_cast<uint8_t>(first) + kNumChars * static_cast<int8_t>(second);
  }

  RndFont();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  RndMat* Mat() const { return mMat; }
  /// The material's texture, or null.
  RndTex* ValidTexture() const;
  /// Never null.
  RndFont* TextureOwner() const { return mTextureOwner; }
  /// In pixels.
  const Vector2& CellSize() const { return mCellSize; }
  /// A cell's height over its width.
  float CellAspect() const { return mCellSize.y / mCellSize.x; }
  /// The characters in the texture, in the order of their cells.
  const String& Chars() const { return mChars; }

  bool CharDefined(char c) const;
  /// How wide the glyph is drawn.
  float CharWidth(char c) const { return mTextureOwner->Info(c).width; }
  /// How far the pen moves after the character.
  float CharAdvance(char c) const { return mMonospace ? 1 : mTextureOwner->Info(c).advance; }
  /// The same with the kerning before it. `previous` is 0 at the start of a line.
  float CharAdvance(char previous, char c) const { return CharAdvance(c) + Kerning(previous, c); }
  void GetTexCoords(char c, Vector2& topLeft, Vector2& bottomRight) const;

  float Kerning(char first, char second) const;
  /// What is added between every two characters. Texts take a change up at their next layout.
  float BaseKerning() const { return mBaseKerning; }
  void SetBaseKerning(float kerning) { mBaseKerning = kerning; }
  /// This font's own pairs.
  const std::vector<KernInfo>& GetKerning() const { return mPairs; }
  /// Drops the pairs of undefined characters. Of two values for a pair, the later holds.
  void SetKerning(std::vector<KernInfo> pairs);

  /// Measures the glyphs in the texture, unless the font came packed with their measures.
  void UpdateChars();
  void SetBitmapSize(const Vector2& cellSize, int width, int height);

 private:
  CharInfo& Info(char c) { return mCharInfos[static_cast<uint8_t>(c)]; }
  const CharInfo& Info(char c) const { return mCharInfos[static_cast<uint8_t>(c)]; }
  bool OwnsTexture() const { return mTextureOwner.Get() == this; }
  /// With null, or a font whose owners lead back here, this one owns its texture.
  void SetTextureOwner(RndFont* owner);
  void StoreKerning(std::vector<KernInfo> pairs);

  void MeasureCells(const RndBitmap& bitmap);
  void SetCharInfo(CharInfo& info, const RndBitmap& bitmap, const Vector2& cell) const;
  void UpdateBlanks();

  void LoadMat(BinStream& in, int rev);
  void LoadCellSize(BinStream& in, int rev);
  void LoadKerning(BinStream& in, int rev);
  void LoadAuthoredSize(BinStream& in);
  void LoadCharInfos(BinStream& in, int rev);

  ObjPtr<RndMat> mMat{this};
  ObjOwnerPtr<RndFont> mTextureOwner{this};
  std::array<CharInfo, kNumChars> mCharInfos;
  std::vector<KernInfo> mPairs;
  std::unordered_map<int32_t, float> mKerningByKey;
  float mBaseKerning = 0;
  Vector2 mCellSize{1, 1};
  Vector2 mTexCellSize;  ///< In texture coordinates.
  String mChars;
  bool mMonospace = false;
  bool mPacked = false;
};
