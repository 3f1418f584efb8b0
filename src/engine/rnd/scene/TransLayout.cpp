#include "engine/rnd/scene/TransLayout.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

/// A key as scripts see it.
struct ScriptKey : Key<float> {
  ScriptKey() = default;
  ScriptKey(const Key<float>& key) : Key(key) {}

  bool SyncProperty(DataNode& node, DataArray* path, int index, PropOp op) {
    static const PropertyTable<ScriptKey> kProperties{
        {"frame", &ScriptKey::frame},
        {"value", &ScriptKey::value},
    };
    return kProperties.Sync<>(*this, node, path, index, op);
  }
};

/// The position of one of `count` places in a line whose middle is at 0.
float Centered(int index, float count, float spacing) {
  return index * spacing - (count - 1) * 0.5f * spacing;
}

}  // namespace

float LayoutKeys::At(float frame, float fallback) const {
  keys.AtFrame(frame, fallback);
  return fallback;
}

bool LayoutKeys::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  std::vector<ScriptKey> edited(keys.begin(), keys.end());
  if (!PropSync(edited, value, path, index, op)) return false;
  if (!IsReadOp(op)) {
    std::ranges::stable_sort(edited, {}, &ScriptKey::frame);
    keys.assign(edited.begin(), edited.end());
  }
  return true;
}

void TransLayout::Update(float frame, const Transform& world,
                         const ObjPtrList<RndTransformable>& targets) {
  SetFrame(frame);
  int index = 0;
  for (RndTransformable* target : targets) {
    if (target) target->SetLocalXfm(MakeTransform(index, targets.size()) * world);
    ++index;
  }
}

void GridLayout::Load(BinStream& in) {
  in >> rows >> cols >> rowSpacing >> colSpacing;
  in >> rowKeys.keys >> colKeys.keys >> rowSpacingKeys.keys >> colSpacingKeys.keys;
}

float GridLayout::EndFrame() const {
  return std::max({rowKeys.keys.LastFrame(), colKeys.keys.LastFrame(),
                   rowSpacingKeys.keys.LastFrame(), colSpacingKeys.keys.LastFrame()});
}

void GridLayout::SetFrame(float frame) {
  rows = TruncateToInt(rowKeys.At(frame, rows));
  cols = TruncateToInt(colKeys.At(frame, cols));
  rowSpacing = rowSpacingKeys.At(frame, rowSpacing);
  colSpacing = colSpacingKeys.At(frame, colSpacing);
}

Transform GridLayout::MakeTransform(int index, int) const {
  if (rows == 0 || cols == 0) return {};
  return {{}, {Centered(index % cols, cols, colSpacing), Centered(index / cols, rows, rowSpacing)}};
}

void RingLayout::Load(BinStream& in) { in >> radius >> rotate >> invertOrder >> radiusKeys.keys; }

Transform RingLayout::MakeTransform(int index, int count) const {
  const float angle = kTwoPi * (invertOrder ? count - index - 1 : index) / count;
  const float sine = Sine(angle);
  const float cosine = Cosine(angle);
  Transform place{{}, {radius * sine, radius * cosine, 0}};
  if (rotate) place.m = {{cosine, sine, 0}, {-sine, cosine, 0}, kAxisZ};
  return place;
}

void TnmLayout::Load(BinStream& in) { in >> anim >> start >> end >> offset >> offsetKeys.keys; }

Transform TnmLayout::MakeTransform(int index, int count) const {
  const float frame = offset + start + static_cast<float>(index) / count * (end - start);
  Transform place;
  if (anim) anim->MakeTransform(frame, place, true, 1);
  return place;
}
