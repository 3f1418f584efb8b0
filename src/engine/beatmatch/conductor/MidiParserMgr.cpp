#include "engine/beatmatch/conductor/MidiParserMgr.h"

#include <algorithm>
#include <cctype>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/math/SongTime.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataRestricted.h"

MidiParserMgr* TheMidiParserMgr = nullptr;

namespace {

/// Whether a word of the text begins with the character that marks the script reader's directives.
bool HasDirective(std::string_view text) {
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '#' && (i == 0 || !std::isalnum(static_cast<uint8_t>(text[i - 1])))) return true;
  }
  return false;
}

}  // namespace

MidiParserMgr::MidiParserMgr(const SongData* songData) : mSongData(songData) {
  TheMidiParserMgr = this;
  FreeAllData();
  if (DataArray* script = FindSystemConfig("beatmatcher", "midi_parsers")) {
    script->ExecuteScript(1, ObjectDir::sMainDir);
  }
}

MidiParserMgr::~MidiParserMgr() {
  MidiParser::ClearManagedParsers();
  TheMidiParserMgr = nullptr;
}

void MidiParserMgr::Reset() { ResetToBeat(std::numeric_limits<float>::lowest()); }

void MidiParserMgr::Reset(int tick) { ResetToBeat(TickToBeat(tick)); }

void MidiParserMgr::ResetToBeat(float beat) {
  if (!mLoaded) return;
  for (MidiParser* parser : MidiParser::Parsers()) parser->Reset(beat);
}

void MidiParserMgr::Poll() {
  // By index, because a message may make or delete parsers.
  for (size_t i = 0; i < MidiParser::Parsers().size(); ++i) MidiParser::Parsers()[i]->Poll();
}

MidiParser* MidiParserMgr::GetParser(Symbol name) const {
  const auto parser = std::ranges::find(MidiParser::Parsers(), name.View(), &MidiParser::Name);
  return parser == MidiParser::Parsers().end() ? nullptr : *parser;
}

DataEventList* MidiParserMgr::GetEventsList() const {
  MidiParser* parser = GetParser("events_parser");
  if (!parser) Fatal("The configuration makes no events_parser");
  return parser->Events();
}

void MidiParserMgr::OnNewTrack(uint8_t) { FreeAllData(); }

void MidiParserMgr::OnEndOfTrack() {
  if (!mTrackName.Null()) {
    const int track = mSongData->TrackNamed(mTrackName);
    const GameGemList* gems =
        track == -1 ? nullptr
                    : mSongData->GetGemListByDiff(track, mSongData->NumDifficulties() - 1);
    for (size_t i = 0; i < MidiParser::Parsers().size(); ++i) {
      MidiParser* parser = MidiParser::Parsers()[i];
      if (parser->TrackName() == mTrackName) parser->ParseAll(gems, mTexts);
    }
  }
  FreeAllData();
}

void MidiParserMgr::OnMidiMessage(int tick, uint8_t status, uint8_t note, uint8_t) {
  if (note >= kNumNotes || mTrackName.Null()) return;
  int& onTick = mNoteOnTicks[note];
  if (MidiCommandOf(status) == kMidiNoteOn) {
    if (onTick != kOff) return Error(MakeString("Double note-on(%d)", int{note}), tick);
    onTick = tick;
  } else if (MidiCommandOf(status) == kMidiNoteOff) {
    if (onTick == kOff) return Error(MakeString("Double note-off(%d)", int{note}), tick);
    for (MidiParser* parser : MidiParser::Parsers()) {
      if (parser->TrackName() == mTrackName) parser->ParseNote(onTick, tick, note);
    }
    onTick = kOff;
  }
}

void MidiParserMgr::OnText(int tick, std::string_view text, uint8_t type) {
  if (type == kMidiTrackName) {
    mTrackName = text;
  } else if ((type == kMidiText || type == kMidiLyric) && text.starts_with('[')) {
    if (DataArrayPtr message = ParseString(text, tick)) mTexts.push_back({message, tick});
  }
}

// Charts are downloaded, and handlers evaluate what they are given, so only plain values may pass.
DataArrayPtr MidiParserMgr::ParseString(std::string_view text, int tick) const {
  const std::string_view inside = text.substr(0, text.find(']')).substr(1);
  DataArrayPtr message;
  if (!HasDirective(inside)) message = DataReadString(inside, DataOrigin::kOutside);
  if (message && DataIsPlain(message) && message->Size() > 0 && message->Type(0) == kDataSymbol) {
    return message;
  }
  Error(MakeString("%s is not a word followed by plain values", text), tick);
  return nullptr;
}

void MidiParserMgr::FreeAllData() {
  mTrackName = {};
  mNoteOnTicks.fill(kOff);
  mTexts.clear();
}
