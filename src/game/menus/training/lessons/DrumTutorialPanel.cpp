#include "game/menus/training/lessons/DrumTutorialPanel.h"

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "game/play/song/SongDB.h"

DrumTutorialPanel* TheDrumTutorialPanel = nullptr;

DrumTutorialPanel::DrumTutorialPanel() : TutorialPanel("tutorials_drums_main_panel") {
  TheDrumTutorialPanel = this;
}

DrumTutorialPanel::~DrumTutorialPanel() {
  if (TheDrumTutorialPanel == this) TheDrumTutorialPanel = nullptr;
}

DataNode DrumTutorialPanel::Handle(DataArray* msg, bool warn) {
  using Self = DrumTutorialPanel;
  static const MessageTable<Self> kMessages{
      {"add_drum_hit_callback",
       [](Self& self, std::optional<Vtn::Object*> listener) {
         if (listener && *listener) self.mHitListeners.push_back(*listener);
       }},
      {"remove_drum_hit_callback",
       [](Self& self, Vtn::Object* listener) { self.mHitListeners.remove(listener); }},
      {"get_16th", &Self::Get16th},
  };
  return kMessages.Dispatch<TutorialPanel>(*this, msg, warn);
}

void DrumTutorialPanel::Enter() {
  SetSFXVolume(kSilentDb);
  TutorialPanel::Enter();
}

void DrumTutorialPanel::Exit() {
  TutorialPanel::Exit();
  SetSFXVolume(0);
  mHitListeners.clear();
}

bool DrumTutorialPanel::Swing(int slot, bool, bool, bool) {
  if (slot < 0 || Paused()) return false;
  // A listener may change the list, or delete another.
  ObjPtrList<Vtn::Object> untold = mHitListeners;
  while (!untold.empty()) {
    Vtn::Object* listener = untold.front();
    untold.pop_front();
    listener->Handle(Message("drum_hit", slot), false);
  }
  return true;
}

int DrumTutorialPanel::Get16th() const {
  constexpr int kPerBeat = 4;
  if (!TheSongDB) return 0;
  const MBT place = TheSongDB->GetMBT(TruncateToInt(TheTaskMgr->GetSongPos().totalTick));
  return place.beat * kPerBeat + place.tick / (kTicksPerBeat / kPerBeat);
}
