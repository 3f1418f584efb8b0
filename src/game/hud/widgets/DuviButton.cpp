#include "game/hud/widgets/DuviButton.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIResource.h"
#include "game/hud/widgets/OldLabelFields.h"

namespace {

constexpr char kFocusLoop[] = "focus_anim_loop";
constexpr char kFocusAnim[] = "focus_anim";
constexpr const char* kPlayerKeys[] = {kFocusLoop, kFocusAnim, "enter_anim", "exit_anim"};

RndText* TextTemplate(const UIResource* resource) {
  static const Symbol kName("text");
  const UIText* look = resource ? resource->FindTextTemplate(kName) : nullptr;
  return look ? look->text : nullptr;
}

}  // namespace

void DuviButton::Init() {
  TheUI->InitResources(StaticClassName());
  Register<DuviButton>();
  if (const DataArray* config = FindSystemConfig("objects", StaticClassName())) {
    config->FindData("focus_anim_duration", sAnimDuration, false);
  }
}

DuviButton::DuviButton() = default;

DuviButton::~DuviButton() = default;

DataNode DuviButton::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviButton> kMessages{
      {"play_anim", &DuviButton::PlayAnim},
      {"stop_anim", &DuviButton::StopAnim},
      {"is_anim_playing", &DuviButton::IsAnimPlaying},
  };
  return kMessages.Dispatch<UIButton>(*this, msg, warn);
}

bool DuviButton::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviButton> kProperties{
      {"text_mesh", &DuviButton::mTextMesh},
      {"resource_dir", [](DuviButton& self) { return self.ResourceDir(); }},
  };
  return kProperties.Sync<DuviTextComp, UIButton>(*this, value, path, index, op);
}

void DuviButton::Copy(const Vtn::Object* from, CopyType type) {
  if (const auto* source = dynamic_cast<const DuviButton*>(from)) {
    DuviTextComp::Copy(source);
    mTextMesh = source->mTextMesh;
  }
  UIButton::Copy(from, type);
}

void DuviButton::PreLoad(BinStream& in) {
  const int rev = mLoadRev = in.Get<int32_t>();
  if (rev <= 4) {
    RndTransformable::Load(in);
    RndDrawable::Load(in);
  } else {
    UIButton::PreLoad(in);
  }
  if (rev >= 14) return DuviTextComp::Load(in);

  if (rev <= 7) {
    LoadUpToRev7(in, rev);
  } else {
    LoadRev8To13(in, rev);
  }
  if (rev <= 11) SkipValues(in, 1);
  SetColorPreset(kDefaultColors);
}

void DuviButton::LoadUpToRev7(BinStream& in, int rev) {
  Settings& s = EditSettings();
  if (rev >= 3) SkipValues(in, 4);
  if (rev <= 4) SetType(in.Get<Symbol>());
  s.fitType = ReadFitFlag(in);
  if (rev <= 6 && s.fitType == kFitScale) SetLocalRot(Vtn::Matrix3());
  s.capsMode = rev >= 1 ? ReadCapsFlag(in) : RndText::kCapsUnchanged;
  in >> s.width >> s.height;
  if (rev <= 4) SetTextToken(in.Get<Symbol>());
  if (rev >= 6) in >> s.alignment;
}

void DuviButton::LoadRev8To13(BinStream& in, int rev) {
  Settings& s = EditSettings();
  if (rev == 8) {
    in >> s.fitType >> s.width >> s.height;
  } else if (rev <= 11) {
    ReadFitBox(in, s);
  }
  if (rev <= 10) in >> s.leading >> s.alignment;
  SkipValues(in, 4);
  if (rev > 10) return;
  s.capsMode = ReadCapsFlag(in);
  if (rev == 8) SkipValues(in, 4);
  in >> s.kerning >> s.textSize;
}

void DuviButton::PostLoad(BinStream& in) {
  UIButton::PostLoad(in);
  if (mLoadRev < 13) return;
  const String name = in.ReadName();
  mTextMesh = !name.empty() && ResourceDir() ? ResourceDir()->Find<RndMesh>(name) : nullptr;
}

void DuviButton::Enter() {
  UIButton::Enter();
  // The UI clock may just have started again from 0.
  mScaleStartSeconds = -sAnimDuration;
}

template <class T>
T* DuviButton::FindLinked(Symbol key) const {
  const DataArray* entry = TypeDef() ? TypeDef()->FindArray(key, false) : nullptr;
  return entry && ResourceDir() ? ResourceDir()->Find<T>(entry->Str(1)) : nullptr;
}

void DuviButton::Update() {
  LabelUpdate(false);
  mSelectingAnim = FindLinked<RndTransAnim>("selecting_anim");
  mTextEnv = FindLinked<RndEnviron>("text_env");
  mPlayers.clear();
  for (const Symbol key : kPlayerKeys) {
    if (!TypeDef() || !TypeDef()->FindArray(key, false)) continue;
    mPlayers.push_back(
        {.name = key.Str(), .loop = key == kFocusLoop, .anim = FindLinked<RndAnimatable>(key)});
  }
  if (const RndText* text = TextTemplate(Resource()); text && text->TransParent()) {
    TextObj()->SetTransParent(text->TransParent());
  }
}

