#pragma once

#include <memory>
#include <optional>

#include "engine/synth/Fader.h"
#include "game/band/songs/ContentMgr.h"

class Stream;

/// Plays an excerpt of the highlighted song, faded in and out, with its parts on faders that
/// scripts can move. It never waits: a song is mounted and buffered over several frames. The panel
/// "meta" has it made while it is loaded, and polls it.
class SongPreview : public ContentMgr::Callback {
 public:
  enum State : int { kIdle, kMounting, kLoading, kPlaying, kFadingOut };

  /// Makes TheSongPreview and registers its script functions, which do nothing without it.
  static void Init();
  static void Terminate();

  SongPreview();
  ~SongPreview() override;

  /// The empty symbol stops it. A song that is playing fades out first.
  void Start(Symbol song);
  void Poll();
  State GetState() const { return mState; }
  Symbol Song() const { return mSong; }

  void ContentMounted(const char* pack, const char* folder) override;
  void ContentFailed(const char* pack) override;

 private:
  struct Excerpt {
    float startMs = 0;
    float endMs = 0;
  };

  template <Fader SongPreview::*kFader>
  static DataNode OnFade(DataArray* call);
  static DataNode OnSongPreview(DataArray* call);
  static DataNode OnForegroundInstrument(DataArray* call);

  void Mount();
  void PreparePreview();
  Excerpt ChooseExcerpt() const;
  void SetUpChannels(const DataArray& audio);
  Fader& ChannelFader(const DataArray& audio, int channel);
  void FadeIn();
  void FadeOut();
  void DropStream();
  void Abandon();

  float mAttenuationDb = 0;
  float mFadeTimeMs = 0;
  bool mLoopForever = false;

  Fader mMasterFader;
  Fader mFgFader;
  Fader mBgFader;
  Fader mCrowdFader;
  Fader mCrowdChannelsFader;
  Fader mVocalsFader;
  Symbol mFgInstrument;

  State mState = kIdle;
  Symbol mSong;
  bool mRestartPending = true;
  Symbol mContentName;  ///< What is being mounted.
  Excerpt mOverride;    ///< A script's choice; all zeros for none.
  float mEndMs = 0;
  std::unique_ptr<Stream> mStream;
};

/// Null while the front end is not loaded.
extern SongPreview* TheSongPreview;
