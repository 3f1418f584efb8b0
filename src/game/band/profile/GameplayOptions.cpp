#include "game/band/profile/GameplayOptions.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "game/band/profile/ProfileMgr.h"

GameplayOptions& GameplayOptions::operator=(const GameplayOptions& other) {
  mChoices = other.mChoices;
  return *this;
}

void GameplayOptions::Save(BinStream& out) {
  out << int32_t{2} << mChoices.lefty << mChoices.micGain << mChoices.vocalVolume
      << mChoices.vocalStyle << mChoices.difficulty;
  mChanged = false;
}

void GameplayOptions::Load(BinStream& in) {
  const int version = in.Get<int32_t>();
  in >> mChoices.lefty >> mChoices.micGain >> mChoices.vocalVolume;
  if (version >= 1) in >> mChoices.vocalStyle;
  if (version >= 2) mChoices.difficulty = in.GetEnum(kNumDifficulties);
  mChanged = false;
}

void GameplayOptions::SetSlider(int& choice, int position) {
  if (position >= 0 && position < ProfileMgr::GetSliderStepCount()) Set(choice, position);
}

DataNode GameplayOptions::Handle(DataArray* msg, bool warn) {
  static const MessageTable<GameplayOptions> kMessages{
      {"get_lefty", &GameplayOptions::GetLefty},
      {"set_lefty", &GameplayOptions::SetLefty},
      {"get_vocal_style", &GameplayOptions::GetVocalStyle},
      {"set_vocal_style", &GameplayOptions::SetVocalStyle},
      {"get_mic_gain", &GameplayOptions::GetMicGain},
      {"set_mic_gain", &GameplayOptions::SetMicGain},
      {"get_vocal_volume", &GameplayOptions::GetVocalVolume},
      {"set_vocal_volume", &GameplayOptions::SetVocalVolume},
      {"get_difficulty", &GameplayOptions::GetDifficulty},
      {"set_difficulty", &GameplayOptions::SetDifficulty},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}
