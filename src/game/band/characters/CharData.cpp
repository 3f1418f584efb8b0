#include "game/band/characters/CharData.h"

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/CharCache.h"

namespace {

void ShowDefaultDrumLogo(CompositeCharacter& drummer) {
  OutfitLoader* loader = OutfitLoader::FirstIn(&drummer);
  const OutfitLoader::Category* kit = loader ? loader->FindCategory("drum") : nullptr;
  if (!kit || kit->OutfitName(kit->Selected()) == OutfitLoader::kNoneName) return;
  auto* mat = drummer.Find<RndMat>("drum_logo.mat", false);
  auto* logo = drummer.Find<RndTex>("drum_default_logo.tex", false);
  if (mat && logo) mat->SetDiffuseTex(logo);
}

}  // namespace

DataNode CharData::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharData> kMessages{
      {"hometown", &CharData::Hometown},
      {"money", &CharData::Money},
      {"instrument_icon", &CharData::InstrumentIcon},
      {"track_icon", &CharData::TrackIcon},
  };
  return kMessages.Dispatch<CharDesc, Vtn::Object>(*this, msg, warn);
}

Difficulty CharData::TourWinDiff(ControllerType type) const {
  return static_cast<size_t>(type) < mTourWinDiff.size() ? mTourWinDiff[type] : Difficulty{};
}

String CharData::TrackIcon(Symbol track) const {
  const int row = TourWinDiff(TrackTypeToControllerType(SymToTrackType(track))) + 1;
  return SystemConfig("tour", "track_icons")->Array(row)->Find<String>(track);
}

void CharData::ConfigureChar(CompositeCharacter* character) {
  CharDesc::ConfigureChar(character);
  if (character && TheCharCache && TheCharCache->FindControllerType(character) == kControllerDrum) {
    ShowDefaultDrumLogo(*character);
  }
}
