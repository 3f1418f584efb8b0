#include "game/menus/training/CreditsPanel.h"

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/synth/Fader.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataLoader.h"
#include "engine/ui/list/UIList.h"
#include "game/menus/shell/MetaPanel.h"

namespace {

constexpr char kFader[] = "fade";
constexpr float kFadeMs = 2000;

/// Which element of a kind of line a slot shows.
constexpr struct {
  const char* kind;
  const char* slot;
  int element;
} kTexts[] = {
    {"heading", "heading", 1},        {"heading2", "slot_heading", 1},
    {"title_name", "slot_left", 1},   {"title_name", "slot_right", 2},
    {"centered", "slot_centered", 1},
};

}  // namespace

CreditsPanel::CreditsPanel() = default;

CreditsPanel::~CreditsPanel() {
  if (IsUp()) gCreditsPanelLoaded = false;
}

DataNode CreditsPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CreditsPanel> kMessages{{ButtonDownMsg::kType, &CreditsPanel::OnMsg}};
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

// The buttons that would scroll the list never reach it.
DataNode CreditsPanel::OnMsg(const ButtonDownMsg& msg) {
  const JoypadAction action = msg.Action();
  const bool leaves = action == kActionConfirm || action == kActionCancel || action == kActionStart;
  return leaves ? DataNode::Unhandled() : 0;
}

void CreditsPanel::Load() {
  UIPanel::Load();
  const FilePath file(MakeString("ui/%s/locale_credits.dta", SystemLanguage()));
  mLoader = TheLoadMgr->AddLoader<DataLoader>(file, kLoadFront);
}

bool CreditsPanel::IsLoaded() { return UIPanel::IsLoaded() && (!mLoader || mLoader->IsLoaded()); }

void CreditsPanel::FinishLoad() {
  UIPanel::FinishLoad();
  if (mLoader) mCredits = mLoader->Data();
  mLoader.reset();
  mList = FindInScene<UIList>("credits.lst");
  if (mList) mList->SetProvider(this);
}

void CreditsPanel::Unload() {
  UIPanel::Unload();
  mLoader.reset();
  mCredits = nullptr;
  mMusic.reset();
}

void CreditsPanel::Enter() {
  gCreditsPanelLoaded = true;
  UIPanel::Enter();
  if (!mList || NumData() == 0) return;
  mList->SetSelected(0);
  mList->Poll();
  mList->Scroll(NumData() - 1);
}

void CreditsPanel::Exit() {
  gCreditsPanelLoaded = false;
  if (mMusic) mMusic->Faders().FindLocal(kFader)->DoFade(kSilentDb, kFadeMs);
  UIPanel::Exit();
}

bool CreditsPanel::Exiting() {
  return (mMusic && mMusic->Faders().FindLocal(kFader)->IsFading()) || UIPanel::Exiting();
}

void CreditsPanel::Poll() {
  UIPanel::Poll();
  if (!mMusic) {
    OpenMusic();
  } else if (!mMusic->IsPlaying() && mMusic->IsReady()) {
    mMusic->Play();
  }
}

void CreditsPanel::OpenMusic() {
  mMusic = TheSynth->NewStream("sfx/streams/credits");
  if (!mMusic) return;
  mMusic->SetVolume(SystemConfig("synth", "metamusic")->FindOr("volume", 0.0f));
  mMusic->SetJump(Stream::kStreamEnd, 0);
  mMusic->SetPan(0, -1);
  mMusic->SetPan(1, 1);
  mMusic->Faders().AddLocal(kFader);
  mMusic->Faders().Add(MetaPanel::MusicLevel());
}

int CreditsPanel::NumData() const { return mCredits ? mCredits->Size() : 0; }

Symbol CreditsPanel::KindOf(int line) const {
  const DataArrayPtr elements = mCredits->Array(line);
  return elements->Size() == 0 ? Symbol("blank") : elements->Sym(0);
}

String CreditsPanel::Text(int, int data, Symbol slot) const {
  const Symbol kind = KindOf(data);
  for (const auto& text : kTexts) {
    if (kind == text.kind && slot == text.slot) {
      return String(mCredits->Array(data)->Str(text.element));
    }
  }
  return {};
}

RndMat* CreditsPanel::Mat(int, int data, Symbol) const {
  return KindOf(data) == "image" ? FindInScene<RndMat>(mCredits->Array(data)->Str(1)) : nullptr;
}
