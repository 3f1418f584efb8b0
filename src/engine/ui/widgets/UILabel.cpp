#include "engine/ui/widgets/UILabel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIResource.h"

namespace {

/// What a label that code should have filled shows to an author.
constexpr char kUnfilledText[] = "UNLOCALIZED";

Symbol TemplateName() {
  static const Symbol kName("text");
  return kName;
}

Vtn::Color TemplateColor(const UIResource* resource) {
  const UIText* look = resource ? resource->FindTextTemplate(TemplateName()) : nullptr;
  return look && look->text ? look->text->GetColor() : Vtn::Color();
}

int ClampCount(int count) { return std::clamp(count, 0, RndText::kMaxGlyphs); }

/// Widens the spacing of a font, which may be null and is shared, until the end of the scope.
class KerningScope {
 public:
  KerningScope(const RndFont* font, float extra) : mOwner(font ? font->TextureOwner() : nullptr) {
    if (!mOwner) return;
    mBase = mOwner->BaseKerning();
    mOwner->SetBaseKerning(mBase + extra);
  }
  KerningScope(const KerningScope&) = delete;
  ~KerningScope() {
    if (mOwner) mOwner->SetBaseKerning(mBase);
  }

 private:
  RndFont* mOwner = nullptr;
  float mBase = 0;
};

}  // namespace

void UILabel::Init() {
  Register<UILabel>();
  TheUI->InitResources(StaticClassName());
}

UILabel::UILabel() : mTextObj(New<RndText>()) {
  mTextObj->SetTransParent(this);
  mSettings.autoHyphenation = mTextObj->UseAutoHyphenation();
  mSettings.minWordLength = mTextObj->GetMinHyphenationWordLength();
  mSettings.minPrefix = mTextObj->GetMinHyphenationPrefix();
  mSettings.minSuffix = mTextObj->GetMinHyphenationSuffix();
}

UILabel::~UILabel() = default;

DataNode UILabel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UILabel> kMessages{
      {"set_localized", &UILabel::SetLocalized},
      {"get_string_width",
       [](UILabel& self, std::string_view text) { return self.mTextObj->GetStringWidth(text); }},
      {"get_text_token", [](UILabel& self) { return self.TextToken().View(); }},
      {"adjust_height", [](UILabel& self) { self.AdjustHeight(true); }},
      {"validate", [](UILabel& self) { self.Validate(); }},
  };
  return kMessages.Dispatch<UIComponent>(*this, msg, warn);
}

bool UILabel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  constexpr auto kUpdate = &UILabel::Update;
  static const PropertyTable<UILabel> kProperties{
      {"text_token", &UILabel::Setting<&Settings::textToken>, &UILabel::Relocalize},
      {"localize", &UILabel::Setting<&Settings::localize>, &UILabel::Relocalize},
      {"text_size", &UILabel::Setting<&Settings::textSize>, kUpdate},
      {"alignment", &UILabel::Setting<&Settings::alignment>, kUpdate},
      {"caps_mode", &UILabel::Setting<&Settings::capsMode>, kUpdate},
      {"markup", &UILabel::Setting<&Settings::markup>, kUpdate},
      {"leading", &UILabel::Setting<&Settings::leading>, kUpdate},
      {"kerning", &UILabel::Setting<&Settings::kerning>, &UILabel::ForceUpdate},
      {"italics", &UILabel::Setting<&Settings::italics>, kUpdate},
      {"fit_type", &UILabel::Setting<&Settings::fitType>, kUpdate},
      {"width", &UILabel::Setting<&Settings::width>, kUpdate},
      {"height", &UILabel::Setting<&Settings::height>, kUpdate},
      {"fixed_length", &UILabel::Setting<&Settings::fixedLength>, kUpdate},
      {"reserve_lines", &UILabel::Setting<&Settings::reserveLines>, kUpdate},
      {"preserve_trunc_text", &UILabel::Setting<&Settings::preserveTruncText>, kUpdate},
      {"use_auto_hyphenation", &UILabel::Setting<&Settings::autoHyphenation>, kUpdate},
      {"min_word_length", &UILabel::Setting<&Settings::minWordLength>, kUpdate},
      {"min_prefix", &UILabel::Setting<&Settings::minPrefix>, kUpdate},
      {"min_suffix", &UILabel::Setting<&Settings::minSuffix>, kUpdate},
      {"alpha", &UILabel::Setting<&Settings::alpha>, kUpdate},
  };
  return kProperties.Sync<UIComponent>(*this, value, path, index, op);
}

