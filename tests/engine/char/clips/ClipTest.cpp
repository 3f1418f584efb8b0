#include "../motion/MotionTest.h"
#include "engine/char/clips/CharClipGroup.h"
#include "engine/char/clips/CharClipSamples.h"
#include "engine/char/clips/CharClipUtl.h"
#include "engine/char/clips/CharDriver.h"
#include "engine/char/clips/MeshCacheMgr.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/char/skeleton/Character.h"
#include "engine/char/skeleton/Waypoint.h"
#include "engine/rnd/scene/RndGroup.h"
#include "mkdisc/character/ClipMotion.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

/// "walk" takes the hip from x = 0 to 4 in four beats; the other clips hold it still.
constexpr std::string_view kClips = R"(
    (CharClipSet "clips")
    (CharClipSamples "walk" (end_frame 4) (beat_align 4) (blend_width 1) (flags rocker playing)
      (channels "hip.pos" "hip.quat") (num_samples 2) (samples 0 0 0  0 0 0 1   4 0 0  0 0 0 1))
    (CharClipSamples "high" (end_frame 2) (blend_width 1) (flags rocker solo)
      (motion ("hip.pos" (at 0 0 8)) ("hip.quat" (at 0 0 90))))
    (CharClipSamples "bow" (end_frame 2) (blend_width 0) (play_flags no_loop) (flags banger)
      (motion ("hip.pos" (keys (0 0 0 0) (2 0 6 0)))))
    (CharClipSamples "higher" (relative "high")
      (motion ("hip.pos" (at 0 0 1)) ("hip.quat" (at 0 0 90))))
    (CharClipGroup "all" (clips "walk" "high" "bow")))";

class ClipTest : public MotionTest {
 protected:
  ClipTest() {
    mScenes.Writer().AddHook("CharClipSamples.motion", mkdisc::SetClipMotion);
    mScenes.Write("clips.vesk", kClips);
    Load("");
  }

  void Load(const String& objects, const String& rootFields = "") {
    mBody = mScenes.Load<Character>("(Character body " + rootFields + R"()
        (Trans "hip.mesh" (parent body) (local (pos 0 0 1)))
        (CharServoBone "bone.servo")
        (CharDriver "main.drv" (bones "bone.servo") (clips "clips.vesk")))" +
                                    objects);
    mBody->Enter();
  }
  template <class T>
  T& Part(std::string_view name) {
    return *mBody->Find<T>(name);
  }
  CharDriver& Driver() { return *mBody->Driver(); }
  CharClip* Clip(const char* name) { return Driver().Clips()->FindClip(name); }
  const Transform& Hip() { return Part<RndTransformable>("hip.mesh").LocalXfm(); }

  /// Polls in each quarter of a beat, at a beat a second.
  void RunTo(float beat) {
    while (TheTaskMgr->Beat() < beat) {
      const float next = TheTaskMgr->Beat() + 0.25f;
      TheTaskMgr->SetSecondsAndBeat(next, next, false);
      mBody->Poll();
      TheTaskMgr->Poll();
    }
  }

  std::unique_ptr<Character> mBody;
};

TEST_F(ClipTest, ALoopKeepsStepWithTheSongAlsoWhenItsClockJumps) {
  RunTo(5);
  Driver().Play(Clip("walk"), kPlayNow);
  RunTo(5.5f);
  EXPECT_THAT(Hip().v, IsAt(1.5f, 0, 0));
  RunTo(8.25f);
  EXPECT_THAT(Hip().v, IsAt(0.25f, 0, 0));
  TheTaskMgr->SetSecondsAndBeat(-1.25f, -1.25f, true);
  RunTo(-1);
  EXPECT_THAT(Hip().v, IsAt(3, 0, 0));
}

TEST_F(ClipTest, AClipRunsFreeOfTheBeatWhenItsStartOrItsClockIsItsOwn) {
  const struct {
    int flags;
    float startFrame;
    float xAfterOneBeat;
  } kCases[] = {{kPlayRestart, CharDriver::kNoFrame, 1},
                {kPlayNow, 2, 3},
                {kPlayNow | kPlayRealTime, CharDriver::kNoFrame, 2}};
  for (const auto& [flags, startFrame, x] : kCases) {
    RunTo(TheTaskMgr->Beat() + 0.5f);
    Driver().Clear();
    Driver().Play(Clip("walk"), flags, startFrame);
    RunTo(TheTaskMgr->Beat() + 1);
    EXPECT_THAT(Hip().v, IsAt(x, 0, 0)) << flags;
  }
}