void DuviButton::SetState(State state) {
  if (state == kNormal || state == kSelected) state = mSelected ? kSelected : kNormal;
  const State old = GetState();
  if (state == old) return;
  UIButton::SetState(state);
  if (state == kFocused ? old != kSelecting : old != kFocused) {
    mScaleStartSeconds = TheTaskMgr->UISeconds();
  }
  if (state == kFocused) {
    PlayAnim(kFocusAnim);
    PlayAnim(kFocusLoop);
  } else {
    StopAnim(kFocusLoop);
  }
}

void DuviButton::SetSelected(bool selected) {
  mSelected = selected;
  SetState(GetState());
}

DuviButton::AnimPlayer* DuviButton::FindPlayer(const String& name) {
  const auto found = std::ranges::find(mPlayers, name, &AnimPlayer::name);
  return found == mPlayers.end() ? nullptr : &*found;
}

void DuviButton::PlayAnim(const String& name) {
  if (AnimPlayer* player = FindPlayer(name)) player->Play();
}

void DuviButton::StopAnim(const String& name) {
  if (AnimPlayer* player = FindPlayer(name)) player->Stop();
}

bool DuviButton::IsAnimPlaying(const String& name) {
  const AnimPlayer* player = FindPlayer(name);
  return player && player->playing;
}

// A loop keeps in phase with the clock.
void DuviButton::AnimPlayer::Play() {
  if (!loop) startSeconds = TheTaskMgr->UISeconds();
  playing = true;
}

void DuviButton::AnimPlayer::Poll() const {
  if (!anim) return;
  const float end = anim->EndFrame();
  const float frame = (TheTaskMgr->UISeconds() - startSeconds) * kAnimFramesPerSecond;
  if (!playing || end == 0) {
    anim->SetFrame(0, 1);
  } else {
    anim->SetFrame(loop ? std::fmod(frame, end) : std::min(frame, end), 1);
  }
}

float DuviButton::TextScale() const {
  static const Symbol kFocusScale("focus_scale");
  const std::optional<DataNode> property = Dir() ? Dir()->FindProperty(kFocusScale) : std::nullopt;
  const float grown = property ? property->Float() : 1;
  const float elapsed = TheTaskMgr->UISeconds() - mScaleStartSeconds;
  const float along = sAnimDuration > 0 ? std::min(elapsed / sAnimDuration, 1.0f) : 1;
  const bool growing = GetState() == kFocused || GetState() == kSelecting;
  return growing ? std::lerp(1.0f, grown, along) : std::lerp(grown, 1.0f, along);
}

void DuviButton::DrawShowing() {
  for (const AnimPlayer& player : mPlayers) player.Poll();
  Vtn::Matrix3& basis = TextObj()->DirtyLocalXfm().m;
  basis.x.x = basis.z.z = TextScale();
  SyncMeshes();
  DrawScene();

  const RndEnvironScope lighting(mTextEnv, nullptr);
  if (mTextMesh) mTextMesh->DrawShowing();
  UIButton::DrawShowing();
}

void DuviButton::DrawScene() {
  if (!ResourceDir()) return;
  Resource()->UpdateMeshes(StateSym());
  if (mTextMesh) mTextMesh->SetShowing(false);
  if (RndText* text = TextTemplate(Resource())) text->SetShowing(false);
  ResourceDir()->DrawShowing();
}

void DuviButton::SyncMeshes() {
  Transform place = WorldXfm();
  if (mSelectingAnim) {
    const float along = static_cast<float>(sSelectFrames - SelectFramesLeft()) / sSelectFrames;
    Transform offset;
    mSelectingAnim->MakeTransform(mSelectingAnim->EndFrame() * along, offset, true, 1);
    place.v += offset.v;
  }
  if (ResourceDir()) ResourceDir()->SetWorldXfm(place);
  if (mTextMesh) mTextMesh->SetWorldXfm(place);
}

std::vector<RndDrawable*> DuviButton::Decorations() const {
  std::vector<RndDrawable*> drawables;
  if (ResourceDir()) ResourceDir()->Draws().AppendTo(drawables);
  if (mTextMesh) drawables.push_back(mTextMesh);
  return drawables;
}

void DuviButton::Highlight() {
  UIButton::Highlight();
  SyncMeshes();
  for (RndDrawable* drawable : Decorations()) drawable->Highlight();
}

// The text mesh is hidden from the scene, and hit all the same.
RndDrawable* DuviButton::CollideShowing(const Segment& segment, float& distance, Plane& plane) {
  SyncMeshes();
  const auto hit = [&](RndDrawable* part) {
    return part == mTextMesh.Get() ? part->CollideShowing(segment, distance, plane)
                                   : part->Collide(segment, distance, plane);
  };
  const bool hitText = UIButton::CollideShowing(segment, distance, plane);
  return hitText || std::ranges::any_of(Decorations(), hit) ? this : nullptr;
}

int DuviButton::CollidePlane(const Plane& plane) {
  SyncMeshes();
  int side = UIButton::CollidePlane(plane);
  for (RndDrawable* drawable : Decorations()) {
    if (side == kBehindPlane) side = drawable->CollidePlane(plane);
  }
  return side;
}
