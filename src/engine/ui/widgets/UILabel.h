#pragma once

#include <memory>

#include "engine/rnd/text/RndText.h"
#include "engine/ui/UIComponent.h"

/// A widget that shows a text, fitted into a box. The template "text" of its resource gives it its
/// colour, and a font for each state.
class UILabel : public UIComponent {
 public:
  OBJ_CLASS_NAME("UILabel")

  /// Scene records and scripts use these numbers.
  enum FitType : int {
    kFitWrap = 0,      ///< Wraps at the width, however tall that makes it.
    kFitScale = 1,     ///< Is stretched to fill the box.
    kFitShrink = 2,    ///< Takes a smaller size until it fits.
    kFitTruncate = 3,  ///< Is cut to one line, with an ellipsis.
  };

  struct Settings {
    Symbol textToken;
    bool localize = true;  ///< The record holds a token, and not plain text.
    float textSize = 30;
    RndText::Alignment alignment = RndText::kMiddleCenter;
    RndText::CapsMode capsMode = RndText::kCapsUnchanged;
    bool markup = false;
    float leading = 1;
    float kerning = 0;
    float italics = 0;
    FitType fitType = kFitWrap;
    float width = 0;
    float height = 0;
    int fixedLength = 0;
    int reserveLines = 0;
    String preserveTruncText;  ///< An ending that stays, after the ellipsis.
    float alpha = 1;
    bool autoHyphenation = false;
    int minWordLength = 0;
    int minPrefix = 0;
    int minSuffix = 0;
  };

  static void Init();

  UILabel();
  ~UILabel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;

  void Update() override { LabelUpdate(false); }
  void DrawShowing() override;
  RndDrawable* CollideShowing(const Segment& segment, float& distance, Plane& plane) override;
  int CollidePlane(const Plane& plane) override;
  void Highlight() override;

  RndText* TextObj() const { return mTextObj.get(); }
  const Settings& GetSettings() const { return mSettings; }
  /// As it was set, before any fitting.
  const String& Text() const { return mText; }
  Symbol TextToken() const { return mSettings.textToken; }
  float Alpha() const { return mSettings.alpha; }

  void SetTextToken(Symbol token);
  /// Shows the text as it is.
  void SetLocalized(std::string_view text);
  void SetAlignment(RndText::Alignment alignment);
  void SetCapsMode(RndText::CapsMode mode);
  void SetFitType(FitType type);
  /// Shows at the next draw, and rebuilds nothing.
  void SetAlpha(float alpha) { mSettings.alpha = alpha; }

  /// Lays the text out again if anything has changed, or if told to.
  void LabelUpdate(bool force);
  /// Makes a wrapping label as tall as its lines or, with `useReserved`, its reserved lines.
  void AdjustHeight(bool useReserved);
  /// Whether the text has the room it needs. With `notify`, reports why not.
  bool CheckValid(bool notify) const;
  /// The same with the checks for authors switched on.
  bool Validate() const;
  /// Is shown the font's material before each draw.
  virtual void UpdateMat(RndMat*) {}

 protected:
  void CopyMembers(const UIComponent* from, CopyType type) override;
  /// Changes show from the next Update on.
  Settings& EditSettings() { return mSettings; }

 private:
  template <auto kMember>
  auto& Setting() {
    return mSettings.*kMember;
  }
  void ForceUpdate() { LabelUpdate(true); }
  void Relocalize() { SetTextToken(mSettings.textToken); }

  RndFont* StateFont() const;
  void FitText(bool* changed);
  void ScaleToBox();
  void ShrinkToBox(bool* changed);
  void Truncate(bool* changed);
  /// What is wrong with the label, or null.
  const char* FindProblem() const;
  const char* FindAuthoringProblem() const;

  std::unique_ptr<RndText> mTextObj;
  String mText;
  Settings mSettings;
};
