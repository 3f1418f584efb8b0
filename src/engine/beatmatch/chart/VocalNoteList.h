#pragma once

#include <vector>

#include "engine/beatmatch/chart/VocalNote.h"

class TempoMap;

/// The vocal part of a song, owned by the song data. After NotesDone its phrases follow each other
/// without gaps from tick 0, and every note lies in exactly one of them.
class VocalNoteList {
 public:
  VocalNoteList();

  // While the chart is read

  void SetSongName(std::string_view name) { mSongName = name; }
  void AddNote(const VocalNote& note) { mNotes.push_back(note); }
  void AddTambourineGem(int tick) { mTambourineGems.push_back(tick); }
  /// A player who starts while a phrase is open joins it.
  void StartPlayerPhrase(int tick, int player);
  void EndPlayerPhrase(int tick, int player);
  void NotesDone(const TempoMap& tempoMap);

  // Afterwards

  const std::vector<VocalNote>& GetNotes() const { return mNotes; }
  const std::vector<VocalPhrase>& GetPhrases() const { return mPhrases; }
  /// As ticks.
  const std::vector<int>& GetTambourineGems() const { return mTambourineGems; }
  void GetPlayerTambourineGems(int player, std::vector<int>& ticks) const;

  /// The note that sounds at this time, or null.
  const VocalNote* NoteAt(float ms) const;
  /// That note or else the next; null, or -1, after the last.
  const VocalNote* NextNote(float ms) const;
  int NextNoteIndex(float ms) const;
  /// 0 between notes.
  float PitchAt(float ms) const;

 private:
  void WarnOfOverlap(int tick) const;
  void CloseOpenPhrase();
  void AddLeadPhrase();
  void AssignNotes();
  int TakeNotes(VocalPhrase& phrase, int firstNote);
  void SetPitchRange(VocalPhrase& phrase);
  void AssignTambourineGems();
  void CloseGaps();
  void FinishPhrase(int index, const TempoMap& tempoMap);

  std::vector<VocalPhrase> mPhrases;
  std::vector<VocalNote> mNotes;
  std::vector<int> mTambourineGems;
  String mSongName;
  /// The shortest lead-in that is a freestyle section, and the quiet that ends one.
  float mFreestyleMinDurationMs = 1500;
  float mFreestylePadMs = 250;
};