TEST_F(ClipTest, ANewClipBlendsInOnTheNextBeatAndTheOldOneGoes) {
  Driver().Play(Clip("walk"), kPlayNow);
  RunTo(0.25f);
  Driver().Play(Clip("high"), kPlayNextBeat);
  RunTo(0.75f);
  EXPECT_EQ(Driver().FirstPlayingClip(), Clip("walk"));
  EXPECT_FALSE(Driver().Starved());

  RunTo(1.5f);
  EXPECT_THAT(Hip().v, IsAt(0.75f, 0, 4));
  EXPECT_THAT(Hip().m.x, IsAt(0.7071f, 0.7071f, 0));
  EXPECT_EQ(Driver().FirstPlayingClip(), Clip("high"));
  EXPECT_EQ(Driver().LastClip(), Clip("walk"));

  RunTo(2.25f);
  EXPECT_THAT(Hip().v, IsAt(0, 0, 8));
  EXPECT_TRUE(Driver().Starved());
}

TEST_F(ClipTest, AQueuedClipWaitsItsTurnAndOneThatDoesNotLoopHoldsItsEnd) {
  Driver().Play(Clip("walk"), kPlayNow);
  Driver().Play(Clip("bow"), kPlayLast);
  RunTo(3.75f);
  EXPECT_EQ(Driver().FirstPlayingClip(), Clip("walk"));
  RunTo(5);
  EXPECT_THAT(Hip().v, IsAt(0, 3, 0));
  RunTo(9);
  EXPECT_THAT(Hip().v, IsAt(0, 6, 0));
  EXPECT_FALSE(Driver().Starved());
}

TEST_F(ClipTest, ClipsThatAreDeletedOrMissingPlayNothing) {
  Driver().Play(Clip("high"), kPlayNow);
  Driver().Play(Clip("walk"), kPlayLast);
  delete Clip("high");
  EXPECT_EQ(Driver().FirstPlayingClip(), nullptr);
  RunTo(1);
  EXPECT_THAT(Hip().v, IsAt(1, 0, 0));

  EXPECT_EQ(Driver().Play(DataNode("high"), kPlayNow), nullptr);
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("has no clip high")));
  Driver().SetClips(Driver().Clips());
  EXPECT_EQ(Driver().LastClip(), Clip("walk"));
  Driver().SetClips({});
  EXPECT_EQ(Driver().LastClip(), nullptr);
}

TEST_F(ClipTest, ARelativeClipAddsToThePoseOfItsBase) {
  Driver().Play(Clip("higher"), kPlayNow);
  RunTo(1);
  EXPECT_THAT(Hip().v, IsAt(0, 0, 9));
  EXPECT_THAT(Hip().m.x, IsAt(-1, 0, 0));
}

TEST_F(ClipTest, AGroupHandsOutTheClipsThatSuitInTurnAndAMergeAddsToThem) {
  constexpr uint32_t kRocker = 0x100;
  CharClipGroup& group = *Driver().Clips()->Find<CharClipGroup>("all");
  EXPECT_EQ(group.GetClip(kRocker), Clip("walk"));
  EXPECT_EQ(group.GetClip(kRocker), Clip("high"));
  Clip("walk")->MakeMRU();
  EXPECT_EQ(group.GetClip(kRocker), Clip("high"));
  EXPECT_EQ(group.GetClip(kRocker | 0x400), nullptr);

  const auto other =
      mScenes.LoadObjects(R"((CharClipSamples "new") (CharClipGroup g (clips new)))");
  group.Copy(other->FindObject("g"), Vtn::Object::kCopyMerge);
  group.Randomize();
  std::set<CharClip*> handed;
  for (int i = 0; i < 4; ++i) handed.insert(group.GetClip(0));
  EXPECT_EQ(handed.size(), 4u);
}

TEST_F(ClipTest, AWeightFollowsTheFlagsOfTheClipsAtItsOwnPace) {
  Load(R"((CharWeightSetter "a.weight" (driver "main.drv") (flags solo) (scale 0.8) (min_weight 0.1)
            (weight 0) (beats_per_weight 2)))");
  Driver().Play(Clip("walk"), kPlayNow);
  RunTo(1);
  EXPECT_FLOAT_EQ(Part<CharWeightable>("a.weight").Weight(), 0.1f);
  Driver().Clear();
  Driver().Play(Clip("high"), kPlayNow);
  RunTo(2);
  EXPECT_FLOAT_EQ(Part<CharWeightable>("a.weight").Weight(), 0.6f);
  RunTo(3);
  EXPECT_FLOAT_EQ(Part<CharWeightable>("a.weight").Weight(), 0.8f);
}

