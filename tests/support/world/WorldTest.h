#pragma once

#include <memory>

#include "engine/math/Vector.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/world/venue/WorldDir.h"
#include "support/ui/UITest.h"

/// The classes of venues, and one venue without a panel. Its camera "cam" starts as the default
/// one does. "figure.vesk" is a character: a red slab 8 high and 2 wide, with a head.
class WorldTest : public UITest {
 protected:
  explicit WorldTest(const Config& config = {});
  ~WorldTest() override;

  /// `fields` are those of the venue itself. It replaces the one before.
  WorldDir& LoadVenue(std::string_view objects, std::string_view fields = "");
  template <class T>
  T& Get(std::string_view name) {
    return *mVenue->Find<T>(name);
  }
  RndCam& Cam() { return Get<RndCam>("cam"); }
  /// Runs script text with the venue as $this.
  DataNode Run(std::string_view script);
  /// Moves the song's clock to a time, and gives the venue a full poll.
  void PollAt(float seconds);

  std::unique_ptr<WorldDir> mVenue;
};

testing::Matcher<Vector3> IsAt(float x, float y, float z, float tolerance = 1e-3f);
