#include "game/hud/lane/LaneSettings.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndLine.h"

namespace {

using Settings = LaneSettings;

template <auto kLook, auto kTime>
constexpr auto kColor = [](Settings& self) -> Vtn::Color& { return (self.*kLook).colors.*kTime; };

template <auto kLook>
constexpr auto kPitched = [](Settings& self) -> auto& { return (self.*kLook).pitchedTube; };

template <auto kLook>
constexpr auto kUnpitched = [](Settings& self) -> auto& { return (self.*kLook).unpitchedTube; };

}  // namespace

bool LaneSettings::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Settings> kProperties{
      {"scrolling_normal", kColor<&Settings::scrolling, &LyricColors::normal>},
      {"scrolling_now", kColor<&Settings::scrolling, &LyricColors::now>},
      {"scrolling_past", kColor<&Settings::scrolling, &LyricColors::past>},
      {"scrolling_style", kColor<&Settings::scrollingUnison, &LyricColors::normal>},
      {"scrolling_style_now", kColor<&Settings::scrollingUnison, &LyricColors::now>},
      {"scrolling_style_past", kColor<&Settings::scrollingUnison, &LyricColors::past>},
      {"static_preview", kColor<&Settings::fixed, &LyricColors::preview>},
      {"static_normal", kColor<&Settings::fixed, &LyricColors::normal>},
      {"static_now", kColor<&Settings::fixed, &LyricColors::now>},
      {"static_past", kColor<&Settings::fixed, &LyricColors::past>},
      {"static_preview_style", kColor<&Settings::fixedUnison, &LyricColors::preview>},
      {"static_normal_style", kColor<&Settings::fixedUnison, &LyricColors::normal>},
      {"static_now_style", kColor<&Settings::fixedUnison, &LyricColors::now>},
      {"static_past_style", kColor<&Settings::fixedUnison, &LyricColors::past>},
      {"scrolling_pitched_tube", kPitched<&Settings::scrolling>},
      {"scrolling_unpitched_tube", kUnpitched<&Settings::scrolling>},
      {"scrolling_pitched_style_tube", kPitched<&Settings::scrollingUnison>},
      {"scrolling_unpitched_style_tube", kUnpitched<&Settings::scrollingUnison>},
      {"static_pitched_tube", kPitched<&Settings::fixed>},
      {"static_unpitched_tube", kUnpitched<&Settings::fixed>},
      {"static_pitched_style_tube", kPitched<&Settings::fixedUnison>},
      {"static_unpitched_style_tube", kUnpitched<&Settings::fixedUnison>},
      {"preview_z", &Settings::previewZ},
      {"current_z", &Settings::currentZ},
      {"phrase_change_duration_ticks", &Settings::phraseChangeTicks},
      {"tube_widths", &Settings::tubeWidths},
      {"phonome_tube_width", &Settings::unpitchedTubeWidth},
      {"min_pitch_range", &Settings::minPitchRange},
      {"arrow_smoothing", &Settings::arrowSmoothing},
      {"deploy_mask_scroll_rate", &Settings::maskScrollRate},
      {"side_fade_length", &Settings::sideFadeLength},
      {"time_before_phrase_to_space_ticks", &Settings::spaceBeforePhraseTicks},
      {"next_phrase_animation_ratio", &Settings::nextPhraseAnimationRatio},
      {"next_phrase_fade_in_before", &Settings::nextPhraseFadeInTicks},
      {"background", &Settings::background},
      {"background_spotlight", &Settings::spotlightBackground},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void LaneSettings::LoadLooks(BinStream& in) {
  for (LyricColors* colors : {&scrolling.colors, &scrollingUnison.colors}) {
    in >> colors->normal >> colors->now >> colors->past;
  }
  for (LyricColors* colors : {&fixed.colors, &fixedUnison.colors}) {
    in >> colors->preview >> colors->normal >> colors->now >> colors->past;
  }
  for (Look* look : {&scrolling, &scrollingUnison, &fixed, &fixedUnison}) {
    in >> look->pitchedTube >> look->unpitchedTube;
  }
}
