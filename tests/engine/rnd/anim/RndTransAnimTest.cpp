#include "AnimTest.h"
#include "engine/rnd/anim/RndTransAnim.h"

namespace {

class TransAnimTest : public AnimTest {
 protected:
  RndTransAnim& LoadAnim(std::string_view fields, std::string_view others = "") {
    LoadScene(MakeString(R"(#include common/ease.inc
        (Trans "joint") (TransAnim "anim" (trans "joint") %s) %s)",
                         fields, others));
    return Get<RndTransAnim>("anim");
  }
};

TEST_F(TransAnimTest, PlaysPositions) {
  const String line = "(trans_keys ((0 0 0) 0) ((10 0 0) 10))";
  const struct {
    String fields;
    float frame;
    float x;
  } kCases[] = {
      {line, 2.5f, 2.5f},
      {line, 25, 10},
      {line + "(repeat_trans TRUE)", 25, 25},
      {line + "(repeat_trans TRUE)", -5, -5},
      {"(trans_keys ((3 0 0) 4)) (repeat_trans TRUE)", 25, 3},
      {"(trans_keys ((0 0 0) 0) ((8 0 0) 10) ((0 0 0) 20)) (trans_spline TRUE)", 5, 5.5f},
      {"(trans_keys {ease in (0 0 0) 10 (8 0 0) 20})", 15, 2},
      {"(trans_keys {ease out (0 0 0) 10 (8 0 0) 20})", 15, 6},
      {"(trans_keys {ease in_out (0 0 0) 0 (32 0 0) 12})", 3, 5},
      {"(trans_keys {ease back (0 0 0) 10 (8 0 0) 20})", 15, 8.7f},
  };
  for (const auto& test : kCases) {
    LoadAnim(test.fields);
    Play(test.frame);
    EXPECT_THAT(Get<RndTransformable>("joint").WorldXfm().v, IsVector(test.x, 0, 0)) << test.fields;
  }
}

TEST_F(TransAnimTest, BlendsWithWhatIsThere) {
  LoadAnim("(trans_keys ((8 0 0) 0)) (rot_keys ((0 0 180) 0)) (scale_keys ((3 3 3) 0))");
  Play(0, 0.5f);
  EXPECT_THAT(Xfm().v, IsVector(4, 0, 0));
  EXPECT_THAT(MakeScale(Xfm().m), IsVector(2, 2, 2));
  EXPECT_NEAR(Xfm().m.x.x, 0, 1e-3f);
}

TEST_F(TransAnimTest, OnlyAWholeTransformResetsWhatHasNoKeys) {
  const RndTransAnim& anim = LoadAnim("(rot_keys ((0 0 90) 0)) (rot_spline TRUE)");
  Transform xfm{.v = {1, 2, 3}};
  anim.MakeTransform(5, xfm, false, 1);
  EXPECT_THAT(xfm.v, IsVector(1, 2, 3));
  EXPECT_THAT(xfm.m.x, IsVector(0, 1, 0));
  anim.MakeTransform(5, xfm, true, 1);
  EXPECT_THAT(xfm.v, IsVector(0, 0, 0));
}

TEST_F(TransAnimTest, FacesAlongThePath) {
  LoadAnim("(trans_keys ((0 0 0) 0) ((10 0 0) 10)) (follow_path TRUE)");
  Play(5);
  EXPECT_THAT(Xfm().m.y, IsVector(1, 0, 0));
  EXPECT_THAT(Xfm().m.z, IsVector(0, 0, 1));
}

TEST_F(TransAnimTest, ScaleAloneKeepsTheRotationThroughZeroAndBelow) {
  LoadAnim("(scale_keys ((-2 2 2) 0) ((0 0 0) 10) ((2 2 2) 20))");
  Get<RndTransformable>("joint").SetLocalRot(MakeRotMatrix(Vector3{0, 0, kHalfPi}));
  for (const float frame : {20, 20, 0, 0, 10, 10, 15, 20}) {
    Play(frame);
    EXPECT_THAT(Xfm().m.x, IsVector(0, frame / 5 - 2, 0)) << frame;
  }
}

TEST_F(TransAnimTest, RemovesKeysUpToTheEndFrame) {
  for (const auto& [range, left] :
       {std::pair{"10 20", 3}, {"10 40", 1}, {"30 30", 5}, {"20 10", 5}, {"-5 12", 3}}) {
    LoadAnim("(trans_keys {foreach $f (0 10 15 20 30) ((0 0 0) $f)})");
    Send("anim", String("remove_trans_keys ") + range);
    EXPECT_EQ(Send("anim", "num_trans_keys"), left) << range;
  }
}

TEST_F(TransAnimTest, ScriptsAddKeysAndRecordingOverwritesThem) {
  RndTransAnim& anim = LoadAnim("");
  Send("anim", "add_rot_key 90 0 0 5");
  Send("anim", "add_scale_key 2 2 2 9");
  Play(5);
  EXPECT_THAT(Xfm().m.y, IsVector(0, 0, 2));
  EXPECT_EQ(anim.StartFrame(), 0);
  EXPECT_EQ(anim.EndFrame(), 9);

  anim.SetKey(5);
  EXPECT_EQ(Send("anim", "num_rot_keys"), 1);
  EXPECT_EQ(Send("anim", "num_scale_keys"), 2);
  EXPECT_THAT(anim.ScaleKeys().front().value, IsVector(2, 2, 2));
}

TEST_F(TransAnimTest, PlaysBorrowedKeysUntilTheirOwnerDies) {
  LoadAnim(R"((keys_owner "owner") (trans_keys ((1 0 0) 0)))",
           R"((TransAnim "owner" (keys_owner "anim") (trans_keys ((2 0 0) 0))))");
  EXPECT_TRUE(Get<RndTransAnim>("owner").OwnsKeys()) << "a ring of owners is broken";
  Play(0);
  EXPECT_EQ(Xfm().v.x, 2);
  delete &Object("owner");
  Play(0);
  EXPECT_EQ(Xfm().v.x, 1);
}

TEST_F(TransAnimTest, CopiesShareKeysByCopyType) {
  RndTransAnim& owner =
      LoadAnim("(trans_keys ((1 0 0) 7))", R"((TransAnim "b" (keys_owner "anim")))");
  RndTransAnim& borrower = Get<RndTransAnim>("b");
  for (const auto& [from, type, shares] : {std::tuple{&owner, Vtn::Object::kCopyShallow, true},
                                           {&owner, Vtn::Object::kCopyMerge, false},
                                           {&borrower, Vtn::Object::kCopyMerge, true},
                                           {&borrower, Vtn::Object::kCopyDeep, false}}) {
    RndTransAnim copy;
    copy.Copy(from, type);
    EXPECT_EQ(copy.KeysOwner(), shares ? &owner : &copy);
    EXPECT_EQ(copy.EndFrame(), 7);
  }
}

TEST_F(TransAnimTest, ReadsOldRecords) {
  LoadScene(R"((Trans "joint")
      (TransAnim "two" (with_layout (revision 2) (base Anim) (ref) (ref) (bool) (bool)))
      (TransAnim "anim" (with_layout (revision 1) (base Anim) (ref trans) (int)
                                     (list Vec3Key keys) (ref) (bool TRUE))
        (trans "joint") (keys ((0 0 0) 0) ((1 0 0) 1))))");
  Play(3);
  EXPECT_EQ(Xfm().v.x, 3);
}

}  // namespace
