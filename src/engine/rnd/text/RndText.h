#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/math/Color.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/system/Hyphenator.h"

class RndFont;
class RndMesh;

/// A Latin-1 string in a font, laid out in lines and drawn as a mesh of quads. Lines run along x
/// and follow each other down z. Lives in a scene, or belongs to a label.
///
/// With markup on, <sup>, <it>, <color r g b a> and <nobreak> style the text up to their closing
/// tags.
///
/// A setter rebuilds the text if the value is new. Given `changed`, it sets that instead, so that
/// the caller can change several things and then call UpdateText once.
class RndText : public RndDrawable, public RndTransformable {
 public:
  OBJ_CLASS_NAME("Text")

  /// Which point of the text lies on its origin: a horizontal bit and a vertical one.
  enum Alignment : int {
    kLeft = 0x01,
    kCenter = 0x02,
    kRight = 0x04,
    kTop = 0x10,
    kMiddle = 0x20,
    kBottom = 0x40,
    kTopLeft = kTop | kLeft,
    kTopCenter = kTop | kCenter,
    kTopRight = kTop | kRight,
    kMiddleLeft = kMiddle | kLeft,
    kMiddleCenter = kMiddle | kCenter,
    kMiddleRight = kMiddle | kRight,
    kBottomLeft = kBottom | kLeft,
    kBottomCenter = kBottom | kCenter,
    kBottomRight = kBottom | kRight,
  };
  enum CapsMode : int { kCapsUnchanged, kCapsLower, kCapsUpper };

  /// As many glyphs as a mesh's 16-bit indices reach.
  static constexpr int kMaxGlyphs = 16384;

  struct Style {
    float size = 1;     ///< The width of one cell of the font.
    float italics = 0;  ///< The slant, as a fraction of the size.
    Vtn::Color color;
    bool hyphen = false;  ///< The line ends in an added hyphen.
    bool breakAllowed = true;

    bool operator==(const Style&) const = default;
  };

  struct Line {
    Style style;    ///< At its first character.
    int start = 0;  ///< Indices into the text; a wrapped line leaves out its trailing blanks.
    int end = 0;
    float top = 0;
    float left = 0;
    float width = 0;
  };

  /// Is shown the mesh after each rebuild, to bend it before it is synchronised.
  class MeshHook {
   public:
    virtual ~MeshHook() = default;
    virtual void OnMeshBuilt(RndMesh& mesh) = 0;
  };

  /// Registers the class and reads the size of superscripts from the configuration.
  static void Init();

  RndText();
  ~RndText() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  String FindPathName() const override;

