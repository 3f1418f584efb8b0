#pragma once

#include <memory>
#include <vector>

#include "engine/ui/UIPanel.h"
#include "game/band/songs/ContentMgr.h"

class FileLoader;
class RndMat;
class RndTex;

/// A picture that is read while the game runs, for the scene's material of that name or for a
/// material of its own. A TexLoadPanel owns it.
class DynamicTex {
 public:
  /// The empty `file` loads nothing.
  DynamicTex(std::string_view file, std::string_view name, bool ownMat);
  virtual ~DynamicTex();

  const String& Name() const { return mName; }
  /// Null unless it has its own.
  RndMat* Mat() const { return mMat.get(); }
  bool IsLoaded() const;
  /// Waits for the picture and puts it on its material, the first time.
  void Finalize(const UIPanel& panel);

 protected:
  void StartLoader(std::string_view file);

 private:
  String mName;
  std::unique_ptr<RndTex> mTex;
  std::unique_ptr<RndMat> mMat;
  std::unique_ptr<FileLoader> mLoader;
};

/// The album art of a song in a pack, which must be mounted first.
class DLCTex : public DynamicTex {
 public:
  DLCTex(Symbol song, std::string_view name, RndTex* placeholder, RndTex* failed);

  bool IsFinished() const { return mState == kFinished; }
  bool IsIn(std::string_view pack) const;
  void Poll(const UIPanel& panel);
  /// Gives up unless it has asked for its pack.
  void StartLoading();
  void Fail();

 private:
  enum State : int { kNew, kMounting, kReading, kFinished };

  Symbol mSong;
  State mState = kNew;
  ObjPtr<RndTex> mFailedTex;
};

/// A panel that fills materials with pictures read at run time, and keeps them until it unloads.
/// One that asks for album art needs (register_for_content TRUE) in its type.
class TexLoadPanel : public UIPanel, public ContentMgr::Callback {
 public:
  OBJ_CLASS_NAME("TexLoadPanel")

  ~TexLoadPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override { return TexturesLoaded() && UIPanel::IsLoaded(); }
  void FinishLoad() override;
  void Unload() override;
  void Poll() override;

  /// One that is added after the panel has loaded shows from the next FinalizeTextures.
  DynamicTex* AddTex(std::string_view file, std::string_view name, bool ownMat);
  /// These are fetched one at a time while the panel is up.
  DLCTex* AddDLCTex(Symbol song, std::string_view name, RndTex* placeholder, RndTex* failed);
  /// Null when it has none of that name.
  const DynamicTex* FindTex(std::string_view name) const;
  bool TexturesLoaded() const;
  void FinalizeTextures();

  void ContentMounted(const char* pack, const char* folder) override;
  void ContentFailed(const char* pack) override;

 private:
  DLCTex* NextDLCTex() const;

  std::vector<std::unique_ptr<DynamicTex>> mTexs;
};
