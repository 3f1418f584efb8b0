#include "mkdisc/song/Score.h"

#include <algorithm>
#include <sstream>

namespace mkdisc {
namespace {

struct Drum {
  const char* name;
  int key;
  int lane;
};

constexpr Drum kDrums[] = {
    {"kick", 36, 0},
    {"snare", 38, 1},
    {"hat", 42, 2},
    {"open_hat", 46, 2},
    {"high_tom", 48, 2},
    {"ride", 51, 3},
    {"mid_tom", 45, 3},
    {"low_tom", 41, 4},
    {"crash", 49, 4},
    {"tambourine", 54, Note::kNoLane},
    {"sticks", 31, Note::kNoLane},
};

/// The semitones of each kind of chord above its root.
const std::pair<std::string_view, std::vector<int>> kChords[] = {
    {"", {0}},          {":5", {0, 7, 12}},     {":M", {0, 4, 7}},      {":m", {0, 3, 7}},
    {":7", {0, 4, 10}}, {":M7", {0, 4, 7, 11}}, {":m7", {0, 3, 7, 10}},
};

std::vector<String> Words(const String& text) {
  std::istringstream in(text);
  std::vector<String> words;
  for (String word; in >> word;) words.push_back(word);
  return words;
}

/// "C4" is middle C; "F#3", "Bb2", "E2:5".
std::vector<int> ReadKeys(std::string_view word, const DataArray* source) {
  const size_t letter = std::string_view("C D EF G A B").find(word[0]);
  const int accidental = word.size() < 2 ? 0 : (word[1] == '#') - (word[1] == 'b');
  const size_t digit = accidental ? 2 : 1;
  if (letter != word.npos && digit < word.size() && word[digit] >= '0' && word[digit] <= '7') {
    const int root = 12 * (word[digit] - '0' + 1) + letter + accidental;
    for (auto [suffix, keys] : kChords) {
      for (int& key : keys) key += root;
      if (word.substr(digit + 1) == suffix) return keys;
    }
  }
  ScriptError(source, "\"%s\" is no note", word);
  return {0};
}

/// Each word takes one step: a note, "-" to hold it or "." to rest. Every bar fills a whole "|".
Figure ReadNotes(const DataArray* pattern) {
  const int step = kBarTicks / std::max(pattern->FindOr("steps", 8), 1);
  Figure figure;
  int& tick = figure.span.end;
  for (const DataNode& line : pattern->Nodes(1)) {
    if (line.Type() != kDataString) continue;
    for (const String& word : Words(line.Str() + " |")) {
      if (word == "|") {
        if (tick % kBarTicks != 0) ScriptError(pattern, "A bar of \"%s\" is not full", line.Str());
        continue;
      }
      if (word == "-" && !figure.notes.empty()) {
        figure.notes.back().length += step;
      } else if (word != ".") {
        figure.notes.push_back({tick, step, ReadKeys(word, pattern), tick % kBeatTicks == 0});
      }
      tick += step;
    }
  }
  return figure;
}

/// A row for each drum, a character for each sixteenth: "x", "X" for an accent, or ".".
Figure ReadDrums(const DataArray* pattern) {
  constexpr int kStep = kBarTicks / 16;
  Figure figure;
  for (const Drum& drum : kDrums) {
    int tick = 0;
    for (const char mark : pattern->FindOr(drum.name, String())) {
      if (mark == 'x' || mark == 'X') {
        figure.notes.push_back({tick, kStep, {drum.key}, mark == 'X', drum.lane});
      }
      if (mark != ' ') tick += kStep;
    }
    if (tick % kBarTicks != 0) ScriptError(pattern, "A bar of the %s is not full", drum.name);
    figure.span.end = std::max(figure.span.end, tick);
  }
  std::stable_sort(figure.notes.begin(), figure.notes.end(),
                   [](const Note& a, const Note& b) { return a.tick < b.tick; });
  return figure;
}

Figure ReadPattern(Part part, const DataArray* pattern) {
  const bool tambourine = part == kVocals && pattern->FindArray("tambourine", false);
  Figure figure = part == kDrum || tambourine ? ReadDrums(pattern) : ReadNotes(pattern);
  figure.tambourine = tambourine;
  if (figure.span.end == 0) ScriptError(pattern, "The pattern is empty");
  return figure;
}

class ScoreReader {
 public:
  explicit ScoreReader(const DataArray* source) : mSource(source) {}

