#include "BlockFont.h"
#include "engine/obj/Message.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "support/rnd/RndTest.h"

namespace {

constexpr Vtn::Color kRed{1, 0, 0, 1};

class TextTest : public RndTest, public RndText::MeshHook {
 protected:
  TextTest() { TheHyphenator->AddPattern("c1d"); }

  RndText& LoadText(std::string_view fields) {
    LoadScene(kBlockFont + MakeString(R"((Text "t" (font "block.font") %s))", fields));
    Get<RndText>("t").SetMeshHook(this);
    return Get<RndText>("t");
  }

  /// The lines with bars between them, and a plus for an added hyphen.
  static String LinesOf(const RndText& text) {
    String lines;
    for (const RndText::Line& line : text.Lines()) {
      if (&line != &text.Lines().front()) lines += '|';
      lines += text.Text().substr(line.start, line.end - line.start);
      if (line.style.hyphen) lines += '+';
    }
    return lines;
  }

  void OnMeshBuilt(RndMesh&) override { ++mRebuilds; }

  int mRebuilds = 0;
};

TEST_F(TextTest, BreaksLinesAtTheLeastCost) {
  const struct {
    const char* fields;
    const char* text;
    const char* lines;
  } kCases[] = {
      {"(wrap_width 0)", "one\ntwo", "one\ntwo"},
      {"(wrap_width 5)", "unbreakable", "unbreakable"},
      {"(wrap_width 9)", "three seven", "three|seven"},
      {"(wrap_width 9)", "one\n", "one"},
      {"(wrap_width 9)", "one\n\ntwo", "one||two"},
      {"(wrap_width 4)", "a \nlengthy", "a|lengthy"},
      {"(wrap_width 9)", "\n\n", "|"},
      // A stranded last line costs 50, and a first line that is 17 / 20 full costs 9.
      {"(wrap_width 20)", "aaaaaaaaaaaaaaaaa bb ccc", "aaaaaaaaaaaaaaaaa|bb ccc"},
      {"(wrap_width 20) (align middle)", "aaaaaaaaaaaaaaaaaa b ccc", "aaaaaaaaaaaaaaaaaa|b ccc"},
      {"(wrap_width 5) (markup TRUE)", "a <nobreak>bb cc</nobreak> dddd",
       "a <nobreak>|bb cc</nobreak>|dddd"},
      {"(wrap_width 6)", "well-known", "well-known"},
      {"(wrap_width 6) (auto_hyphenation TRUE)", "well-known", "well-|known"},
      {"(wrap_width 4) (auto_hyphenation TRUE)", "x-rays", "x-rays"},
      {"(wrap_width 5) (auto_hyphenation TRUE)", "abcdefg", "abc+|defg"},
      {"(wrap_width 5) (auto_hyphenation TRUE) (min_word 8)", "abcdefg", "abcdefg"},
  };
  for (const auto& [fields, string, lines] : kCases) {
    RndText& text = LoadText(fields);
    text.SetText(string);
    EXPECT_EQ(LinesOf(text), lines) << fields;
  }
}

TEST_F(TextTest, KeepsEveryLineOfAVeryLongText) {
  RndText& text = LoadText("(wrap_width 1)");
  text.SetText(String(3000, '\n'));
  EXPECT_EQ(text.Lines().size(), 3000u);
}

TEST_F(TextTest, PlacesLinesByAlignmentAndLeading) {
  RndText& text = LoadText("(wrap_width 20) (size 2) (leading 1.5) (align middle right)");
  text.SetText("abc\nd");
  EXPECT_EQ(text.GetCharPos(0), (Vector3{-6, 0, 2.5f}));
  EXPECT_EQ(text.GetCharPos(3), (Vector3{0, 0, 2.5f}));
  EXPECT_EQ(text.GetCharPos(4), (Vector3{-2, 0, -0.5f}));
  EXPECT_EQ(text.GetCharPos(6), Vector3{});
  EXPECT_EQ(text.MaxLineWidth(), 6);

  text.SetAlignment(RndText::kBottomCenter);
  float top = 0;
  float bottom = 0;
  text.GetVerticalBounds(top, bottom);
  EXPECT_EQ(std::tuple(text.GetCharPos(0).x, top, bottom), std::tuple(-3, 5, -1));

  float width = 0;
  float height = 0;
  std::vector<RndText::Line> lines;
  text.GetStringDimensions(width, height, lines, "abcd efg", 4);
  EXPECT_EQ(std::tuple(width, height, lines.size()), std::tuple(16, 12, 2u));
}

TEST_F(TextTest, MarkupStylesTheQuads) {
  RndText& text = LoadText("(markup TRUE) (size 10) (color 1 1 1 0.2)");
  text.SetText("a <sup>2</sup><it><COLOR 255 0 0>b</color></it>c<color");
  const RndMesh::VertVector& verts = text.Mesh().Verts();
  ASSERT_EQ(verts.size(), 5 * 4u);
  EXPECT_EQ(verts[4].pos, (Vector3{20, 0, 0})) << "a space advances and takes no quad";
  EXPECT_EQ(verts[6].pos, (Vector3{27, 0, -7}));
  EXPECT_EQ(verts[8].pos, (Vector3{28, 0, 0}));
  EXPECT_EQ(verts[9].pos, (Vector3{26, 0, -10}));
  EXPECT_EQ(verts[8].color, (Vtn::Color{1, 0, 0, 0.2f}));
  EXPECT_EQ(verts[12].color, text.GetColor());
  EXPECT_EQ(verts[14].tex, (Vector2{0.75f, 0.75f}));
  EXPECT_EQ(verts[16].pos, Vector3{});
  EXPECT_EQ(text.MaxLineWidth(), 47);
  EXPECT_EQ(LoadText("").GetStringWidth("<sup>2"), 6) << "without markup a tag is text";
}

TEST_F(TextTest, MeasuresInPiecesWithKerningAndStyleCarriedOver) {
  RndText& text = LoadText("(markup TRUE) (size 10)");
  text.Font()->SetBaseKerning(0.5f);
  RndText::Style style = text.GetStyle();
  EXPECT_EQ(text.GetStringWidth("ab", 'c', &style), 30);
  EXPECT_EQ(text.GetStringWidth("<sup>", 0, &style), 0);
  EXPECT_EQ(text.GetStringWidth("c", 0, &style), 7);
}

TEST_F(TextTest, RebuildsOnlyForAChangeAndOnceForABatch) {
  RndText& text = LoadText("(caps_mode upper)");
  text.SetText("caf\xE9 \xFE\xFF");
  EXPECT_EQ(text.Text(), "CAF\xC9 \xFE\xFF");
  text.SetText("Caf\xE9 \xFE\xFF");
  text.SetSize(1);
  EXPECT_EQ(mRebuilds, 1);

  bool changed = false;
  text.SetData(RndText::kTopLeft, "\xC9T\xC9S", text.Font(), 1, 0, 2, 0, kRed, false,
               RndText::kCapsLower, 3, &changed);
  EXPECT_TRUE(changed);
  EXPECT_EQ(text.Text(), "\xE9t\xE9");
  EXPECT_EQ(mRebuilds, 1);
}

TEST_F(TextTest, AFixedLengthKeepsItsMeshAndRecoloursInPlace) {
  RndText& text = LoadText("(fixed_length 4)");
  const MeshVert* verts = text.Mesh().Verts().data();
  text.SetText("123456789");
  text.SetColor(kRed);
  EXPECT_EQ(text.Text(), "1234");
  EXPECT_EQ(text.Mesh().Verts().data(), verts);
  EXPECT_EQ(verts[15].color, kRed);
  EXPECT_EQ(mRebuilds, 1);
}

TEST_F(TextTest, AddedHyphensCutAFixedLengthTextFurther) {
  RndText& text =
      LoadText(R"((fixed_length 7) (wrap_width 5) (auto_hyphenation TRUE) (text "abcdefg"))");
  EXPECT_EQ(LinesOf(text), "abc+|def");
  EXPECT_EQ(text.Mesh().Verts().size(), 7 * 4u);
}

TEST_F(TextTest, AnswersScriptsWithOrWithoutAFont) {
  RndText& text = LoadText("");
  const auto send = [&](Symbol name, auto... args) {
    return text.Handle(Message(name, args...), true);
  };
  send("set_text", "abc");
  send("set_size", 2);
  send("set_fixed_length", 10);
  EXPECT_EQ(send("get_text_size").Int(), 10);
  EXPECT_EQ(send("get_string_width", "ab").Float(), 4);

  send("set_font", static_cast<Vtn::Object*>(&Scene()));
  EXPECT_EQ(send("get_string_width", "ab").Float(), 0);
  EXPECT_EQ(text.GetCharPos(2), Vector3{});
}

TEST_F(TextTest, OldRecordsApplyTheirCapsMode) {
  LoadScene(R"((Text "t" (with_layout (revision 16) (base Object) (base Draw) (base Trans) (ref)
      (int 17) (string "abc") (color) (float) (float 1) (int 2) (float) (float 1) (bool) (int 2))))");
  EXPECT_EQ(Get<RndText>("t").Text(), "AB");
  EXPECT_EQ(Get<RndText>("t").GetMinHyphenationSuffix(), TheHyphenator->Defaults().minSuffix);
}

}  // namespace
