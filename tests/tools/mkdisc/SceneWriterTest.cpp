#include "engine/os/MathStream.h"
#include "engine/os/stream/BufStream.h"
#include "support/EngineTest.h"
#include "support/scene/SceneFixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

constexpr char kLayouts[] = R"(
  (enum Mode off on (fast 4) slow)
  (record Pair (byte a 1) (byte b 2))
  (record Tree (byte value) (optional Tree left))
  (record Halves (byte early 0xe) (split) (byte late 0xf))
  (record Wrapped (byte 1) (base Halves) (byte 2))
  (record Other (byte a 9))
  (record Endless (Endless again))
  (record Mixin (if (class Mixin) (byte 1) else (byte 2)))
  (class Thing (byte size) (list byte items) (computed fill))
)";

class SceneWriterTest : public EngineTest {
 protected:
  SceneWriterTest() { mScenes.AddLayouts(kLayouts); }

  static String Source(std::string_view members, std::string_view fields) {
    return MakeString("(ObjectDir root)\n(Thing thing (with_layout %s) %s)", members, fields);
  }
  std::vector<uint8_t> Bytes(std::string_view members, std::string_view fields) {
    return mScenes.Compile(Source(members, fields), "ui/hud").records.back().bytes;
  }
  static String Hex(const std::vector<uint8_t>& bytes) {
    String hex;
    for (const uint8_t byte : bytes) hex += MakeString("%02x", byte);
    return hex;
  }

  SceneFixture mScenes;
};

TEST_F(SceneWriterTest, WritesEachKindOfMember) {
  const struct {
    const char* members;
    const char* fields;
    const char* hex;
  } kCases[] = {
      {"(revision 3) (short s -2) (bool b)", "(b TRUE)", "00000003fffe01"},
      {"(byte x 1)", "(x 2) (x 3)", "03"},
      {"(float f 1) (vec2 v)", "(v -2 0.5)", "3f800000c00000003f000000"},
      {"(color c)", "(c \"#ff0000\" 0.5)", "3f80000000000000000000003f000000"},
      {"(color c)", "(c 0 0 0)", "0000000000000000000000003f800000"},
      {"(ref r) (string \"ab\")", "", "00000000000000026162"},
      {"(path p)", "(p \"/ui/a\")", "000000042e2e2f61"},
      {"(Mode m slow) (Mode n)", "(n on fast)", "0000000500000005"},
      {"(list Pair p)", "(p (7) ((b 8)) (5 (b 6)))", "00000003070201080506"},
      {"(list list byte rows)", "(rows (1 2) ())",
       "00000002000000020102"
       "00000000"},
      {"(array 2 Pair p) (uncounted byte u)", "(p (3 4)) (u 5 6)", "030401020506"},
      {"(Pair p (a 5))", "(p (b 6))", "0506"},
      {"(Tree t)", "(t 1 (left 2))", "01010200"},
      {"(base Pair) (default b 7) (byte a 8)", "(a 3) (Pair.a 4)", "040703"},
      {"(byte a) (byte b (like a))", "(a 5)", "0505"},
      {"(Mode m) (if (m on fast) (byte x) else (short x))", "(m fast) (x 1)", "0000000401"},
      {"(Mode m) (if (m on fast) (byte x) else (short x))", "(x 1)", "000000000001"},
      {"(list byte l) (if (not l) (byte 9))", "", "0000000009"},
      {"(if root (byte 1)) (if proxy (byte 2))", "", "02"},
      {"(base Mixin) (Mixin m)", "", "0201"},
      {"(pre Wrapped) (byte 3) (split) (byte 4) (post Wrapped)", "", "010e03040f02"},
      {"(bytes raw) (data d)", "(raw 1 \"ab cd\")", "01abcd00"},
  };
  for (const auto& [members, fields, hex] : kCases) {
    EXPECT_EQ(Hex(Bytes(members, fields)), hex) << members << ' ' << fields;
  }
}

TEST_F(SceneWriterTest, ScalesThenTurnsThenMovesATransform) {
  const auto bytes = Bytes("(transform t)", "(t (scale 2 1 1) (pos 0 0 5) (rot 0 0 90))");
  const Vector3 moved = Vector3{1, 0, 0} * BufStream(bytes).Get<Transform>();
  EXPECT_NEAR(moved.x, 0, 1e-5);
  EXPECT_NEAR(moved.y, 2, 1e-5);
  EXPECT_NEAR(moved.z, 5, 1e-5);
}

