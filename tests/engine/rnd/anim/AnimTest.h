#pragma once

#include "engine/math/Rotation.h"
#include "engine/obj/Message.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "support/rnd/RndTest.h"

MATCHER_P3(IsVector, x, y, z, "") {
  *result_listener << "is " << arg.x << ' ' << arg.y << ' ' << arg.z;
  return Length(arg - Vector3(x, y, z)) < 1e-3f;
}

class AnimTest : public RndTest {
 protected:
  using RndTest::RndTest;

  /// Sends an object of the scene a message, given as script text. Its arguments may name objects.
  DataNode Send(std::string_view name, std::string_view message) {
    const DataArrayPtr msg = Data(message);
    for (int i = 1; i < msg->Size(); ++i) {
      if (msg->Type(i) == kDataString) msg->Node(i) = Scene().FindObject(msg->Str(i));
    }
    msg->Insert(0, DataNode());
    return Object(name).Handle(msg, true);
  }

  Vtn::Object& Object(std::string_view name) { return Get<Vtn::Object>(name); }
  RndAnimatable& Anim(std::string_view name = "anim") { return Get<RndAnimatable>(name); }
  void Play(float frame, float blend = 1) { Anim().SetFrame(frame, blend); }
  const Transform& Xfm(std::string_view name = "joint") {
    return Get<RndTransformable>(name).LocalXfm();
  }
  void ExpectWarning(const char* text) {
    EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr(text)));
  }
};
