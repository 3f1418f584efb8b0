#pragma once

#include <vector>

#include "engine/ui/list/ListProvider.h"
#include "game/band/songs/PracticeSection.h"

/// Lists what can be practised of the current song: the whole of it in row 0, and then its
/// sections. Scripts know it as "practice_section_provider". Section -1 is the whole song.
class PracticeSectionProvider : public ListProviderObject {
 public:
  PracticeSectionProvider();

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Reads the current song's chart.
  void InitData(RndDir* dir) override;
  /// A chart that cannot be read gives only a whole song of no length.
  void ReadSections(std::string_view chartPath);

  int NumData() const override { return static_cast<int>(mSections.size()) + 1; }
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  Symbol DataSymbol(int data) const override { return GetSection(data - 1).name; }
  /// The last section cannot come before the first.
  bool IsActive(int data) const override { return data >= mStartRow; }

  /// The whole song for an index outside the list.
  const PracticeSection& GetSection(int index) const;
  /// A chart may name sections that have no text of their own.
  String SectionText(int index) const;
  float GetSectionStartMs(int index) const { return GetSection(index).startMs; }
  float GetSectionEndMs(int index) const { return GetSection(index).endMs; }
  /// The name of the section after those chosen for practice; empty when there is none.
  Symbol SectionAfterLast() const;

 private:
  std::vector<PracticeSection> mSections;
  PracticeSection mWholeSong{"full_song"};
  int mStartRow = 0;
};

/// The lists that the game's set-up owns.
class Providers : public PracticeSectionProvider {};
