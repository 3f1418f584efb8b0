#include "engine/os/stream/MemStream.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataRestricted.h"
#include "support/EngineTest.h"
#include "support/fuzz/Fuzz.h"

namespace {

const std::vector<std::string> kScripts = {
    R"(#define WIDTH (3 0x10 -2.5e1)
       #ifdef WIDTH
       (song "A \q name\n" 'odd one' WIDTH) ; why
       #else
       /* never */ #endif
       #undef WIDTH)",
    R"({set $a {range 0 4}} {set_elem $a 1 {sprintf "%d %s %f" 1 a 2.0}} {resize $a 5}
       {insert_elem $a 0 (b c)} {remove_at $a 2} {find ((k 1)) k} {slice {concat $a $a} 1 3}
       {sorted {map $x (2 1) {pow $x 2}}} {join {split {search_replace "a b" a c} " "} ","}
       {substr "text" 1 2} {<< 1 3} {int {lerp 0 9 0.5}} {eval {quote {shuffle $a}}})",
    R"({do ($n 0) {foreach_int $i 0 9 {+= $n {mod {* $i 3} 4}}} {while {> $n 0} {-- $n}}
       {switch $n (0 {sprint {/ 7 2} {clamp 5 0 1}}) {cond ({! 1} 2) (TRUE {random_int 0 5})}}})",
};

class ScriptFuzz : public EngineTest {
 protected:
  /// Prints what was read, and runs it as a peer's or a server's script is run.
  bool Use(const DataArray* script) {
    StringStream text;
    if (script) script->Print(text);
    const bool ran = script && DataExecuteScriptRestricted(script);
    mWarnings.Take();
    return ran;
  }
};

TEST_F(ScriptFuzz, Text) {
  Fuzz(kScripts, [&](std::string_view text) {
    return Use(DataReadString(text, DataOrigin::kOutside).Get());
  });
}

TEST_F(ScriptFuzz, Binary) {
  std::vector<std::string> seeds;
  for (const std::string& text : kScripts) {
    MemStream out;
    out << Data(text);
    seeds.push_back(FuzzSeed(out.Bytes()));
  }
  Fuzz(seeds, [&](std::string_view bytes) {
    MemStream in(FuzzBytes(bytes));
    DataArrayPtr script;
    in >> script;
    return Use(in.Fail() ? nullptr : script.Get());
  });
}

}  // namespace