  void DrawShowing() override;
  void Mats(std::vector<RndMat*>& mats) override;
  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool total) override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;
  void Highlight() override { RndDrawable::Highlight(); }

  // Settings

  /// After the caps mode and the fixed length have been applied.
  const String& Text() const { return mText; }
  RndFont* Font() const { return mFont; }
  const Style& GetStyle() const { return mSettings.style; }
  float Size() const { return mSettings.style.size; }
  const Vtn::Color& GetColor() const { return mSettings.style.color; }
  Alignment GetAlignment() const { return mSettings.alignment; }
  CapsMode GetCapsMode() const { return mSettings.capsMode; }
  /// 0 turns wrapping off, at line feeds too.
  float WrapWidth() const { return mSettings.wrapWidth; }
  /// From one line to the next, in line heights.
  float Leading() const { return mSettings.leading; }
  /// Other than 0, the most characters that the text holds. It then changes without allocating.
  int FixedLength() const { return mSettings.fixedLength; }
  bool Markup() const { return mSettings.markup; }
  bool UseAutoHyphenation() const { return mAutoHyphenation; }
  int GetMinHyphenationWordLength() const { return Limit(&Hyphenator::Limits::minWord); }
  int GetMinHyphenationPrefix() const { return Limit(&Hyphenator::Limits::minPrefix); }
  int GetMinHyphenationSuffix() const { return Limit(&Hyphenator::Limits::minSuffix); }

  void SetText(std::string_view text, bool* changed = nullptr);
  void SetData(Alignment alignment, std::string_view text, RndFont* font, float leading,
               float wrapWidth, float size, float italics, const Vtn::Color& color, bool markup,
               CapsMode capsMode, int fixedLength, bool* changed = nullptr);
  /// A text of fixed length without markup is recoloured at once, with no new layout.
  void SetColor(const Vtn::Color& color, bool* changed = nullptr);
  void SetFont(RndFont* font, bool* changed = nullptr);
  void SetAlignment(Alignment alignment, bool* changed = nullptr);
  void SetWrapWidth(float width, bool* changed = nullptr);
  void SetSize(float size, bool* changed = nullptr);
  void SetFixedLength(int length, bool* changed = nullptr);
  void SetUseAutoHyphenation(bool use, bool* changed = nullptr);
  /// These three take Hyphenator::kDefault too.
  void SetMinHyphenationWordLength(int letters, bool* changed = nullptr);
  void SetMinHyphenationPrefix(int letters, bool* changed = nullptr);
  void SetMinHyphenationSuffix(int letters, bool* changed = nullptr);
  /// `hook` may be null, and stays the caller's.
  void SetMeshHook(MeshHook* hook) { mMeshHook = hook; }

  // The layout

  void UpdateText(bool rebuildMesh);
  void ReserveLines(int count) { mLines.reserve(count); }
  const std::vector<Line>& Lines() const { return mLines; }
  RndMesh& Mesh() const { return *mMesh; }
  float MaxLineWidth() const;
  /// The top left corner of a character; the index just past a line gives that line's end.
  Vector3 GetCharPos(int index) const;
  void GetVerticalBounds(float& top, float& bottom) const;

  // Measuring other strings. Without a font they measure 0.

  /// On one line, with the kerning before `next`. A given `style` stands for the text's own and is
  /// left as the markup leaves it, so that a string can be measured in pieces.
  float GetStringWidth(std::string_view text, char next = 0, Style* style = nullptr) const;
  /// The lines that `text` would take at `size`, and the box round them.
  void GetStringDimensions(float& width, float& height, std::vector<Line>& lines,
                           std::string_view text, float size) const;

 private:
  class LineBreaker;

  /// What a label sets all at once.
  struct Settings {
    Alignment alignment = kTopLeft;
    CapsMode capsMode = kCapsUnchanged;
    float wrapWidth = 0;
    float leading = 1;
    int fixedLength = 0;
    bool markup = false;
    Style style;

    bool operator==(const Settings&) const = default;
  };

  template <class T>
  void Change(T& setting, const T& value, bool* changed);
  void NoteChange(bool* changed);
  void CutToFixedLength();
  int Limit(int Hyphenator::Limits::*limit) const;

  /// Always gives a line. Returns how many glyphs the lines need at most.
  int WrapText(std::string_view text, const Style& style, std::vector<Line>& lines) const;
  /// Returns how many of the characters are outside tags.
  int ComputeCharWidths(std::span<float> widths, std::string_view text, Style style) const;
  void PlaceLines(std::span<Line> lines, float size) const;
  bool StartsTag(char c) const { return c == '<' && mSettings.markup; }
  /// Applies the tag that `text` starts with, and returns its length.
  size_t ParseMarkup(std::string_view text, Style& style, float baseSize) const;
  /// Calls `visit(index)` for each character outside tags, with `style` as it is there.
  template <class Visit>
  void ForEachChar(std::string_view text, Style& style, float baseSize, Visit visit) const {
    for (size_t i = 0; i < text.size();) {
      if (StartsTag(text[i])) {
        i += ParseMarkup(text.substr(i), style, baseSize);
      } else {
        visit(i++);
      }
    }
  }

  void UpdateMesh();
  /// Returns whether the faces had to be made anew.
  bool SizeMesh();
  void ResetFaces(int count);
  void CreateLines();

  static constexpr float kDefaultSuperscriptScale = 0.7f;
  static inline float sSuperscriptScale = kDefaultSuperscriptScale;

  String mText;
  ObjOwnerPtr<RndFont> mFont{this};
  Settings mSettings;
  bool mAutoHyphenation = false;
  Hyphenator::Limits mHyphenationLimits;

  std::vector<Line> mLines;
  int mNumGlyphs = 0;
  std::unique_ptr<RndMesh> mMesh;
  MeshHook* mMeshHook = nullptr;
};
