#include "engine/rnd/ParamEdit.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/RndOverlay.h"
#include "engine/system/Debug.h"

namespace {

constexpr float kMinIntStep = 1;
constexpr float kMinFloatStep = 0.001f;
constexpr float kMaxStep = 100000;
constexpr size_t kMaxLineLength = 254;

double ClampToRange(double value, const DataArray* item) {
  const DataArray* range = item->FindArray("range", false);
  if (!range) return value;
  return std::max<double>(range->Float(1), std::min<double>(value, range->Float(2)));
}

}  // namespace

ParamEdit::ParamEdit() : mOverlay(RndOverlay::FindOrWarn("paramedit")) {
  SetName("paramedit", ObjectDir::sMainDir);
}

DataNode ParamEdit::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ParamEdit> kMessages{
      {"inc", &ParamEdit::Increment},      {"step", &ParamEdit::ScaleStep},
      {"scroll", &ParamEdit::Scroll},      {"edit", &ParamEdit::Edit},
      {"print", &ParamEdit::PrintChanges},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

ParamEdit::Kind ParamEdit::IdxType(int index) const {
  const DataArray* item = mSet->Node(index).LiteralArray();
  if (!item || item->Size() < 2) return Kind::kOther;
  if (const DataArray* type = item->FindArray("type", false)) {
    return type->Str(1) == "bool" ? Kind::kBool : Kind::kOther;
  }
  if (item->Type(1) == kDataInt) return Kind::kInt;
  return item->Type(1) == kDataFloat ? Kind::kFloat : Kind::kOther;
}

void ParamEdit::Edit(DataArrayPtr set, std::optional<DataArrayPtr> command) {
  if (set->Size() < 2) return Warn("paramedit: the set has no items");
  mCommand = command.value_or(nullptr);
  mSet = set == mSet ? nullptr : set.Get();
  if (mOverlay) mOverlay->SetShowing(mSet != nullptr);
  if (mSet) SelectItem(1);
}

void ParamEdit::SelectItem(int index) {
  mItem = index;
  mStep = mSet->Array(index)->FindOr("step", 1.0f);
  ShowTxt();
}

void ParamEdit::Scroll(int delta) {
  if (!mSet) return;
  const int size = mSet->Size();
  int index = mItem;
  for (int tries = 1; tries < size; ++tries) {
    index += std::clamp(delta, -size, size);
    index = index <= 0 ? size - 1 : index >= size ? 1 : index;
    if (index != mItem && IdxType(index) != Kind::kOther) return SelectItem(index);
  }
}

void ParamEdit::ScaleStep(float factor) {
  if (!mSet) return;
  mStep *= factor;
  const Kind kind = IdxType(mItem);
  if (kind == Kind::kInt) mStep = std::clamp(mStep, kMinIntStep, kMaxStep);
  if (kind == Kind::kFloat) mStep = std::clamp(mStep, kMinFloatStep, kMaxStep);
  ShowTxt();
}

void ParamEdit::Increment(float count) {
  if (!mSet || IdxType(mItem) == Kind::kOther) return;
  const DataArrayPtr item = mSet->Array(mItem);
  const DataNode value = Incremented(item, count);
  if (value == item->Node(1)) return;
  item->Node(1) = value;
  RecordChange();
  // Held here too, since the command may open another set.
  if (const DataArrayPtr command = mCommand) command->Execute();
  ShowTxt();
}

DataNode ParamEdit::Incremented(const DataArray* item, float count) const {
  const float change = mStep * count;
  switch (IdxType(mItem)) {
    case Kind::kInt:
      return static_cast<int>(std::clamp<double>(
          ClampToRange(item->Int(1) + std::trunc(double{change}), item), INT32_MIN, INT32_MAX));
    case Kind::kFloat:
      return ClampToRange(item->Float(1) + change, item);
    default:
      return !item->Bool(1);
  }
}

void ParamEdit::RecordChange() {
  auto changed = std::ranges::find(mChanged, mSet, &ChangedSet::set);
  if (changed == mChanged.end()) changed = mChanged.insert(changed, {mSet});
  changed->items.insert(mItem);
}

void ParamEdit::PrintChanges() {
  StringStream text;
  for (const auto& [set, items] : std::exchange(mChanged, {})) {
    text << '\n' << set->Str(0) << " :\n";
    for (const int index : items) text << "   " << set->Array(index).Get() << '\n';
  }
  Log("%s", text.Str());
}

String ParamEdit::ValueText(const DataArray* item) const {
  switch (IdxType(mItem)) {
    case Kind::kBool:
      return item->Bool(1) ? "true" : "false";
    case Kind::kInt:
      return MakeString("%d   (step %g)", item->Int(1), mStep);
    case Kind::kFloat:
      return MakeString("%.3f   (step %g)", item->Float(1), mStep);
    default:
      return " not a number";
  }
}

void ParamEdit::ShowTxt() {
  if (!mSet || !mOverlay || !mOverlay->Showing()) return;
  const DataArrayPtr item = mSet->Array(mItem);
  String line = MakeString("%s %s:", mSet->Str(0), item->Str(0)) + ValueText(item);
  if (const DataArray* desc = item->FindArray("desc", false)) {
    line += MakeString("    %s", desc->Str(1));
  }
  *mOverlay << line.substr(0, kMaxLineLength) << '\n';
}