TEST_F(SceneWriterTest, ExpandsCommandsInValues) {
  const std::pair<const char*, const char*> kCases[] = {
      {"{foreach_int $i 1 4 {* $i 2}}", "020406"},
      {"{foreach $x (1 (2 3)) $x 0}", "0100020300"},
      {"{foreach ($a ($b 9)) ((1 2) (3)) $b $a}", "02010903"},
      {"{if 0 1 2} {if 1 3 4} {if_else 0 5 6}", "030406"},
      {"{do ($a 2) ($b {if_else $a 3 4}) {+ $a $b}}", "05"},
      {"{template twice ($v) $v $v} {twice (1 2)} {twice {twice 3}}", "0102010203030303"},
      {"{run {func double ($x) {* $x 2}}} {double 4}", "08"},
  };
  for (const auto& [values, hex] : kCases) {
    EXPECT_EQ(Hex(Bytes("(uncounted byte u)", MakeString("(u %s)", values))), hex) << values;
  }
}

TEST_F(SceneWriterTest, LoopsMakeObjects) {
  const auto dir = mScenes.LoadObjects(
      R"({foreach_int $lane 0 2 (Object {sprintf "lane%d" $lane} (props index $lane))})");
  EXPECT_EQ(dir->NumObjects(), 3);
  EXPECT_EQ(dir->FindObject("lane1")->Property("index"), 1);
}

TEST_F(SceneWriterTest, PropertiesCanHoldObjectsOfTheScene) {
  const auto dir = mScenes.Load(R"((ObjectDir root (props first {ref a}))
    (Object a (props next {ref {sprint b 2}})) (Object b2))");
  EXPECT_EQ(dir->Property("first").Type(), kDataObject);
  EXPECT_EQ(dir->Property("first").GetObj()->Property("next").GetObj(), dir->FindObject("b2"));
}

TEST_F(SceneWriterTest, AQuotedCommandIsStoredForTheGameToRun) {
  const auto bytes = Bytes("(data script)", "(script {quote {+ 1 2}})");
  const auto script = BufStream(bytes).Get<DataArrayPtr>();
  EXPECT_EQ(script->Type(0), kDataCommand);
  EXPECT_EQ(script->Int(0), 3);
}

TEST_F(SceneWriterTest, MacrosEndWithTheirSource) {
  mScenes.Compile("#define NAME (first) (ObjectDir NAME)");
  EXPECT_EQ(mScenes.Compile("(ObjectDir NAME)").records[0].name, "NAME");
}

TEST_F(SceneWriterTest, AHookSeesThePlainFieldsAndSetsOthers) {
  mScenes.Writer().AddHook("Thing.fill", [](mkdisc::ComputedField& field) {
    const DataArrayPtr items = field.Get("items");
    for (int i = 0; i < field.Get("size")->Int(0); ++i) items->Append(field.Args()->Node(0));
    field.Set("items", items);
  });
  const auto scene = mScenes.Compile("(ObjectDir root) (Thing t (fill 7) (fill 8) (size 2))");
  EXPECT_THAT(scene.records[1].bytes, ElementsAre(2, 0, 0, 0, 4, 7, 7, 8, 8));
}

TEST_F(SceneWriterTest, NamesTheFileAndLineOfEachMistake) {
  const std::pair<String, const char*> kCases[] = {
      {"\n(Thing root)", "opens with its root"},
      {"(ObjectDir a)\n(Pair b)", "no class Pair"},
      {"(ObjectDir a)\n(Object a)", "twice"},
      {"(ObjectDir a\n(proxy_file b))", "not stored here"},
      {"(ObjectDir a)\n(Thing b (fill 1))", "Nothing computes Thing.fill"},
      {"(ObjectDir a)\n(Thing b", "never closed"},
      {Source("(byte x)", "(y 1)"), "no field y"},
      {Source("(byte x)", "(x 256)"), "does not fit"},
      {Source("(byte x)", "(x 1.5)"), "whole number"},
      {Source("(byte x)", "(x 1 2)"), "one value"},
      {Source("(bool x)", "(x)"), "needs a value"},
      {Source("(byte x)", "(x $unset)"), "$unset"},
      {Source("(vec3 v)", "(v 1 2)"), "3 numbers"},
      {Source("(Mode m)", "(m quick)"), "off on fast slow"},
      {Source("(array 1 byte a)", "(a 1 2)"), "at most 1"},
      {Source("(transform t)", "(t (turn 1))"), "pos, rot and scale"},
      {Source("(ref r)", "(r " + String(128, 'a') + ")"), "longer than 127"},
      {Source("(base Pair) (base Other)", "(a 1)"), "Base.a"},
      {Source("(Unknown u)", ""), "no type Unknown"},
      {Source("(pre Halves) (post Halves)", ""), "(split)"},
      {Source("(Endless e)", ""), "contains itself"},
      {Source("", "{template loop () {loop} {loop}} {loop}"), "never ends"},
  };
  for (const auto& [source, what] : kCases) {
    EXPECT_THAT(mScenes.ErrorOf(source), AllOf(HasSubstr("test.scene:2"), HasSubstr(what)));
  }
}

}  // namespace