void UILabel::Copy(const Vtn::Object* from, CopyType type) {
  UIComponent::Copy(from, type);
  Update();
}

void UILabel::CopyMembers(const UIComponent* from, CopyType type) {
  UIComponent::CopyMembers(from, type);
  if (const auto* source = dynamic_cast<const UILabel*>(from)) {
    mSettings = source->mSettings;
    mText = source->mText;
  }
}

void UILabel::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  UIComponent::PreLoad(in);
  Settings& s = mSettings;
  if (rev >= 1) in >> s.localize;
  if (s.localize) {
    in >> s.textToken;
    mText = Localize(s.textToken);
  } else {
    in >> mText;
  }
  if (rev >= 2) {
    in >> s.textSize >> s.alignment >> s.capsMode;
    if (rev >= 8) in >> s.markup;
    in >> s.leading >> s.kerning;
  }
  if (rev >= 5) in >> s.italics;
  if (rev >= 3) in >> s.fitType >> s.width >> s.height;
  if (rev >= 6) in >> s.fixedLength;
  if (rev >= 7) in >> s.reserveLines;
  if (rev >= 9) in >> s.autoHyphenation >> s.minWordLength >> s.minPrefix >> s.minSuffix;
  if (rev >= 10) in >> s.preserveTruncText;
  if (rev >= 11) in >> s.alpha;
  if (rev < 12) s.autoHyphenation = false;
}

// Plain text is usually a placeholder, so it is not built until it is drawn or replaced.
void UILabel::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  const bool reservesRoom = mSettings.fixedLength != 0 || mSettings.reserveLines != 0;
  if (mSettings.localize || reservesRoom || !ResourceDir()) {
    Update();
    return;
  }
  mTextObj->SetFont(nullptr);
  if (Locale::sVerboseNotify) mText = kUnfilledText;
}

void UILabel::SetTextToken(Symbol token) {
  mSettings.textToken = token;
  SetLocalized(Localize(token));
}

void UILabel::SetLocalized(std::string_view text) {
  mText = text;
  Update();
}

void UILabel::SetAlignment(RndText::Alignment alignment) {
  mSettings.alignment = alignment;
  Update();
}

void UILabel::SetCapsMode(RndText::CapsMode mode) {
  mSettings.capsMode = mode;
  Update();
}

void UILabel::SetFitType(FitType type) {
  mSettings.fitType = type;
  Update();
}

RndFont* UILabel::StateFont() const {
  return Resource() ? Resource()->StateFont(TemplateName(), StateSym()) : nullptr;
}

void UILabel::LabelUpdate(bool force) {
  UIComponent::Update();
  Settings& s = mSettings;
  RndFont* font = StateFont();
  {
    const KerningScope kerning(font, s.kerning);
    bool changed = force;
    mTextObj->ReserveLines(ClampCount(s.reserveLines));
    mTextObj->SetData(s.alignment, mText, font, s.leading, s.width, s.textSize, s.italics,
                      TemplateColor(Resource()), s.markup, s.capsMode, ClampCount(s.fixedLength),
                      &changed);
    if (s.fitType == kFitTruncate) s.autoHyphenation = false;
    mTextObj->SetUseAutoHyphenation(s.autoHyphenation, &changed);
    mTextObj->SetMinHyphenationWordLength(s.minWordLength, &changed);
    mTextObj->SetMinHyphenationPrefix(s.minPrefix, &changed);
    mTextObj->SetMinHyphenationSuffix(s.minSuffix, &changed);
    if (font) FitText(&changed);
    if (changed) mTextObj->UpdateText(true);
  }
  CheckValid(true);
}

void UILabel::DrawShowing() {
  if (StateFont() != mTextObj->Font()) {
    Update();
    if (Locale::sVerboseNotify && mText == kUnfilledText) {
      Warn("%s is drawn before it has been given a text", PathName(this));
    }
  }
  RndMat* mat = mTextObj->Font() ? mTextObj->Font()->Mat() : nullptr;
  if (!mat) return;
  UpdateMat(mat);
  mat->SetAlpha(mSettings.alpha);
  mTextObj->DrawShowing();
}

RndDrawable* UILabel::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  return mTextObj->Collide(segment, distance, plane) ? this : nullptr;
}

int UILabel::CollidePlane(const Plane& plane) { return mTextObj->CollidePlane(plane); }
