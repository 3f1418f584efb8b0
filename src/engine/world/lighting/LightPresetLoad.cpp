// A lighting preset's scene record.

#include <cstdlib>

#include "engine/char/skeleton/Character.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/Debug.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/SpotlightDrawer.h"

namespace {

constexpr int kNewestRev = 13;
constexpr int kWordBytes = 4;
constexpr int kLeastKeyframeBytes = 5 * kWordBytes;
constexpr int kLeastEntryBytes = 3 * kWordBytes;
constexpr int kNumAnimators = 6;

bool IsAnimated(const Spotlight& spotlight) {
  return spotlight.AnimateColorFromPreset() || spotlight.AnimatePositionFromPreset();
}
bool IsAnimated(const RndLight& light) {
  return light.AnimateColorFromPreset() || light.AnimatePositionFromPreset();
}
bool IsAnimated(const RndEnviron& env) { return env.AnimateFromPreset(); }
bool IsAnimated(const SpotlightDrawer&) { return true; }

}  // namespace

/// The record lists entries keyframe by keyframe and names their targets afterwards, so the reader
/// holds the entries until it can deal them out to tracks.
class LightPreset::Reader {
 public:
  Reader(LightPreset& preset, BinStream& in, int rev) : mPreset(preset), mIn(in), mRev(rev) {}

  void Read() {
    ReadKeyframes();
    ReadTargets(mPreset.mSpotlights, mSpotlights);
    ReadTargets(mPreset.mEnvironments, mEnvironments);
    ReadTargets(mPreset.mLights, mLights);
    ReadSettings(mPreset.mSettings);
    if (mRev >= 10) ReadTargets(mPreset.mDrawers, mDrawers);
    if (mRev == 11) mIn.Skip(8 * kWordBytes);
  }

 private:
  /// A row for each keyframe.
  template <class Entry>
  using Table = std::vector<std::vector<Entry>>;

  void ReadKeyframes() {
    const int64_t count = mIn.Get<int32_t>();
    if (count < 0) mRecordsLeft = mIn.Get<int32_t>();
    mPreset.mKeyframes.resize(mIn.CheckCount(std::abs(count), kLeastKeyframeBytes));
    for (Keyframe& keyframe : mPreset.mKeyframes) {
      mIn >> keyframe.duration >> keyframe.fadeOut;
      ReadRow(mSpotlights);
      ReadRow(mEnvironments);
      ReadRow(mLights);
      if (mRev >= 6) mIn >> keyframe.description;
      if (mRev >= 10) ReadRow(mDrawers);
      if (mRev >= 12) mIn.Skip(9 * kWordBytes);
    }
  }

  template <class Entry>
  void ReadRow(Table<Entry>& table) {
    for (Entry& entry : table.emplace_back(mIn.ReadCount(kLeastEntryBytes))) ReadEntry(entry);
  }

  void ReadEntry(SpotlightEntryCompressed& entry) {
    const auto intensity = mIn.Get<float>();
    const auto orientation = mIn.Get<Vtn::Quat>();
    entry.color = mIn.Get<Vtn::Color>().Pack();
    const String target = mIn.ReadName();
    mIn >> entry.subpart;
    if (mRev >= 2) mIn >> entry.flare;
    if (mRev < 9) mIn.Skip(kWordBytes);

    if (mRecordsLeft && intensity < 0) {
      entry = SpotlightEntryCompressed();
      return;
    }
    if (mRecordsLeft && --*mRecordsLeft < 0) mIn.SetFailed("more spotlight entries than declared");
    entry.off = false;
    entry.SetIntensity(intensity);
    entry.target = Find<RndTransformable>(target);
    entry.aims = entry.target || target.empty();
    if (mRev < 8) entry.subpart = UpgradeSubpart(entry.target, entry.subpart);
    if (target.empty()) entry.SetOrientation(orientation);
  }

  void ReadEntry(EnvironmentEntry& entry) {
    mIn >> entry.ambientColor >> entry.fogEnable >> entry.fogStart >> entry.fogEnd >>
        entry.fogColor;
  }

