#include "game/hud/widgets/Label3d.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"

namespace {

/// Half the row, and a tenth more for what overhangs the boxes.
constexpr float kRadiusPerWidth = 0.55f;
constexpr float kFarOff = 1e30f;

std::unique_ptr<RndMesh> CopyMesh(const Vtn::Object& pattern, RndTransformable& parent) {
  std::unique_ptr<RndMesh> mesh = Vtn::Object::New<RndMesh>();
  mesh->Copy(&pattern, Vtn::Object::kCopyShallow);
  mesh->SetTransParent(&parent);
  return mesh;
}

}  // namespace

Label3d::Label3d() : mGlyphRoot(New<RndTransformable>()) { mGlyphRoot->SetTransParent(this); }

Label3d::~Label3d() = default;

DataNode Label3d::Handle(DataArray* msg, bool warn) {
  return MessageTable<Label3d>::DispatchToBases<Vtn::Object, RndTransformable, RndDrawable>(
      *this, msg, warn);
}

bool Label3d::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Label3d> kProperties{
      {"text", &Label3d::mText, &Label3d::UpdateText},
      {"resource", &Label3d::mResource, &Label3d::UpdateResource},
      {"all_caps", &Label3d::mAllCaps, &Label3d::UpdateText},
      {"max_width", &Label3d::mMaxWidth, &Label3d::UpdateText},
      {"jitter_depth", &Label3d::mJitterDepth, &Label3d::UpdateText},
      {"jitter_height", &Label3d::mJitterHeight, &Label3d::UpdateText},
  };
  return kProperties.Sync<Vtn::Object, RndTransformable, RndDrawable>(*this, value, path, index,
                                                                      op);
}

void Label3d::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const Label3d*>(from);
  if (!source) return;
  mText = source->mText;
  mResource = source->mResource;
  mMaxWidth = source->mMaxWidth;
  mAllCaps = source->mAllCaps;
  mJitterDepth = source->mJitterDepth;
  mJitterHeight = source->mJitterHeight;
}

void Label3d::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void Label3d::PreLoad(BinStream& in) {
  in.SkipRevision();
  in >> mText >> mResource >> mMaxWidth >> mAllCaps >> mJitterDepth >> mJitterHeight;
  mFont.LoadFile(mResource, true);
}

void Label3d::PostLoad(BinStream& in) {
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  mFont.Finish();
  UpdateText();
}

void Label3d::UpdateResource() {
  mFont.LoadFile(mResource);
  UpdateText();
}

void Label3d::UpdateText() {
  if (!mFont || mText.empty()) return;
  mMeshes.clear();
  float width = 0;
  for (const char code : ShownText()) width += AddCharacter(code, width);
  FitRow(width);
}

String Label3d::ShownText() const {
  String text = Localize(Symbol(mText));
  if (text.empty()) text = mText;
  return mAllCaps ? ToUpper(text) : text;
}

void Label3d::FindBounds(float& min, float& max, const RndMesh& box) {
  min = kFarOff;
  max = -kFarOff;
  for (const auto& vertex : box.Verts()) {
    min = std::min(min, vertex.pos.x);
    max = std::max(max, vertex.pos.x);
  }
}

float Label3d::BoxWidth(const RndMesh& box) {
  float min = 0;
  float max = 0;
  FindBounds(min, max, box);
  return std::max(max - min, 0.0f);
}

float Label3d::AddCharacter(unsigned char code, float x) {
  const RndMesh* pattern = mFont->Find<RndMesh>(MakeString("%02x.mesh", int{code}), false);
  const RndMesh* box = mFont->Find<RndMesh>(MakeString("%02x_box.mesh", int{code}), false);
  if (!pattern || !box) {
    const RndMesh* space = mFont->Find<RndMesh>("20_box.mesh", false);
    return space ? BoxWidth(*space) : 0;
  }
  const float width = BoxWidth(*box);
  Vector3& position = AddGlyph(*pattern).DirtyLocalXfm().v;
  position.x += x + width / 2;
  if (mJitterDepth != 0) position.y += RandomFloat(0, mJitterDepth);
  if (mJitterHeight != 0) position.z += RandomFloat(0, mJitterHeight);
  return width;
}

RndMesh& Label3d::AddGlyph(const RndMesh& pattern) {
  std::unique_ptr<RndMesh> glyph = CopyMesh(pattern, *mGlyphRoot);
  // A copy of the list: while it is being made, each new mesh is itself a child of the pattern.
  for (const RndTransformable* child : std::vector(pattern.TransChildren())) {
    mMeshes.push_back(CopyMesh(*child, *glyph));
  }
  return *mMeshes.emplace_back(std::move(glyph));
}

void Label3d::FitRow(float width) {
  for (const auto& mesh : mMeshes) mesh->DirtyLocalXfm().v.x -= width / 2;
  Transform squeeze;
  if (mMaxWidth != 0 && width > mMaxWidth && width > 0) squeeze.m.x.x = mMaxWidth / width;
  mGlyphRoot->SetLocalXfm(squeeze);
  SetSphere({Vector3(), kRadiusPerWidth * width});
}

void Label3d::DrawShowing() {
  for (const auto& mesh : mMeshes) mesh->DrawShowing();
}

void Label3d::Highlight() {
  for (const auto& mesh : mMeshes) mesh->Highlight();
}

bool Label3d::MakeWorldSphere(Sphere& sphere, bool) {
  if (GetSphere().radius == 0) return false;
  sphere = {GetSphere().center * WorldXfm(), GetSphere().radius};
  return true;
}
