#pragma once

#include "e2e/harness/AppTest.h"
#include "engine/obj/ObjectDir.h"

/// The real game with a bare front end in place of its menus: the six overlays without scenes, the
/// band events "pad_lost", "firm" and "yielding", and the screen "home", which is up.
class FrontEndTest : public AppTest {
 protected:
  FrontEndTest();

  template <class T>
  static T& Named(std::string_view name) {
    return *ObjectDir::sMainDir->Find<T>(name);
  }

  void Goto(std::string_view screen);
  /// Plugs a controller in and seats its user, the first as the leader.
  VirtualPad& Join(Symbol type);
  /// Gives a loaded panel a scene of these objects.
  static void SetScene(std::string_view panel, std::string_view objects);
  /// Replaces the catalogue. A record needs only what sets it apart.
  static void SetSongs(std::string_view records);
  /// What scripts have passed to {note ...} since the last call, joined by spaces.
  static String Notes();
};
