#include <set>

#include "AnimTest.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/rnd/trigger/TriggerSound.h"
#include "engine/system/data/DataContext.h"

namespace {

class CountedSound : public TriggerSound {
 public:
  void PlayTriggered() override { ++plays; }

  int plays = 0;
};

class EventTriggerTest : public AnimTest {
 protected:
  EventTriggerTest()
      : AnimTest({.objects = R"(
            (EventTrigger (supported_events (hit))
              (types (log (trigger {set $log {sprint $log {$this name}}}))
                     (endgame_action (supported_events (won)))))
            (RndDir (types (meter (level 1) (fill {set $log {sprint $log "fill "}})))))"}) {}

  /// Sends the scene each event, and gives the names of the triggers that acted.
  String Fired(std::string_view events) {
    DataVariable("log") = "";
    const DataArrayPtr list = Data(events);
    for (const DataNode& event : list->Nodes()) Scene().Handle(Message(event.Sym()), false);
    return DataVariable("log").Str();
  }
  void AdvanceSongTo(float seconds) {
    TheTaskMgr->SetSecondsAndBeat(seconds, 0, false);
    TheTaskMgr->Poll();
  }
  DataNode Prop(std::string_view name, std::string_view path) {
    return Object(name).Property(Data(path));
  }
  bool Showing(std::string_view name) { return Get<RndDrawable>(name).Showing(); }
};

TEST_F(EventTriggerTest, EventsEnableArmAndFire) {
  LoadScene(R"(
      (EventTrigger "a" (type log) (trigger_events go) (enable_events on) (disable_events off))
      (EventTrigger "w" (type log) (trigger_events arm) (wait_for_events beat) (disable_events off)))");
  EXPECT_EQ(Fired("go go beat"), "aa");
  EXPECT_EQ(Fired("arm arm"), "");
  EXPECT_EQ(Fired("off go beat beat"), "w");
  EXPECT_EQ(Fired("arm beat on go"), "a");
}

TEST_F(EventTriggerTest, EditsAndCopiesRenewTheSubscriptions) {
  LoadScene(R"((EventTrigger "a" (type log) (trigger_events go)) (EventTrigger "b"))");
  Send("a", "disable");
  Object("a").SetProperty(Data("trigger_events 0"), Symbol("run"));
  EXPECT_EQ(Fired("go"), "");
  EXPECT_EQ(Fired("run"), "a");

  DataNode value;
  EXPECT_FALSE(Object("a").SyncProperty(value, Data("trigger_events 9"), 0, kPropRemove));
  mWarnings.Take();
  Object("b").Copy(&Object("a"), Vtn::Object::kCopyDeep);
  EXPECT_EQ(Fired("run"), "ab");
}

TEST_F(EventTriggerTest, ChoosesOneAlternativeEvenFromARing) {
  LoadScene(
      R"((EventTrigger "a" (type log) (trigger_events go) (next_link "b") (trigger_order in_turn))
               (EventTrigger "b" (type log) (next_link "c"))
               (EventTrigger "c" (type log) (next_link "b")))");
  EXPECT_EQ(Fired("go go go go"), "abca");
  Object("a").SetProperty("trigger_order", 7);
  std::set<String> seen;
  for (int i = 0; i < 100; ++i) seen.insert(Fired("go"));
  EXPECT_THAT(seen, testing::ElementsAre("a", "b", "c"));
}

TEST_F(EventTriggerTest, PlaysShowsAndHides) {
  LoadScene(R"(
      {foreach ($name $target) (("own" "now") ("ranged" "later"))
        (TransAnim $name (trans $target) (trans_keys ((0 0 0) 100)))}
      (Group "now") (Group "later" (showing FALSE))
      (EventTrigger "t" (sounds "") (shows "now" "" "later") (hide_delays "now" "" ("later" 0.5))
        (anims "" ("own" (start 50)) ("ranged" (enable TRUE) (start 50) (end 90) (scale 2)))))");
  CountedSound sound;
  Object("t").InsertProperty(Data("sounds 0"), &sound);
  AdvanceSongTo(0);
  Send("t", "trigger");
  EXPECT_EQ(sound.plays, 1);
  EXPECT_FALSE(Showing("now"));
  AdvanceSongTo(0.25f);
  EXPECT_TRUE(Showing("later"));
  AdvanceSongTo(0.5f);
  EXPECT_FALSE(Showing("later"));
  EXPECT_FLOAT_EQ(Anim("own").Frame(), 15);
  EXPECT_FLOAT_EQ(Anim("ranged").Frame(), 80);
}

TEST_F(EventTriggerTest, CallsIntoAProxy) {
  mScenes.Write("meter.vesk", R"((RndDir "meter") (EventTrigger "inner" (type log)))");
  LoadScene(R"((RndDir "meter" (proxy_file "meter.vesk") (type meter))
               (EventTrigger "t" (trigger_events go) (proxy_calls ("meter" fill "inner"))))");
  EXPECT_EQ(Fired("go"), "fill inner");

  DataVariable("vesk_prop_path") = Data("proxy_calls 0 call");
  const DataArrayPtr handlers = Send("t", "proxy_calls").Array();
  EXPECT_THAT(handlers->Nodes(), testing::ElementsAre(Symbol(), Symbol("fill")));

  Object("t").SetProperty(Data("proxy_calls 0 proxy"), &Object("meter"));
  Object("t").SetProperty(Data("proxy_calls 0 event"), &Object("t"));
  EXPECT_EQ(Fired("go"), "");
  ExpectWarning("fires itself");
}

TEST_F(EventTriggerTest, AdvisesEditors) {
  LoadScene(R"((Trans "joint") {foreach $name ("a" "b") (TransAnim $name (trans "joint"))}
               (EventTrigger "clash" (anims "a" "b"))
               (EventTrigger "jump" (type endgame_action) (anims ("a" (enable TRUE)) "b")))");
  Send("jump", "validate");
  Send("clash", "validate");
  ExpectWarning("clash");
  EXPECT_EQ(Send("clash", "supported_events").Array()->Sym(0), "hit");
  EXPECT_EQ(Send("jump", "supported_events").Array()->Sym(0), "won");
}

TEST_F(EventTriggerTest, ReadsRevision8) {
  LoadScene(R"((TransAnim "anim" (trans_keys ((0 0 0) 40))) (Group "g")
      (EventTrigger "t" (with_layout (revision 8) (base Object) (symbol "go")
          (int 1) (ref "anim") (float) (bool) (float) (int) (int) (list ref "g")
          (list symbol "" on) (int) (list symbol "") (ref) (int 1) (ref) (symbol))))");
  EXPECT_EQ(Prop("t", "anims 0 end"), 40);
  EXPECT_EQ(Prop("t", "enable_events 0"), "on");
  Fired("go");
  EXPECT_FALSE(Showing("g"));
}

TEST_F(EventTriggerTest, CleanupMergesTriggersThatListenAlike) {
  LoadScene(R"({foreach $name ("a1" "b1" "b2") (TransAnim $name)}
               (EventTrigger "a" (type log) (trigger_events Go) (anims "a1"))
               (EventTrigger "b" (trigger_events go) (anims "b1" "b2"))
               (EventTrigger "c" (next_link "b")))");
  DataVariable("scene") = &Object("root");
  Script("{cleanup_triggers $scene}");
  ExpectWarning("Combining b with a");
  EXPECT_FALSE(Scene().FindObject("b"));
  EXPECT_EQ(Prop("a", "anims 1 anim"), "b2");
  EXPECT_EQ(Prop("c", "next_link"), "a");
  EXPECT_EQ(Fired("go"), "a");
}

TEST_F(EventTriggerTest, CleanupFoldsTheFiltersThatNobodyElseUses) {
  LoadScene(R"((TransAnim "anim")
               (AnimFilter "loop" (anim "anim") (type loop) (end 9) (scale 2))
               (AnimFilter "shared") (AnimFilter "user" (anim "shared"))
               (AnimFilter "swing" (type back_and_forth))
               (EventTrigger "t" (anims "shared" "swing" "loop" "loop")))");
  EventTrigger::Cleanup(&Scene());
  EXPECT_FALSE(Scene().FindObject("loop"));
  const std::pair<const char*, DataNode> kExpected[] = {
      {"0 anim", "shared"}, {"1 anim", "swing"}, {"2 anim", "anim"}, {"2 enable", 1},
      {"2 type", "loop"},   {"2 end", 9},        {"2 scale", 2},     {"3 anim", "anim"}};
  for (const auto& [path, value] : kExpected)
    EXPECT_EQ(Prop("t", String("anims ") + path), value) << path;
}

}  // namespace