  Score Read() && {
    for (int part = 0; part < kNumParts; ++part) {
      const DataArray* patterns = mSource->FindArray(kPartNames[part], false);
      if (patterns) mScore.parts[part].program = patterns->FindOr("program", 0);
    }
    for (const DataNode& section : mSource->FindArray("sections")->Nodes(1)) {
      ReadSection(section.Array(mSource));
    }
    return std::move(mScore);
  }

 private:
  const DataArray* Patterns(Part part) const { return mSource->FindArray(kPartNames[part]); }

  void ReadSection(const DataArray* entry) {
    const int start = mScore.EndTick();
    const TickSpan span{start, start + entry->Find<int>("bars") * kBarTicks};
    entry->FindData("tempo", mTempo, mScore.sections.empty());
    const bool coda = entry->Contains(Symbol("coda"));
    mScore.sections.push_back({entry->Sym(0), span, mTempo, entry->FindOr("turn", 0), coda});
    if (const DataArray* texts = entry->FindArray("events", false)) {
      for (int i = 1; i < texts->Size(); ++i) mScore.sections.back().texts.push_back(texts->Str(i));
    }

    for (int part = 0; part < kNumParts; ++part) {
      PartScore& played = mScore.parts[part];
      const size_t first = played.figures.size();
      if (const DataArray* names = entry->FindArray(kPartNames[part], false)) {
        Repeat(Part{part}, names, span);
      }
      if (part == kVocals) AddWords(std::span(played.figures).subspan(first), entry);
      AddMarks(Part{part}, entry, span);
    }
  }

  /// Plays the named patterns in turn, and again, until the section is full.
  void Repeat(Part part, const DataArray* names, TickSpan span) {
    for (int tick = span.start, turn = 0; tick < span.end; ++turn) {
      const Symbol name = names->Sym(1 + turn % std::max(names->Size() - 1, 1));
      Figure figure = ReadPattern(part, Patterns(part)->FindArray(name));
      if (figure.span.end == 0) return;
      for (Note& note : figure.notes) note.tick += tick;
      figure.span = {tick, tick + figure.span.end};
      tick = figure.span.end;
      if (tick > span.end) ScriptError(names, "The pattern %s runs past its section", name);
      mScore.parts[part].figures.push_back(std::move(figure));
    }
  }

  /// A text for each sung figure, with a word for each of its notes.
  static void AddWords(std::span<Figure> figures, const DataArray* entry) {
    int line = 1;
    for (Figure& figure : figures) {
      if (figure.tambourine || figure.notes.empty()) continue;
      const String text = entry->FindArray("words")->Str(line++);
      const std::vector<String> syllables = Words(text);
      if (syllables.size() != figure.notes.size()) {
        return ScriptError(entry, "\"%s\" needs %d syllables", text, figure.notes.size());
      }
      for (size_t i = 0; i < syllables.size(); ++i) figure.notes[i].syllable = syllables[i];
    }
  }

  void AddMarks(Part part, const DataArray* entry, TickSpan span) {
    const auto names = [&](Symbol mark) {
      const DataArray* list = entry->FindArray(mark, false);
      return list && list->Contains(Symbol(kPartNames[part]));
    };
    PartScore& played = mScore.parts[part];
    if (names("solo")) played.solos.push_back(span);
    if (names("energy")) played.energy.push_back({span.start, span.start + 2 * kBarTicks});
    if (entry->Contains(Symbol("coda")) && part < kVocals) {
      played.fills.push_back({span.start, span.end - kBeatTicks});
    } else if (entry->Contains(Symbol("fill")) && part == kDrum) {
      played.fills.push_back({span.end - kBarTicks, span.end});
    }
  }

  const DataArray* mSource = nullptr;
  Score mScore;
  float mTempo = 0;
};

}  // namespace

const Section& Score::SectionAt(int tick) const {
  return *std::ranges::find_if(sections,
                               [tick](const Section& s) { return s.span.Contains(tick); });
}

double Score::Seconds(int tick) const {
  double seconds = 0;
  for (const Section& section : sections) {
    const int end = &section == &sections.back() ? tick : std::min(tick, section.span.end);
    seconds += std::max(end - section.span.start, 0) * 60.0 / kBeatTicks / section.beatsPerMinute;
  }
  return seconds;
}

Score ReadScore(const DataArray* source) { return ScoreReader(source).Read(); }

}  // namespace mkdisc
