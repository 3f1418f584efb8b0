#pragma once

#include <string_view>
#include <vector>

#include "engine/obj/ObjectDir.h"

/// Finds the objects that a scene's code expects in it. One that is missing is reported only once,
/// however often a song asks for it. The scene holds it as a member.
class SceneParts {
 public:
  explicit SceneParts(ObjectDir& scene) : mScene(scene) {}

  /// Null when the scene has no T of that name.
  template <class T>
  T* Find(std::string_view name) {
    T* part = mScene.Find<T>(name, false);
    if (!part) ReportMissing(name);
    return part;
  }
  /// Fills a reference that is still empty.
  template <class T>
  void Bind(ObjPtr<T>& reference, std::string_view name) {
    if (!reference) reference = Find<T>(name);
  }
  /// The same for an object that the scene can do without, so that nothing is reported.
  template <class T>
  void BindOptional(ObjPtr<T>& reference, std::string_view name) {
    if (!reference) reference = mScene.Find<T>(name, false);
  }

  /// Only the first time for each name.
  void ReportMissing(std::string_view name);

  // Each does nothing when its object is missing.
  void Fire(std::string_view trigger);
  void Show(std::string_view drawable, bool showing);
  void SetFrame(std::string_view animatable, float frame);

  /// The object "gamemode", or null for a scene that is shown outside the game.
  Vtn::Object* GameMode() const;
  /// False without a game mode.
  bool ModeFlag(Symbol property) const;

 private:
  ObjectDir& mScene;
  std::vector<String> mMissing;
};

/// Reads a value that the holder of a proxy chooses: the copy in the proxy's own file is dropped.
template <class Stream, class... Values>
void LoadHolderValues(Stream& in, Values&... values) {
  if (gLoadingProxyFromDisk) {
    (in.template Get<Values>(), ...);
  } else {
    (in >> ... >> values);
  }
}

/// The frame of an animation that runs on the song's clock.
float SongFrame();
