#include "game/hud/meters/EndingBonus.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/text/RndText.h"
#include "engine/system/Locale.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr float kIconSpacing = 1.5f;
/// Time for the last results of a coda to come in from other consoles.
constexpr float kVerdictSeconds = 2;

}  // namespace

DataNode EndingBonus::Handle(DataArray* msg, bool warn) {
  static const MessageTable<EndingBonus> kMessages{
      {"coda_end_script", &EndingBonus::OnCodaEndScript},
      {"start", &EndingBonus::Start},
      {"reset", &EndingBonus::OnReset},
      {"success", &EndingBonus::Success},
      {"coda_end", &EndingBonus::CodaEnd},
      {"set_score", &EndingBonus::SetScore},
      {"unison_start", &EndingBonus::UnisonStart},
      {"unison_end", &EndingBonus::UnisonEnd},
      {"unison_succeed", &EndingBonus::UnisonSucceed},
  };
  return kMessages.Dispatch<RndDir>(*this, msg, warn);
}

bool EndingBonus::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<EndingBonus> kProperties{{"score", &EndingBonus::mScore}};
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void EndingBonus::Reset() {
  // The last attempt's verdict must not show in this one.
  Cancel(mCodaEndTask);
  mParts.Fire("reset.trig");
  mDisabled.fill(mParts.ModeFlag("is_practice"));
  for (TrackInstrument instrument : kTrackInstruments) {
    mIconLabels[instrument] =
        mParts.Find<UILabel>(MakeString("%s.lbl", kTrackInstrumentNames[instrument]));
  }
  mUnisonActive = false;
}

/// Sets up a whole band, to look at the scene on its own.
void EndingBonus::OnReset() {
  mTrackOrder = {kInstGuitar, kInstDrum, kInstVocals, kInstBass};
  Reset();
  SetIconText(kInstGuitar, "G");
  SetIconText(kInstDrum, "D");
  SetIconText(kInstBass, "B");
  SetIconText(kInstVocals, "V");
}

// The row of icons

void EndingBonus::SetIconText(TrackInstrument instrument, std::string_view text) {
  if (UILabel* label = mIconLabels[instrument]) label->SetLocalized(text);
}

void EndingBonus::HideIcons() {
  for (UILabel* label : mIconLabels) {
    if (label) label->SetShowing(false);
  }
}

void EndingBonus::SetIconOrder(bool includeVocals) {
  HideIcons();
  std::vector<TrackInstrument> row = mTrackOrder;
  std::erase_if(row, [&](TrackInstrument instrument) {
    return mDisabled[instrument] || (instrument == kInstVocals && !includeVocals);
  });
  if (row.size() < 2) return;
  for (size_t i = 0; i < row.size(); ++i) {
    UILabel* label = mIconLabels[row[i]];
    if (!label) continue;
    label->SetShowing(true);
    label->SetLocalPos({kIconSpacing * (i - (row.size() - 1) / 2.0f), 0, 0});
  }
}

void EndingBonus::PlayerSuccess(TrackInstrument instrument) {
  if (instrument < 0 || instrument >= kNumTrackInstruments) return;
  const String name = MakeString("%s.anim", kTrackInstrumentNames[instrument]);
  if (auto* anim = mParts.Find<RndAnimatable>(name)) anim->Animate(0, false, 0);
}

// The coda

void EndingBonus::Start() {
  mParts.Fire("reset.trig");
  mSuccess = false;
  mParts.Fire("start.trig");
  SetupEnding();
  ShowScore(0);
  mUnisonActive = false;
}

void EndingBonus::SetupEnding() {
  HideIcons();
  if (mParts.ModeFlag("is_duvi_arrangement")) SetIconOrder(true);
  const auto shows = [](const UILabel* label) { return label && label->Showing(); };
  if (auto* tray = mParts.Find<RndDrawable>("tray.mesh")) {
    tray->SetShowing(std::ranges::any_of(mIconLabels, shows));
  }
}

void EndingBonus::SetScore(int score) {
  if (!mSuccess && score != mScore) ShowScore(score);
}

void EndingBonus::ShowScore(int score) {
  mScore = score;
  if (auto* text = mParts.Find<RndText>("score.txt")) text->SetText(LocalizeSeparatedInt(score));
}

/// Each member of the band reports it.
void EndingBonus::Success() {
  if (!std::exchange(mSuccess, true)) mParts.Fire("success.trig");
}

void EndingBonus::CodaEnd() {
  Cancel(mCodaEndTask);
  mCodaEndTask = SendLater(this, Message("coda_end_script"), kVerdictSeconds);
}

void EndingBonus::OnCodaEndScript() {
  if (!mSuccess) mParts.Fire("failure.trig");
}

// Unison phrases

void EndingBonus::UnisonStart() {
  if (mUnisonActive) return;
  mParts.Fire("reset.trig");
  mParts.Fire("unison_start.trig");
  SetupUnison();
  mUnisonActive = true;
}

void EndingBonus::UnisonEnd() {
  if (std::exchange(mUnisonActive, false)) mParts.Fire("unison_end.trig");
}

void EndingBonus::UnisonSucceed() {
  mParts.Fire("unison_succeed.trig");
  mUnisonActive = false;
}
