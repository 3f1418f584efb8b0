#include "engine/beatmatch/chart/ChartNotes.h"
#include "engine/beatmatch/chart/SongParser.h"

// A vocal note is a pitch and a syllable at one tick, in either order, and ends with the pitch.

void SongParser::OnVocalTrackNote(int tick, int note, bool on) {
  if (const std::optional<int> player = MarkedPlayer(note)) {
    on ? mSink.StartVocalPlayerPhrase(tick, *player) : mSink.EndVocalPlayerPhrase(tick, *player);
    SetActivePlayer(tick, *player, on);
  } else if (note >= mLowVocalPitch && note < mHighVocalPitch) {
    on ? OnVocalPitch(tick, note) : EndVocalNote(tick);
  } else if (note == chart_notes::kCommon) {
    OnPhraseNote(tick, kCommonPhrase, on);
  } else if (note == chart_notes::kTambourine && on) {
    mSink.OnTambourineGem(tick);
  }
}

void SongParser::OnVocalPitch(int tick, int pitch) {
  if (!InSection(tick)) return;
  VocalNoteInProgress& vocal = mState.vocal;
  StartVocalNote(tick);
  if (vocal.hasPitch) Error("a vocal note has two pitches", tick);
  vocal.hasPitch = true;
  vocal.note.startPitch = vocal.note.endPitch = pitch;
  if (const std::optional<Syllable> pending = std::exchange(mState.pendingSyllable, {})) {
    if (pending->tick != tick || vocal.hasSyllable) Error("a syllable has no note", pending->tick);
    ParseAndStripLyricText(pending->text);
  }
  ConnectSlide();
}

void SongParser::OnVocalSyllable(int tick, std::string_view text) {
  const std::optional<Syllable> pending = std::exchange(mState.pendingSyllable, {});
  if (pending) Error("a syllable has no note", pending->tick);
  // Texts arrive ahead of the notes of their tick, so the note before may not have ended yet.
  if (mState.vocal.hasSyllable) {
    mState.pendingSyllable = {tick, String(text)};
    return;
  }
  StartVocalNote(tick);
  ParseAndStripLyricText(text);
  ConnectSlide();
}

void SongParser::StartVocalNote(int tick) {
  VocalNoteInProgress& vocal = mState.vocal;
  if ((vocal.hasPitch || vocal.hasSyllable) && vocal.note.tick != tick) {
    Error("a vocal note's pitch and syllable are apart", tick);
  }
  vocal.note.tick = tick;
  vocal.note.ms = TimeAt(tick);
}

void SongParser::ParseAndStripLyricText(std::string_view text) {
  VocalNoteInProgress& vocal = mState.vocal;
  vocal.hasSyllable = true;
  vocal.slide = text.starts_with('+');
  if (vocal.slide) text.remove_prefix(1);

  const size_t length = text.find_last_not_of("#^$%12") + 1;
  const std::string_view marks = text.substr(length);
  VocalNote& note = vocal.note;
  note.text = text.substr(0, length);
  note.caretMarked = Contains(marks, "^");
  note.unpitched = note.caretMarked || Contains(marks, "#");
  note.phraseUnpitched = Contains(marks, "$");
  note.percentMarked = Contains(marks, "%");
}

void SongParser::ConnectSlide() {
  const VocalNoteInProgress& vocal = mState.vocal;
  const std::optional<VocalNote>& last = mState.lastVocalNote;
  if (!vocal.hasPitch || !vocal.slide || !last || last->EndTick() >= vocal.note.tick) return;

  VocalNote glide = *last;
  glide.tick = last->EndTick();
  glide.ms = last->GetEndMs();
  glide.durationTicks = static_cast<uint16_t>(vocal.note.tick - glide.tick);
  glide.durationMs = vocal.note.ms - glide.ms;
  glide.startPitch = last->endPitch;
  glide.endPitch = vocal.note.startPitch;
  glide.text.clear();
  mSink.AddVocalNote(glide);
}

void SongParser::EndVocalNote(int tick) {
  VocalNoteInProgress vocal = std::exchange(mState.vocal, {});
  if (!vocal.hasPitch) {
    if (InSection(tick)) Error("a vocal note ends without a pitch", tick);
    return;
  }
  if (!vocal.hasSyllable) Error("a vocal note ends without a syllable", tick);
  vocal.note.durationMs = TimeAt(tick) - vocal.note.ms;
  vocal.note.durationTicks = static_cast<uint16_t>(tick - vocal.note.tick);
  mSink.AddVocalNote(vocal.note);
  mState.lastVocalNote = std::move(vocal.note);
}
