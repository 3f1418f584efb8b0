#include "engine/rnd/text/RndText.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/system/SystemConfig.h"

namespace {

char ApplyCaps(char c, RndText::CapsMode mode) {
  constexpr int kCaseOffset = 'a' - 'A';
  const auto isCapital = [](int code) {
    return (code >= 'A' && code <= 'Z') || (code >= 0xC0 && code <= 0xDD);
  };
  const int code = static_cast<uint8_t>(c);
  if (mode == RndText::kCapsLower && isCapital(code)) return code + kCaseOffset;
  if (mode == RndText::kCapsUpper && isCapital(code - kCaseOffset)) return code - kCaseOffset;
  return c;
}

int ValidFixedLength(int length) { return std::clamp(length, 0, RndText::kMaxGlyphs); }

}  // namespace

void RndText::Init() {
  Register<RndText>();
  sSuperscriptScale =
      SystemConfig("rnd")->FindOr("text_superscript_scale", kDefaultSuperscriptScale);
}

RndText::RndText() : mMesh(New<RndMesh>()) {
  mMesh->SetTransParent(this);
  mMesh->SetTransConstraint(kParentWorld, nullptr, false);
}

RndText::~RndText() = default;

DataNode RndText::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndText> kMessages{
      {"set_fixed_length", [](RndText& self, int length) { self.SetFixedLength(length); }},
      {"set_font",
       [](RndText& self, Vtn::Object* font) { self.SetFont(dynamic_cast<RndFont*>(font)); }},
      {"set_align", [](RndText& self, Alignment alignment) { self.SetAlignment(alignment); }},
      {"set_text", [](RndText& self, const String& text) { self.SetText(text); }},
      {"set_size", [](RndText& self, float size) { self.SetSize(size); }},
      {"set_wrap_width", [](RndText& self, float width) { self.SetWrapWidth(width); }},
      {"set_color",
       [](RndText& self, float r, float g, float b, float a) {
         self.SetColor({r, g, b, a});
       }},
      {"get_text_size",
       [](RndText& self) { return std::max<int>(self.mText.size(), self.FixedLength()); }},
      {"get_string_width",
       [](RndText& self, const String& text) { return self.GetStringWidth(text); }},
  };
  return kMessages.Dispatch<RndDrawable, RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool RndText::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return RndDrawable::SyncProperty(value, path, index, op) ||
         RndTransformable::SyncProperty(value, path, index, op);
}

void RndText::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  RndTransformable::Copy(from, type);
  if (type == kCopyMerge) return;
  if (const auto* source = dynamic_cast<const RndText*>(from)) {
    mFont = source->mFont;
    mText = source->mText;
    mSettings = source->mSettings;
    CutToFixedLength();
  }
  UpdateText(true);
}

void RndText::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 16) Vtn::Object::Load(in);
  RndDrawable::Load(in);
  if (rev >= 2) RndTransformable::Load(in);
  mFont.Load(in, false);
  in >> mSettings.alignment >> mText;
  if (rev >= 1) in >> mSettings.style.color;
  if (rev >= 13) in >> mSettings.wrapWidth;
  if (rev >= 8) in >> mSettings.leading;
  if (rev >= 12) mSettings.fixedLength = in.ReadInRange(0, kMaxGlyphs);
  if (rev >= 10) in >> mSettings.style.italics;
  if (rev >= 13) in >> mSettings.style.size;
  if (rev >= 14) in >> mSettings.markup;
  mSettings.capsMode = rev >= 15 ? in.Get<CapsMode>() : kCapsUnchanged;
  mAutoHyphenation = rev >= 18 && in.Get<bool>();
  mHyphenationLimits = {};
  if (rev >= 19) {
    in >> mHyphenationLimits.minWord >> mHyphenationLimits.minPrefix >>
        mHyphenationLimits.minSuffix;
  }

  CutToFixedLength();
  if (rev < 17) {
    for (char& c : mText) c = ApplyCaps(c, mSettings.capsMode);
  }
  UpdateText(true);
}

void RndText::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (mFont.Is(from)) {
    mFont = dynamic_cast<RndFont*>(to);
    UpdateText(true);
  }
}

String RndText::FindPathName() const {
  if (!Name().empty() || Dir() || !TransParent()) return Vtn::Object::FindPathName();
  return MakeString("%s inside %s", ClassName(), PathName(TransParent()));
}

void RndText::DrawShowing() {
  if (mFont) mMesh->DrawShowing();
}

