#include "game/menus/panels/MoviePanel.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/Message.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/system/MakeString.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"

void MoviePanel::SetTypeDef(DataArray* def) {
  UIPanel::SetTypeDef(def);
  if (!def) return;
  def->FindData("preload", mPreload);
  def->FindData("audio", mAudio);
  def->FindData("loop", mLoop);
}

void MoviePanel::Load() {
  UIPanel::Load();
  const DataArray* set = SystemConfig("videos", Property("videos").ForceSym());
  const DataArray* files = set->FindArray("files");
  mFiles.clear();
  for (int i = 1; i < files->Size(); ++i) mFiles.emplace_back(files->Str(i));
  mFillWidth = set->FindOr("fill_width", false);
  mMovie.SetAnamorphic(set->FindOr("anamorphic", false));
  if (mPreload) ChooseMovie();
}

void MoviePanel::Unload() {
  UIPanel::Unload();
  if (mPreload) mMovie.End();
}

void MoviePanel::Enter() {
  UIPanel::Enter();
  if (!mPreload) ChooseMovie();
}

void MoviePanel::Exit() {
  UIPanel::Exit();
  if (!mPreload) mMovie.End();
}

void MoviePanel::Poll() {
  if (!IsRunning() || mMovie.Poll() || TheUI->InTransition()) return;
  if (HandleType(Message("movie_done")).IsUnhandled()) PlayMovie();
}

void MoviePanel::Draw() {
  if (IsRunning()) mMovie.Draw();
}

void MoviePanel::ChooseMovie() {
  mCurrent.clear();
  if (mFiles.empty()) return;
  std::vector<String> fresh = mFiles;
  std::erase_if(fresh, [this](const String& file) { return std::ranges::count(mRecent, file); });
  if (fresh.empty()) fresh = mFiles;
  mCurrent = RandomElement(fresh);

  mRecent.push_back(mCurrent);
  if (mRecent.size() >= mFiles.size()) {
    mRecent.erase(mRecent.begin(), mRecent.end() - std::ssize(mFiles) / 2);
  }
  PlayMovie();
}

void MoviePanel::PlayMovie() {
  if (mCurrent.empty()) return;
  const auto* level = TheSynth->Find<Fader>("background_music_level.fade");
  mMovie.SetVolume(level ? level->GetVal() : 0);
  mMovie.Begin(MakeString("videos/%s", mCurrent), !mAudio, mLoop, mPreload, mFillWidth);
}
