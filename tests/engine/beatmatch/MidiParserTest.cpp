#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/conductor/MidiParserMgr.h"
#include "engine/obj/TaskMgr.h"

namespace {

class MidiParserTest : public SongTest {
 protected:
  /// The events, in beats, that a parser with these entries makes of the notes [1, 2] and [8, 14].
  String Parse(std::string_view entries) {
    NewSong();
    Script(MakeString("{new MidiParser cues (track_name CUES) (midi {$this add_message cue}) %s}",
                      entries));
    ChartBuilder chart = mChart;
    chart.AddTrack("CUES").Note(480, 40, 480).Note(3840, 41, 2880);
    Load(chart.File());
    const DataEventList& events = *TheMidiParserMgr->GetParser("cues")->Events();
    String text;
    for (int i = 0; i < events.Size(); ++i) {
      const DataEvent event = events.Event(i);
      if (event.start < 0 || event.end > 100) continue;
      text += MakeString("%s %g-%g ", event.message->Sym(1), event.start, event.end);
    }
    return text;
  }
};

TEST_F(MidiParserTest, ItsTypeShapesTheEvents) {
  const std::pair<const char*, const char*> cases[]{
      {"(compress TRUE)", "cue 1-2 cue 8-14 "},
      {"(allowed_notes 41)", "cue 8-14 "},
      {"(inverted TRUE)", "cue 2-8 "},
      {"(init {$this set max_length 2})", "cue 1-2 cue 8-10 "},
      {"(idle {$this insert_idle rest 4 0 1})", "cue 1-2 rest 2-7 cue 8-14 "},
  };
  for (const auto& [entries, events] : cases) EXPECT_EQ(Parse(entries), events) << entries;
}

TEST_F(MidiParserTest, ALateMessageCarriesWhatIsLeftOfItsLength) {
  Parse("(message_self TRUE) (append_length TRUE) (cue ($beats) {set $left $beats})");
  TheTaskMgr->SetSecondsAndBeat(0.625f, 1.25f, false);
  mMaster->Poll(625);
  EXPECT_EQ(Script("$left").Float(), 0.75f);
}

}  // namespace
