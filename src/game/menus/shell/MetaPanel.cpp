#include "game/menus/shell/MetaPanel.h"

#include <algorithm>
#include <limits>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/MetaMusic.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/profile/ModifierMgr.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/menus/bandselect/DuviManagement.h"
#include "game/menus/charselect/CharDataProvider.h"
#include "game/menus/outfits/Shop.h"
#include "game/menus/songselect/SongPreview.h"
#include "game/menus/sync/MetaMessages.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr char kMusicFader[] = "background_music_level.fade";

const DataArray* MusicTracks() { return SystemConfig("synth", "metamusic", "music"); }

}  // namespace

MetaPanel::MetaPanel()
    : mModifiers(std::make_unique<ModifierMgr>()),
      mTour(std::make_unique<Tour>(SystemConfig("tour"), *TheSongMgr)),
      mBandLists(std::make_unique<DuviManagementLists>()),
      mCharList(std::make_unique<CharDataProvider>()),
      mShop(std::make_unique<Shop>()) {
  const DataArray* sfx = SystemConfig("synth", "metamusic", "background_sfx");
  sfx->FindData("sequence", mSfxName);
  sfx->FindData("min_delay_sec", mMinSfxDelay);
  sfx->FindData("max_delay_sec", mMaxSfxDelay);
}

MetaPanel::~MetaPanel() = default;

DataNode MetaPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MetaPanel> kMessages{
      {"meta_music", &MetaPanel::GetMetaMusic},
      {"send_back_sound_msg_to_all", &MetaPanel::OnSendBackSoundMsgToAll},
      {"delete_meta_music", [](MetaPanel& self) { self.mDeleteMusicPending = true; }},
      {"reload_meta_music", &MetaPanel::ReloadMusic},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void MetaPanel::OnSendBackSoundMsgToAll() { TheNetSession->SendMsgToAll(TriggerBackSoundMsg()); }

void MetaPanel::Load() {
  UIPanel::Load();
  mMusic = std::make_unique<MetaMusic>();
  LoadMusic();
  SongPreview::Init();
  mBank.LoadFile(FilePath(FileRoot(), SystemConfig("sound", "banks")->Find<String>("meta")), true);
}

void MetaPanel::LoadMusic() {
  const DataArray* tracks = MusicTracks();
  mHasTrack = tracks->Size() > 1;
  if (!mHasTrack) return;
  mMusic->Load(MakeString("sfx/streams/%s", tracks->Str(PickLoopIndex(tracks->Size()))), true);
}

void MetaPanel::ReloadMusic() {
  if (mMusic && !mMusic->Loaded()) LoadMusic();
}

int MetaPanel::PickLoopIndex(int count) {
  int pick = RandomInt(1, count);
  if (count - 1 <= std::ssize(mRecentLoops)) return pick;
  while (std::ranges::count(mRecentLoops, pick) > 0) pick = RandomInt(1, count);
  mRecentLoops[mNextRecentLoop] = pick;
  mNextRecentLoop = (mNextRecentLoop + 1) % mRecentLoops.size();
  return pick;
}

bool MetaPanel::IsLoaded() {
  if (!UIPanel::IsLoaded() || !mMusic || !mBank.IsLoaded()) return false;
  mMusic->Poll();
  return !mHasTrack || mMusic->Loaded();
}

void MetaPanel::FinishLoad() {
  UIPanel::FinishLoad();
  mBank.Finish();
  if (!mMusic) return;
  if (Fader* level = MusicLevel()) {
    mMusic->AddFader(level);
  } else {
    Warn("No sound bank has %s", kMusicFader);
  }
}

Fader* MetaPanel::MusicLevel() { return TheSynth->Find<Fader>(kMusicFader); }

void MetaPanel::Unload() {
  UIPanel::Unload();
  mNextSfxTime = std::numeric_limits<float>::max();
  mMusic.reset();
  SongPreview::Terminate();
  mBank.Reset();
}

void MetaPanel::Enter() {
  UIPanel::Enter();
  TheTaskMgr->SetSeconds(TheTaskMgr->UISeconds(), true);
  CalcSfxPlayTime();  // Not before, as the clock may have started again since the panel loaded.
}

void MetaPanel::Exit() {
  UIPanel::Exit();
  if (mMusic) mMusic->Stop();
}

bool MetaPanel::Exiting() {
  return (mMusic && mMusic->IsPlaying() && mMusic->IsFading()) || UIPanel::Exiting();
}

void MetaPanel::Poll() {
  UIPanel::Poll();
  if (!mMusic) return;
  mMusic->Poll();
  TheSongPreview->Poll();
  TheSessionMgr->Poll();
  PollBackgroundSfx();
  if (mDeleteMusicPending && !mMusic->IsFading()) {
    mMusic->DeleteMusic();
    mDeleteMusicPending = false;
  }
  TheTaskMgr->SetSeconds(TheTaskMgr->UISeconds(), false);
  UpdatePostProc();
}

void MetaPanel::PollBackgroundSfx() {
  if (TheTaskMgr->UISeconds() < mNextSfxTime) return;
  if (mMusic && mMusic->IsPlaying()) TheSynth->Play(mSfxName);
  CalcSfxPlayTime();
}

void MetaPanel::CalcSfxPlayTime() {
  mNextSfxTime = TheTaskMgr->UISeconds() + RandomFloat(mMinSfxDelay, mMaxSfxDelay);
}

void MetaPanel::UpdatePostProc() {
  static const Symbol kPostProcess("postprocess");
  RndPostProc* chosen = nullptr;
  if (const UIScreen* screen = TheUI->BottomScreen()) {
    for (const UIPanel* panel : screen->Panels()) {
      const PanelDir* scene = panel->LoadedDir();
      const std::optional<DataNode> value =
          scene ? scene->FindProperty(kPostProcess) : std::nullopt;
      if (!value || value->Type() != kDataObject) continue;
      if (auto* postProc = value->Obj<RndPostProc>()) chosen = postProc;
    }
  }
  chosen ? chosen->Select() : RndPostProc::Reset();
}
