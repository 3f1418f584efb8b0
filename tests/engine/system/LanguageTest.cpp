#include "ScriptTest.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataFunc.h"
#include "engine/system/data/DataRestricted.h"

namespace {

using testing::HasSubstr;

using LanguageTest = ScriptTest;

TEST_F(LanguageTest, ComputesWithNumbers) {
  ExpectValues({
      {"{+ 1 2 3}", "6"},
      {"{+ 1 2.0}", "3.0"},
      {"{array {- 5} {- 5 1 1} {* 2 3} {/ 7 2} {/ 7 2.0}}", "(-5 3 6 3 3.5)"},
      {"{array {mod -1 4} {mod 5.5 2}}", "(3 1.5)"},
      {"{array {+ 2147483647 1} {/ -2147483648 -1}}", "(-2147483648 -2147483648)"},
      {"{array {& 6 3} {| 6 3} {^ 6 3} {~ 0} {<< 1 4} {>> -1 28} {<< 1 32}}", "(2 7 5 -1 16 15 0)"},
      {"{array {min 3 1 2} {max 1 2.5} {clamp 9 0 5} {clamp -9 0 5} {abs -2}}", "(1 2.5 5 0 2)"},
      {"{array {floor -1.5} {ceil 1.2} {round 2.5} {int 1.9} {int 1e30}}", "(-2 2 3 1 2147483647)"},
      {"{array {int \"42nd\"} {float \"0.5\"} {sin 90} {pow 2 3} {lerp 2 4 0.5}}",
       "(42 0.5 1.0 8.0 3.0)"},
      {"{set $n 1} {++ $n} {*= $n 5} {-= $n 1 2} {|= $n 8} $n", "15"},
      {"{array {< 1 2 3} {< 1 3 2} {<= 2 2} {> b a} {>= 1 2}}", "(1 0 1 1 0)"},
      {"{array {== 1 1.0} {== a \"a\"} {== (1 (2)) (1 (2))} {!= a 0}}", "(1 1 1 1)"},
      {"{array {random_int 4 5} {random_int 4 4} {<= 2 {random_float 2 3} 3}}", "(4 4 1)"},
  });
}

TEST_F(LanguageTest, BranchesAndLoops) {
  ExpectValues({
      {"{array {if 1 a b} {if 0 a} {unless \"\" c} {if_else 0 {fail} d}}", "(b 0 c d)"},
      {"{array {&& 0 {fail}} {|| 2 {fail}} {! kDataUnhandled}}", "(0 1 1)"},
      {"{cond (0 a) ({> 2 1} b) (1 c)}", "b"},
      {"{map $v (1 3 9) {switch $v (1 one) ((2 3) few) many}}", "(one few many)"},
      {"{set $x 1} {array {do ($x 5) ($y {+ $x 1}) $y} $x}", "(6 1)"},
      {"{set $n 0} {while TRUE {if {== {++ $n} 4} {break}}} $n", "4"},
      {"{set $a ()} {foreach_int $i 0 4 {if {== $i 1} {continue}} {push_back $a $i}} $a",
       "(0 2 3)"},
      {"{set $a (1 2)} {foreach $v $a {push_back $a $v}} {array $a $v}", "((1 2 1 2) 0)"},
      {"{break} {+ 1 1}", "2"},
      {"{set_var {symbol v 1} 7} {array $v1 {var v1}}", "(7 7)"},
      {"{set $c {quote {+ 1 2}}} {array $c {eval $c} {apply max 1 (5 2)}}", "({+ 1 2} 3 5)"},
  });
}

TEST_F(LanguageTest, WorksOnArrays) {
  ExpectValues({
      {"{set $a {range 1 4}} {array {size $a} {first_elem $a} {elem $a 1} {last_elem $a}}",
       "(3 1 2 3)"},
      {"{set $a (a b c)} {set_elem $a 0 x} {insert_elem $a 3 d} {remove_elem $a b} $a", "(x c d)"},
      {"{set $a (a b c)} {array {pop_back $a} {remove_at $a 0} {resize $a 2}}", "(c a (b 0))"},
      {"{array {find_elem (a b) b} {find_elem (a) z} {contains (a) z}}", "(1 -1 0)"},
      {"{concat {slice (1 2 3) 1} {slice (4 5) -1 1} {reverse (6 7 8)}}", "(2 3 4 8 7 6)"},
      {"{sorted {shuffle {range 0 5}}}", "(0 1 2 3 4)"},
      {"{sorted_by $s (ccc a bb b) {strlen $s}}", "(a b bb ccc)"},
      {"{filter $n (1 2 3 4) {mod $n 2}}", "(1 3)"},
      {"{set $d ((a (1 x)) (b 2))} {array {find $d a 1} {find $d z 1}}", "((1 x) 0)"},
      {"{array {find_value $d b} {find_value $d z 9}}", "(2 9)"},
      {"{foreach_int $i 0 2 {do ($fresh ()) {set $n {size {push_back $fresh 1}}}}} $n", "1"},
  });
}

TEST_F(LanguageTest, WorksOnText) {
  ExpectValues({
      {R"({sprint a " " 1 2.5 ("b")})", R"x("a 12.5(\"b\")")x"},
      {R"({sprintf "%s_%02d %.1f %s" gem 3 2})", R"("gem_03 2.0 %s")"},
      {"{array {substr hello 1 3} {substr hello 9} {to_upper hi}}", R"(("el" "" "HI"))"},
      {"{array {find_substr hello l} {has_substr hello z} {ends_with hello lo}}", "(2 0 1)"},
      {"{search_replace a_b__c _ --}", R"("a--b----c")"},
      {"{join {split a,b, ,} +}", R"("a+b+")"},
  });
  StringStream printed;
  RedirectLog(&printed);
  Script("{print \"score: \" 100 %d}");
  RedirectLog(nullptr);
  EXPECT_EQ(printed.Str(), "score: 100%d\n");
}

TEST_F(LanguageTest, FunctionsTakeArgumentsAndReturn) {
  ExpectValues({
      {"{func fact ($n) {if {< $n 2} {return 1}} {* $n {fact {- $n 1}}}} {fact 5}", "120"},
      {"{func pair ($a $b) {array $a $b}} {set $a 1} {set $b 2} {pair $b $a}", "(2 1)"},
      {"{array {pair 7} $a $b}", "((7 0) 1 2)"},
      {"{func first_odd ($l) {foreach $n $l {if {mod $n 2} {return $n}}} none} "
       "{map $l ((2 3 5) (4)) {first_odd $l}}",
       "(3 none)"},
      {"{func once {func once second} first} {array {once} {once}}", "(first second)"},
      {"{set $f fact} {array {$f 3} {exists fact} {exists if} {exists none}}", "(6 1 1 0)"},
  });
}

TEST_F(LanguageTest, ObjectsHaveHandlersAndProperties) {
  Script(R"({new Object counter (count 10)
              (add ($n) {+= [count] $n})
              (feed ($other) {$other add [count]})
              (quit {delete $this} {exists $this})}
            {set $other {new Object (count 1) (add ($n) {+= [count] $n})}})");
  ExpectValues({
      {"{counter add 5}", "15"},
      {"{counter feed $other}", "16"},
      {"{with counter {array $this [count] {== $this counter}}}", "(counter 15 1)"},
      {"{set $kept {object counter}} {counter quit}", "0"},
      {"{array {exists counter} {if $kept alive} {type_of $kept}}", "(0 0 object)"},
  });
  Script("\n{counter add 1}");
  EXPECT_EQ(mWarnings.Take(":2: counter is neither a function nor an object"), 1);
}

TEST_F(LanguageTest, AnObjectHidesARegisteredFunction) {
  DataRegisterFunc("answer", [](DataArray*) { return DataNode(1); });
  EXPECT_EQ(Script("{answer}"), 1);
  EXPECT_EQ(Script("{func answer 2} {answer}"), 2);
}

TEST_F(LanguageTest, RunsAndWritesFiles) {
  mDisc.Write("count.dta", "{return {+ 1 2}} {fail}");
  ExpectValues({
      {"{run count.dta}", "3"},
      {"{write_file out.dta ((a 1) b)} {read_file out.dta}", "((a 1) b)"},
      {"{array {file_exists out.dta} {file_exists none.dta}}", "(1 0)"},
  });
}

TEST_F(LanguageTest, MistakesNameTheirLineAndStopTheScript) {
  const Case kCases[] = {
      {"{+ 1 two}", "Expected a number, not the symbol two"},
      {"{mod 1 0}", "Division by zero"},
      {"{if_else 0 a}", "No element 3"},
      {"{elem {array 1} 1}", "Index 1 is out of range"},
      {"{pop_back {array}}", "Index -1 is out of range"},
      {"{do ($a (1)) {set_elem $a 0 {resize $a 0}}}", "Index 0 is out of range"},
      {"{do ($a ()) {push_back $a {array $a}}}", "An array cannot hold itself"},
      {"{sorted (1 a 2 (b))}", "Expected"},
      {"{set 1 2}", "Expected a variable"},
      {"{+ [count] 1}", "A property needs an object"},
      {"{find_value ((a 1)) b}", "No entry (b)"},
      {"{new Nothing}", "There is no class Nothing"},
      {"{func if 1}", "The name if is taken"},
      {"{func forever {forever}} {forever}", "Nested more than"},
      {"{assert 0 why}", "Assertion failed. why"},
  };
  for (const Case& c : kCases) {
    const DataArrayPtr script = DataReadText(MakeString("\n%s {set $ran 1}", c.script), "ui.dta");
    const DataErrorTrap trap;
    script->ExecuteScript(0, nullptr);
    EXPECT_THAT(trap.Error(), HasSubstr(MakeString("ui.dta:2: %s", c.expected))) << c.script;
  }
  EXPECT_EQ(DataVariable("ran"), 0);
  EXPECT_EXIT(Script("\n\n{fail broken}"), testing::ExitedWithCode(1), ":3: broken");
}

TEST_F(LanguageTest, ALongChainOfArraysIsFreedWithoutOverflowingTheStack) {
  Script("{foreach_int $i 0 300000 {set $chain {array $chain}}}");
  const DataArrayPtr inner = DataVariable("chain").Array()->Array(0);
  DataVariable("chain") = 0;
  EXPECT_EQ(inner->RefCount(), 1);
}

using RestrictedTest = ScriptTest;

TEST_F(RestrictedTest, SendsMessagesAndSetsVariables) {
  Script("{new Object player (remote_hit ($gem) {set $hit $gem} {new Object spark} ok)}");
  EXPECT_EQ(DataExecuteRestricted(Data("player remote_hit 7")), Symbol("ok"));
  EXPECT_EQ(DataExecuteScriptRestricted(Data("{set $x 1} {+ $x $hit}")), 8);
}

TEST_F(RestrictedTest, RefusesTheSystemAndSurvivesMistakes) {
  Script("{func save {write_file out.dta (1)}} {new Object player} {new ObjectDir stage}");
  const Case kCases[] = {
      {"write_file out.dta (1)", "may not reach files"},
      {"read_file out.dta", "may not reach files"},
      {"apply run (out.dta)", "may not reach files"},
      {"stage set proxy_file \"a.vesk\"", "may not reach files"},
      {"save", "may not reach files"},
      {"delete player", "may not make or delete"},
      {"eval {quote {func save 1}}", "may not make or delete"},
      {"while 1", "too much work"},
      {"do ($s x) {while 1 {set $s {sprint $s $s}}}", "too much work"},
      {"do ($a ()) {foreach_int $i 0 60 {set $a {array $a $a}}} {clone $a}", "too much work"},
      {"foreach_int $i 0 9999 {resize {array} 999999}", "too much work"},
      {"size 1", "Expected an array"},
      {"", "No element 0"},
  };
  for (const Case& c : kCases) {
    EXPECT_EQ(DataExecuteRestricted(Data(c.script)), std::nullopt) << c.script;
    EXPECT_EQ(mWarnings.Take(c.expected), 1) << c.script;
  }
  EXPECT_EQ(Script("{file_exists out.dta}"), 0);
  EXPECT_EQ(Script("{save}"), 1);
}

TEST_F(RestrictedTest, ACommandLeftBehindStaysRestricted) {
  DataExecuteRestricted(Data("set $later ({write_file out.dta (1)})"));
  Script("{first_elem {clone $later}}");
  EXPECT_EQ(mWarnings.Take("may not reach files"), 1);
  EXPECT_EQ(Script("{file_exists out.dta}"), 0);
}

TEST_F(RestrictedTest, CannotChangeTheProgramsOwnData) {
  DataExecuteRestricted(Data("set_elem {macro 'TRUE'} 0 5"));
  EXPECT_EQ(Script("TRUE"), 1);
}

TEST_F(RestrictedTest, PlainDataHoldsNothingToEvaluate) {
  EXPECT_TRUE(DataIsPlain(Data("1 2.0 a \"b\" (c ())")));
  for (const char* text : {"(({f}))", "$x", "[p]", "kDataUnhandled"}) {
    EXPECT_FALSE(DataIsPlain(Data(text))) << text;
  }
  EXPECT_FALSE(DataIsPlain(DataNode(ObjectDir::sMainDir)));
}

TEST_F(RestrictedTest, FaultyReadsUnderATrapGiveHarmlessValues) {
  const DataArrayPtr record = Data("(name 5)");
  const DataErrorTrap trap;
  EXPECT_EQ(record->Find<String>("name"), "");
  EXPECT_EQ(record->FindArray("song", "tracks")->Array(3)->Size(), 0);
  EXPECT_THAT(trap.Error(), HasSubstr("Expected text"));
}

}  // namespace
