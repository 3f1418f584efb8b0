#include "engine/rnd/RndOverlay.h"
#include "support/rnd/RndTest.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

class Overlay : public RndTest {
 protected:
  Overlay()
      : RndTest({.rnd = R"((overlays (rate) (heap) (stats) (timers) (paramedit)
                                     (two (lines 2)) (none (lines 0))))"}) {}

  static void RunFrames(int count, double ms = 20) {
    for (; count > 0; --count) {
      StepMs(ms);
      TheRnd->BeginDrawing();
      TheRnd->EndDrawing();
    }
  }

  static const std::vector<String>& LinesOf(Symbol name) { return RndOverlay::Find(name)->Lines(); }
};

TEST_F(Overlay, ScrollsWhenItIsFullAndAlwaysHasALine) {
  *RndOverlay::Find("two") << "a\nb\nc";
  EXPECT_THAT(LinesOf("two"), ElementsAre("b", "c"));
  *RndOverlay::Find("none") << "a\nb\n";
  EXPECT_THAT(LinesOf("none"), ElementsAre("b"));
}

TEST_F(Overlay, HidesItselfWhenItsTimeIsUp) {
  Script("{rnd show_overlay two TRUE 2.5}");
  RunFrames(1, 2499);
  EXPECT_EQ(Script("{rnd overlay_showing two}"), 1);
  RunFrames(1, 2);
  EXPECT_EQ(Script("{rnd overlay_showing two}"), 0);

  Script("{rnd toggle_overlay two}");
  RunFrames(1);
  EXPECT_EQ(Script("{rnd overlay_showing two}"), 1);
}

TEST_F(Overlay, AnUnknownNameIsReported) {
  for (const char* script : {"{rnd toggle_overlay nope}", "{rnd show_overlay nope TRUE}",
                             "{rnd overlay_showing nope}", "{rnd reflect nope {print 1}}"}) {
    EXPECT_EQ(Script(script), 0) << script;
    EXPECT_EQ(mWarnings.Take("nope"), 1) << script;
  }
}

TEST_F(Overlay, ReflectsWhatScriptsPrintOnlyWhileShowing) {
  Script(R"({set $runs 0} {rnd reflect two {++ $runs}}
            {rnd toggle_overlay two} {rnd reflect two {++ $runs} {print "hello"}})");
  EXPECT_EQ(Script("$runs"), 1);
  EXPECT_THAT(LinesOf("two")[0], testing::HasSubstr("hello"));
}

TEST_F(Overlay, ShowsTheMeanFrameRate) {
  RunFrames(1);
  Script("{rnd toggle_overlay rate}");
  RunFrames(5, 20);
  EXPECT_THAT(LinesOf("rate"), ElementsAre("rate:50    "));
  RunFrames(5, 0);
  EXPECT_THAT(LinesOf("rate"), ElementsAre("rate:0    "));
}

TEST_F(Overlay, StepsThroughTheHeapsAndThenHides) {
  for (const char* heap : {" [main] free:", " [fast] free:", " [server_login] free:"}) {
    Script("{rnd toggle_heap}");
    RunFrames(1);
    EXPECT_THAT(LinesOf("heap")[0], StartsWith(heap));
  }
  Script("{rnd toggle_heap}");
  EXPECT_EQ(Script("{rnd overlay_showing heap}"), 0);
}

class NoOverlays : public RndTest {
 protected:
  NoOverlays() : RndTest({.rnd = "(overlays)"}) {}
};

TEST_F(NoOverlays, AreReportedAndTheRendererRunsWithoutThem) {
  EXPECT_EQ(mWarnings.Take("There is no overlay"), 5);
  Script("{rnd toggle_timers} {rnd toggle_heap} {paramedit edit (set (a 1))} {paramedit inc 1}");
  TheRnd->BeginDrawing();
  TheRnd->EndDrawing();
}

class ParamEditor : public Overlay {
 protected:
  ParamEditor() {
    Script(R"({set $changes 0}
              {set $set (tuning (lives 5 (step 2) (range 0 6))
                                (name "fixed")
                                (speed 1.0 (step 0.25) (desc "per beat"))
                                (easy 0 (type bool)))}
              {paramedit edit $set (++ $changes)})");
  }

  /// The overlay's line after the commands.
  static String After(std::string_view script) {
    Script(script);
    return LinesOf("paramedit")[0];
  }
};

TEST_F(ParamEditor, ChangesEachKindOfItemWithinItsRange) {
  EXPECT_EQ(After("{paramedit inc 1}"), "tuning lives:6   (step 2)");
  EXPECT_EQ(After("{paramedit inc 1} {paramedit inc -4}"), "tuning lives:0   (step 2)");
  EXPECT_EQ(Script("$changes"), 2);
  EXPECT_EQ(After("{paramedit step 0.0001}"), "tuning lives:0   (step 1)");

  EXPECT_EQ(After("{paramedit scroll 1} {paramedit inc 2}"),
            "tuning speed:1.500   (step 0.25)    per beat");
  EXPECT_EQ(After("{paramedit scroll 1} {paramedit inc -7}"), "tuning easy:true");
  EXPECT_THAT(After("{paramedit scroll 1}"), StartsWith("tuning lives"));
  EXPECT_THAT(After("{paramedit scroll -1}"), StartsWith("tuning easy"));
}

TEST_F(ParamEditor, PrintsEachChangedItemOnceThoughTheScriptHasLetTheSetGo) {
  Script("{set $set 0} {paramedit inc -1} {paramedit inc -1}");
  StringStream printed;
  TextStream* previous = RedirectLog(&printed);
  Script("{paramedit print} {paramedit print}");
  RedirectLog(previous);
  EXPECT_EQ(printed.Str(), "\ntuning :\n   (lives 1 (step 2) (range 0 6))\n");
}

TEST_F(ParamEditor, StaysPutWhenThereIsNowhereToGo) {
  EXPECT_THAT(After("{paramedit scroll 0}"), StartsWith("tuning lives"));
  EXPECT_THAT(After("{paramedit edit (one (a 1) (b text))} {paramedit scroll 1}"),
              StartsWith("one a"));
  EXPECT_THAT(After("{paramedit edit (empty)} {paramedit inc 1}"), StartsWith("one a:2"));
  EXPECT_EQ(mWarnings.Take("no items"), 1);
}

TEST_F(ParamEditor, ClosesWhenTheSameSetIsEditedAgain) {
  Script("{paramedit edit $set} {paramedit inc 1}");
  EXPECT_EQ(Script("{rnd overlay_showing paramedit}"), 0);
  EXPECT_EQ(Script("{elem {elem $set 1} 1}"), 5);
}

}  // namespace
