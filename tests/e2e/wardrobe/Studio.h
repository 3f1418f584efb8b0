#pragma once

#include <memory>

#include "e2e/harness/AppTest.h"
#include "engine/char/composite/CompositeCharacter.h"

/// The game's own characters, posed in a row under plain lights and apart from any screen.
class Studio : public AppTest {
 protected:
  Studio();

  /// Stands it at the end of the row.
  void Add(Character& character);
  /// A ready-made character from the cache, with the instrument and the song clips of a part. The
  /// row has room for four.
  CompositeCharacter& AddPrefab(Symbol prefab, Symbol part);
  void ClearRow() { mRow.clear(); }

  /// Runs the song's clock, and the characters with it.
  void Play(float beats);
  /// From the front.
  Picture Shoot(std::string_view name);

 private:
  static constexpr float kSecondsPerBeat = 0.5f;
  static constexpr float kSpacing = 52;

  std::unique_ptr<RndDir> mSet;
  ObjPtrList<Character> mRow;
  float mBeat = 0;
};