TEST_F(ClipTest, PartsArePolledAfterThoseThatChangeWhatTheyReadWhateverTheirNames) {
  Load(R"((Trans "hand.mesh" (parent "hip.mesh")) (Trans "finger.mesh" (parent "hand.mesh"))
          (Trans "eye.mesh" (parent body)) (Trans "goal.mesh")
          (CharLookAt "a.look" (pivot "eye.mesh") (dest "finger.mesh"))
          (CharIKHand "b.ik" (hand "hand.mesh") (targets "goal.mesh") (move_elbow FALSE)
            (weight_owner "z.weight"))
          (CharWeightSetter "z.weight" (driver "main.drv")))");
  std::vector<String> order;
  for (RndPollable* part : mBody->Polls().Objects()) order.push_back(part->Name());
  EXPECT_THAT(order, ElementsAre("main.drv", "bone.servo", "z.weight", "b.ik", "a.look"));

  delete mBody->FindObject("z.weight");
  EXPECT_EQ(Part<CharWeightable>("b.ik").WeightOwner(), &Part<CharWeightable>("b.ik"));
  delete mBody->Driver();
  EXPECT_EQ(mBody->BoneServo(), nullptr);
}

TEST_F(ClipTest, ACharacterStaysNearItsWaypointUntilItEntersAgain) {
  Load(R"((Waypoint "spot" (local (pos 10 0 0)) (radius 2) (distance_margin 1)
            (ang_radius 0.2) (angle_margin 0.3)))");
  mBody->Teleport(&Part<Waypoint>("spot"));
  EXPECT_THAT(mBody->LocalXfm().v, IsAt(10, 0, 0));

  const Transform astray{MakeRotMatrix(Vector3{0, 0, -2}), {10, 20, 7}};
  mBody->SetLocalXfm(astray);
  RunTo(1);
  EXPECT_THAT(mBody->LocalXfm().v, IsAt(10, 3, 7));
  EXPECT_NEAR(MakeEuler(mBody->LocalXfm().m).z, -0.5f, 0.001f);

  mBody->Enter();
  mBody->SetLocalXfm(astray);
  RunTo(2);
  EXPECT_EQ(mBody->LocalXfm(), astray);
}

/// Notes where a bone was whenever it is drawn.
class Probe : public RndDrawable {
 public:
  explicit Probe(RndTransformable& bone) : mBone(bone) {}
  void DrawShowing() override { seen.push_back(mBone.WorldXfm().v); }

  std::vector<Vector3> seen;

 private:
  RndTransformable& mBone;
};

TEST_F(ClipTest, OneLevelOfDetailIsDrawnAndTheShadowOnlyWhenAskedForAndFlat) {
  Load("(Group fine) (Group coarse) (Group shadow)", "(lods (fine) (coarse)) (shadow shadow)");
  RndTransformable& hip = Part<RndTransformable>("hip.mesh");
  Probe fine(hip), coarse(hip), shadow(hip);
  Part<RndGroup>("fine").AddObject(&fine);
  Part<RndGroup>("coarse").AddObject(&coarse);
  Part<RndGroup>("shadow").AddObject(&shadow);
  hip.SetWorldXfm({{}, {0, 0, 5}});

  mBody->DrawShowing();
  mBody->DrawShadow({MakeRotMatrix({0, 1, -1}, kAxisZ), {0, 0, 50}}, Plane{0, 0, 1, 0});
  mBody->SetMinLod(100);
  mBody->DrawShowing();
  EXPECT_THAT(fine.seen, ElementsAre(IsAt(0, 0, 5)));
  EXPECT_THAT(shadow.seen, ElementsAre(IsAt(0, 5, 0)));
  EXPECT_THAT(coarse.seen, ElementsAre(IsAt(0, 0, 5)));
}

