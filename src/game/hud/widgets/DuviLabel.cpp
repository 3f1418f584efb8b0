#include "game/hud/widgets/DuviLabel.h"

#include <cmath>

#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/MathStream.h"
#include "engine/system/Locale.h"
#include "engine/ui/UIManager.h"
#include "game/hud/widgets/OldLabelFields.h"

namespace {

float UIMs() { return TheTaskMgr->UISeconds() * kMsPerSecond; }

}  // namespace

void DuviLabel::Init() {
  TheUI->InitResources(StaticClassName());
  Register<DuviLabel>();
}

String DuviLabel::FormatCount(std::string_view format, int number) {
  String text;
  bool numberShown = false;
  while (!format.empty()) {
    size_t length = 2;
    if (format.starts_with("%%")) {
      text += '%';
    } else if (format.starts_with("%s") && !std::exchange(numberShown, true)) {
      text += LocalizeSeparatedInt(number);
    } else {
      text += format.front();
      length = 1;
    }
    format.remove_prefix(length);
  }
  return text;
}

DataNode DuviLabel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviLabel> kMessages{
      {"start_count", &DuviLabel::Count},
      {"finish_count", &DuviLabel::FinishCount},
  };
  return kMessages.Dispatch<UILabel>(*this, msg, warn);
}

bool DuviLabel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  return DuviTextComp::SyncProperty(value, path, index, op) ||
         UILabel::SyncProperty(value, path, index, op);
}

void DuviLabel::CopyMembers(const UIComponent* from, CopyType type) {
  if (const auto* source = dynamic_cast<const DuviLabel*>(from)) DuviTextComp::Copy(source);
  UILabel::CopyMembers(from, type);
}

void DuviLabel::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  const std::optional<int> color = rev <= 10 ? LoadUpToRev10(in, rev) : LoadFromRev11(in, rev);
  if (rev >= 15) {
    DuviTextComp::Load(in);
  } else if (color) {
    SetColorProp(kNormal, *color);
  } else {
    SetColorPreset(kCustomColors);
  }
}

std::optional<int> DuviLabel::LoadUpToRev10(BinStream& in, int rev) {
  Settings& s = EditSettings();
  if (rev <= 6) {
    RndTransformable::Load(in);
    RndDrawable::Load(in);
  } else {
    UILabel::PreLoad(in);
  }
  s.fitType = rev == 10 ? in.Get<FitType>() : rev >= 6 ? ReadFitFlag(in) : kFitWrap;
  if (rev >= 6) in >> s.width >> s.height;
  if (rev <= 7 && s.fitType == kFitScale) SetLocalRot(Vtn::Matrix3());
  if (rev >= 5) in >> s.leading;
  if (rev >= 4) in >> s.alignment;
  if (rev <= 1) SkipValues(in, 4);
  if (rev <= 6) SetType(in.Get<Symbol>());
  s.capsMode = rev >= 1 ? ReadCapsFlag(in) : RndText::kCapsUnchanged;
  if (rev <= 6) SetTextToken(in.Get<Symbol>());
  if (rev <= 9) SkipValues(in, 1);
  if (rev <= 8) return std::nullopt;
  const auto color = in.Get<Vtn::Color>();
  if (rev == 10) in >> s.kerning >> s.textSize;
  return color.Pack();
}

std::optional<int> DuviLabel::LoadFromRev11(BinStream& in, int rev) {
  Settings& s = EditSettings();
  UILabel::PreLoad(in);
  if (rev >= 15) return std::nullopt;
  if (rev <= 13) ReadFitBox(in, s);
  if (rev <= 12) in >> s.leading >> s.alignment;
  SkipValues(in, 4);
  if (rev <= 12) {
    s.capsMode = ReadCapsFlag(in);
    in >> s.kerning >> s.textSize;
  }
  if (rev <= 13) SkipValues(in, 1);
  return in.Get<Vtn::Color>().Pack();
}

void DuviLabel::Count(int from, int to, float durationMs, const String& format) {
  mCount = Run{from, to, UIMs(), UIMs() + durationMs, format};
}

void DuviLabel::FinishCount() {
  if (!mCount) return;
  SetLocalized(FormatCount(mCount->format, mCount->to));
  ClearCount();
}

void DuviLabel::Poll() {
  UILabel::Poll();
  if (!mCount) return;
  SetLocalized(FormatCount(mCount->format, mCount->At(UIMs())));
  if (UIMs() <= mCount->endMs) return;
  ClearCount();
  TheUI->Handle(DuviLabelCountDoneMsg(this), false);
}

int DuviLabel::Run::At(float ms) const {
  if (!(ms < endMs)) return to;
  if (ms <= startMs) return from;
  return static_cast<int>(std::lerp(from, to, (ms - startMs) / (endMs - startMs)));
}