void RndText::Mats(std::vector<RndMat*>& mats) {
  if (mFont && mFont->Mat()) mats.push_back(mFont->Mat());
}

void RndText::UpdateSphere() {
  mMesh->UpdateSphere();
  SetSphere(mMesh->GetSphere());
}

bool RndText::MakeWorldSphere(Sphere& sphere, bool total) {
  if (total) return mMesh->MakeWorldSphere(sphere, true);
  return PlaceSphere(GetSphere(), WorldXfm(), sphere);
}

RndDrawable* RndText::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  return mMesh->CollideShowing(segment, distance, plane) ? this : nullptr;
}

int RndText::CollidePlane(const Plane& plane) { return mMesh->CollidePlane(plane); }

template <class T>
void RndText::Change(T& setting, const T& value, bool* changed) {
  if (setting == value) return;
  setting = value;
  CutToFixedLength();
  NoteChange(changed);
}

void RndText::NoteChange(bool* changed) {
  if (changed) {
    *changed = true;
  } else {
    UpdateText(true);
  }
}

void RndText::CutToFixedLength() {
  if (FixedLength() > 0 && std::ssize(mText) > FixedLength()) mText.resize(FixedLength());
}

void RndText::SetText(std::string_view text, bool* changed) {
  if (FixedLength() > 0) text = text.substr(0, FixedLength());
  const auto applyCaps = [mode = GetCapsMode()](char c) { return ApplyCaps(c, mode); };
  if (std::ranges::equal(text, mText, {}, applyCaps)) return;
  mText.assign(text);
  mText.reserve(FixedLength());
  std::ranges::transform(mText, mText.begin(), applyCaps);
  NoteChange(changed);
}

void RndText::SetData(Alignment alignment, std::string_view text, RndFont* font, float leading,
                      float wrapWidth, float size, float italics, const Vtn::Color& color,
                      bool markup, CapsMode capsMode, int fixedLength, bool* changed) {
  const Settings settings{alignment,
                          capsMode,
                          wrapWidth,
                          leading,
                          ValidFixedLength(fixedLength),
                          markup,
                          Style{size, italics, color}};
  bool anyChanged = false;
  Change(mSettings, settings, &anyChanged);
  SetFont(font, &anyChanged);
  SetText(text, &anyChanged);
  if (anyChanged) NoteChange(changed);
}

void RndText::SetColor(const Vtn::Color& color, bool* changed) {
  if (!mMesh->Mutable() || Markup()) return Change(mSettings.style.color, color, changed);
  if (color == GetColor()) return;
  mSettings.style.color = color;
  for (RndMesh::Vert& vert : mMesh->Verts()) vert.color = color;
  mMesh->Sync(RndMesh::kSyncVerts);
}

void RndText::SetFont(RndFont* font, bool* changed) {
  if (font == Font()) return;
  mFont = font;
  NoteChange(changed);
}

void RndText::SetAlignment(Alignment alignment, bool* changed) {
  Change(mSettings.alignment, alignment, changed);
}

void RndText::SetWrapWidth(float width, bool* changed) {
  Change(mSettings.wrapWidth, width, changed);
}

void RndText::SetSize(float size, bool* changed) { Change(mSettings.style.size, size, changed); }

void RndText::SetFixedLength(int length, bool* changed) {
  Change(mSettings.fixedLength, ValidFixedLength(length), changed);
}

void RndText::SetUseAutoHyphenation(bool use, bool* changed) {
  Change(mAutoHyphenation, use, changed);
}

void RndText::SetMinHyphenationWordLength(int letters, bool* changed) {
  Change(mHyphenationLimits.minWord, letters, changed);
}

void RndText::SetMinHyphenationPrefix(int letters, bool* changed) {
  Change(mHyphenationLimits.minPrefix, letters, changed);
}

void RndText::SetMinHyphenationSuffix(int letters, bool* changed) {
  Change(mHyphenationLimits.minSuffix, letters, changed);
}

int RndText::Limit(int Hyphenator::Limits::*limit) const {
  const bool useDefault = mHyphenationLimits.*limit == Hyphenator::kDefault && TheHyphenator;
  return (useDefault ? TheHyphenator->Defaults() : mHyphenationLimits).*limit;
}

void RndText::UpdateText(bool rebuildMesh) {
  mNumGlyphs = WrapText(mText, GetStyle(), mLines);
  if (rebuildMesh) UpdateMesh();
}