  void ReadEntry(EnvLightEntry& entry) {
    mIn >> entry.rotation >> entry.position;
    entry.color = mIn.Get<Vtn::Color>().Pack();
    mIn >> entry.range >> entry.type;
  }

  void ReadEntry(SpotlightDrawerEntry& entry) {
    mIn >> entry.baseIntensity >> entry.smokeIntensity >> entry.total;
  }

  /// A target that is missing, or wants nothing of presets, is dropped with its entries.
  template <class Target, class Entry, class State>
  void ReadTargets(ObjList<Track<Target, Entry, State>>& tracks, const Table<Entry>& table) {
    const size_t count = mIn.ReadCount(kWordBytes);
    for (const std::vector<Entry>& row : table) {
      if (row.size() != count) return mIn.SetFailed("a keyframe does not match the targets");
    }
    for (size_t column = 0; column < count; ++column) {
      Target* target = Find<Target>(mIn.ReadName());
      if (!target || !IsAnimated(*target)) continue;
      auto& track = tracks.emplace_back();
      track.target = target;
      for (const std::vector<Entry>& row : table) track.keys.push_back(row[column]);
    }
  }

  void ReadSettings(Settings& settings) {
    settings = {};
    if (mRev < 5) mIn.Skip(1);
    mIn >> settings.looping >> settings.category >> settings.adjectives;
    if (mRev >= 7) {
      mIn >> mPreset.mTrigger;
    } else if (const String script = mIn.ReadString(); !script.empty()) {
      Warn("%s: %s", mPreset.Name(), script);
    }
    if (mRev < 5) mIn.ReadString();
    mIn >> settings.fadeIn;
    if (mRev >= 1) mIn >> settings.minExcitement;
    settings.maxExcitement = mRev >= 3 ? mIn.Get<int32_t>() : settings.minExcitement;
    if (mRev >= 4) mIn >> settings.manual >> settings.locked;
    if (mRev >= 13) mIn >> settings.platformOnly;
  }

  template <class T>
  T* Find(const String& name) const {
    return mPreset.Dir() && !name.empty() ? mPreset.Dir()->Find<T>(name, false) : nullptr;
  }

  LightPreset& mPreset;
  BinStream& mIn;
  const int mRev;
  /// Only in the compressed layout, which marks entries as off and counts those that are not.
  std::optional<int64_t> mRecordsLeft;
  Table<SpotlightEntryCompressed> mSpotlights;
  Table<EnvironmentEntry> mEnvironments;
  Table<EnvLightEntry> mLights;
  Table<SpotlightDrawerEntry> mDrawers;
};

void LightPreset::Load(BinStream& in) {
  Clear();
  const int rev = in.Get<int32_t>();
  if (rev > kNewestRev) return;
  Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  Reader(*this, in, rev).Read();
  if (in.Fail()) return Clear();

  SyncNewSpotlights();
  CacheFrames();
  if (Type() == "target_animator") ReadAnimators();
}

void LightPreset::ReadAnimators() {
  const auto propertyOr = [this](const String& name, const DataNode& fallback) {
    return FindProperty(name).value_or(fallback);
  };
  const auto readLayer = [&](const char* layer, int slot) {
    const auto number = [&](const char* field) {
      return propertyOr(MakeString("%s%d_%s", layer, slot, field), 0).Float();
    };
    return Animator::Layer{propertyOr(MakeString("%s%d_anim", layer, slot), Symbol()).ForceSym(),
                           number("amplitude"), number("speed"), number("phase")};
  };

  if (auto* backlight = propertyOr("backlight", nullptr).Obj<RndDir>()) {
    const String event = propertyOr("backlight_event", "").Str();
    mBacklightEvent = backlight->Find<EventTrigger>(event, false);
  }
  mAnimators.clear();
  for (int slot = 1; slot <= kNumAnimators; ++slot) {
    const std::optional<DataNode> target = FindProperty(MakeString("target%d", slot));
    if (!target) continue;
    Animator& animator = mAnimators.emplace_back();
    animator.character = target->Obj<Character>();
    animator.base = readLayer("base", slot);
    animator.add = readLayer("add", slot);
  }
}
