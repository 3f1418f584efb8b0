#include "game/vocals/lane/Lyric.h"

#include <algorithm>

#include "engine/beatmatch/chart/VocalNote.h"
#include "engine/math/SongTime.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/text/RndText.h"
#include "game/hud/lane/LaneSettings.h"

String Lyric::Spell(std::string_view syllable, bool scrolling) {
  String text(syllable);
  const bool joins = text.ends_with('-') || text.ends_with('=');
  if (text.ends_with('=')) {
    text.back() = '-';
  } else if (joins && !scrolling) {
    text.pop_back();
  }
  return scrolling || !joins ? text + ' ' : text;
}

Lyric::Lyric(std::unique_ptr<RndText> text, std::span<const VocalNote> notes)
    : mText(std::move(text)),
      mStartTick(notes.front().tick),
      mEndTick(notes.back().EndTick()),
      mEndMs(notes.back().GetEndMs()),
      mPitched(!notes.front().unpitched) {}

Lyric::Lyric(Lyric&&) noexcept = default;

Lyric::~Lyric() = default;

float Lyric::Width() const { return mText->GetStringWidth(mText->Text()); }

float Lyric::EndPos() const { return mText->LocalXfm().v.x + Width(); }

void Lyric::AddSungKeys(const LyricColors& colors) {
  AddColorKey(static_cast<float>(mStartTick), colors.normal);
  AddColorKey(static_cast<float>(mStartTick), colors.now);
  AddColorKey(static_cast<float>(mEndTick), colors.now);
  AddColorKey(static_cast<float>(mEndTick), colors.past);
}

bool Lyric::Poll(float ms) {
  const float tick = MsToTick(ms);
  Vtn::Color color;
  mColors.AtFrame(tick, color);
  mAlphas.AtFrame(tick, color.a);
  mText->SetColor(color);
  mPositions.AtFrame(tick, mText->DirtyLocalXfm().v);
  if (mTube) mTube->SetPointsColor(0, mTube->NumPoints() - 1, color);
  return tick <= std::max({mPositions.LastFrame(), mColors.LastFrame(), mAlphas.LastFrame()});
}

std::unique_ptr<RndText> Lyric::TakeText() { return std::move(mText); }
