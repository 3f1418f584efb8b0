#pragma once

#include <deque>
#include <vector>

#include "engine/rnd/movie/Movie.h"
#include "engine/ui/UIPanel.h"

/// Fills the screen with a movie from the set that its type names under "videos", and avoids those
/// that it has shown lately. It is as loud as the menus' music. At the end it asks its type
/// "movie_done", and unanswered starts again.
class MoviePanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("MoviePanel")

  void SetTypeDef(DataArray* def) override;

  using UIPanel::Load;
  void Load() override;
  void Unload() override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Draw() override;

  /// Empty until one has been chosen.
  const String& CurrentMovie() const { return mCurrent; }

 private:
  /// A preloaded movie runs for as long as the panel is loaded, and any other while it is up.
  bool IsRunning() const { return mPreload ? GetState() != kUnloaded : IsUp(); }
  void ChooseMovie();
  void PlayMovie();

  bool mPreload = false;
  bool mAudio = false;
  bool mLoop = false;
  bool mFillWidth = false;
  std::vector<String> mFiles;
  std::deque<String> mRecent;  ///< Oldest first.
  String mCurrent;
  Movie mMovie;
};