TEST_F(ClipTest, AClipIsRecordedFromTheBonesOfItsSetAndPosesOnlyItsOwnChannels) {
  const auto set = mScenes.Load<CharClipSet>(R"(
      (CharClipSet "set")
      (Trans "a.mesh" (local (rot 0 30 0) (scale 2) (pos 1 2 3))) (Trans "b.mesh" (local (pos 7 0 0)))
      (CharClipSamples "pose" (motion ("a.roty") ("a.scale") ("a.pos"))))");
  auto* clip = set->Find<CharClipSamples>("pose");
  auto* a = set->Find<RndTransformable>("a.mesh");
  auto* b = set->Find<RndTransformable>("b.mesh");
  CharClipUtl::SetCharClipSamples(clip, 1, 0, 0);
  a->SetLocalXfm({});

  CharBonesMeshes bones;
  bones.SetName("bones", set.get());
  bones.StuffMeshes({a, b, clip});
  clip->StuffBones(bones);
  bones.Zero();
  clip->ScaleAdd(bones, 1, 0);
  bones.PoseMeshes();
  EXPECT_THAT(a->LocalXfm().v, IsAt(1, 2, 3));
  EXPECT_THAT(a->LocalXfm().m.x, IsAt(1.732f, 0, -1));
  EXPECT_THAT(b->LocalXfm().v, IsAt(7, 0, 0));
}

TEST_F(ClipTest, RhythmsAreSummedAndMistakesInThemAreReported) {
  const auto set = mScenes.LoadObjects(R"((CharClipSamples "c" (end_frame 4)
      (motion ("a.pos" (wave 4 0 2 0 0) (pulse 2 1 0 3 0)) ("a.pos" (bounce 2 0 0 0 4) (at 1 1 1)))))");
  CharBones bones;
  set->Find<CharClip>("c")->StuffBones(bones);
  set->Find<CharClip>("c")->BlendInto(bones, 1, 1);
  EXPECT_THAT(*bones.FindPtr("a.pos"), IsAt(3, 4, 5));
  set->Find<CharClip>("c")->BlendInto(bones, 1, 2);
  EXPECT_THAT(*bones.FindPtr("a.pos"), IsAt(1, 1, 1));

  for (const auto& [motion, error] : {std::pair{R"(("a.turn"))", "bone channel"},
                                      {R"(("a.pos" (wave 0 0 1 1 1)))", "period"},
                                      {R"(("a.pos" (keys (1 0 0 0) (0 0 0 0))))", "order"}}) {
    EXPECT_THAT(
        mScenes.ErrorOf(MakeString("(ObjectDir d) (CharClipSamples c (motion %s))", motion)),
        HasSubstr(error));
  }
}

TEST_F(ClipTest, TheMeshCachePutsBackWhatAMeshWasLikeWhenItFirstHeardOfIt) {
  Load(R"((Mesh "box" (mutable all) (shape box 2 2 2)))");
  RndMesh& box = Part<RndMesh>("box");
  const Vector3 corner = box.Verts()[0].pos;
  {
    MeshCacheMgr cache;
    cache.SyncMesh(&box, RndMesh::kSyncPositions);
    box.Verts()[0].pos = {};
    cache.SyncMesh(&box, RndMesh::kSyncPositions | RndMesh::kSyncFaces);
    box.Faces().pop_back();
    EXPECT_TRUE(cache.HasMesh(&box));
  }
  EXPECT_EQ(box.Verts()[0].pos, corner);
  EXPECT_EQ(box.Faces().size(), 12u);
}

TEST_F(ClipTest, AGrownLoftStandsOffItsRingsFacesOutwardAndIsHemmedWhereItIsCut) {
  Load(R"((Mesh "sleeve" (mutable all)
            (shape loft (rings (10 2) (5 2) (0 2)) (grow 1) (span 8 3) (segments 8 2))))");
  const RndMesh& sleeve = Part<RndMesh>("sleeve");
  for (const MeshVert& vert : sleeve.Verts()) {
    const Vector3 out{vert.pos.x, vert.pos.y, 0};
    const bool atCut = std::abs(std::abs(vert.pos.z - 5.5f) - 2.5f) < 0.001f;
    EXPECT_NEAR(Length(out), atCut && Length(out) < 2.5f ? 2 : 3, 0.001f);
    EXPECT_NEAR(Dot(vert.norm, Normalized(out)), 1, 0.001f);
  }
  float volume = 0;
  for (const auto& [a, b, c] : sleeve.Faces()) {
    volume += Determinant({sleeve.Verts()[a].pos, sleeve.Verts()[b].pos, sleeve.Verts()[c].pos});
  }
  EXPECT_GT(volume, 0);
  EXPECT_NEAR(BoundingBox(sleeve.Verts()).Size().z, 5, 0.001f);
}

}  // namespace
