#pragma once

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"
#include "game/hud/lane/VocalStyle.h"

/// How one player likes to play. Profiles, users and the profile manager each hold some.
class GameplayOptions : public virtual Vtn::Object {
 public:
  GameplayOptions() = default;
  /// Takes the choices, and not whether they have been saved.
  GameplayOptions& operator=(const GameplayOptions& other);

  /// The bytes of its record.
  static constexpr int SaveSize() { return 21; }
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  /// Since it was last saved or loaded.
  bool IsChanged() const { return mChanged; }
  void ClearChanged() { mChanged = false; }

  DataNode Handle(DataArray* msg, bool warn) override;

  bool GetLefty() const { return mChoices.lefty; }
  void SetLefty(bool lefty) { Set(mChoices.lefty, lefty); }
  VocalStyle GetVocalStyle() const { return mChoices.vocalStyle; }
  void SetVocalStyle(VocalStyle style) { Set(mChoices.vocalStyle, style); }
  /// These two are slider positions; one that the slider does not have is ignored.
  int GetMicGain() const { return mChoices.micGain; }
  void SetMicGain(int position) { SetSlider(mChoices.micGain, position); }
  int GetVocalVolume() const { return mChoices.vocalVolume; }
  void SetVocalVolume(int position) { SetSlider(mChoices.vocalVolume, position); }
  /// The last one chosen, or kNumDifficulties.
  Difficulty GetDifficulty() const { return mChoices.difficulty; }
  void SetDifficulty(Difficulty difficulty) { Set(mChoices.difficulty, difficulty); }

 private:
  struct Choices {
    bool lefty = false;
    int micGain = 4;
    int vocalVolume = 11;
    VocalStyle vocalStyle = kVocalStyleScrolling;
    Difficulty difficulty = kNumDifficulties;
  };

  template <class T>
  void Set(T& choice, T value) {
    mChanged |= std::exchange(choice, value) != value;
  }
  void SetSlider(int& choice, int position);

  Choices mChoices;
  bool mChanged = false;
};
