#include "game/menus/overlays/PassiveMessagesPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UILabel.h"

namespace {

constexpr size_t kMaxWaiting = 4;
constexpr float kFramesPerMs = 0.03f;

bool IsInSong() {
  UIPanel* game = ObjectDir::sMainDir->Find<UIPanel>("game", false);
  return game && TheUI->CurrentScreen() && TheUI->CurrentScreen()->HasPanel(game);
}

}  // namespace

DataNode PassiveMessagesPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PassiveMessagesPanel> kMessages{
      {"queue_message", &PassiveMessagesPanel::QueueMessage},
      {"setup_msg", &PassiveMessagesPanel::SetupMessage},
  };
  DataNode result = kMessages.Dispatch<UIPanel>(*this, msg, false);
  if (result.IsUnhandled()) result = mMessenger.Handle(msg, false);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

void PassiveMessagesPanel::SetTypeDef(DataArray* def) {
  UIPanel::SetTypeDef(def);
  if (def) def->FindData("msg_duration", mDurationMs);
}

void PassiveMessagesPanel::Enter() {
  UIPanel::Enter();
  mAppear = FindInScene<RndAnimatable>("appear.anim");
}

void PassiveMessagesPanel::Exit() {
  mAppear = nullptr;
  UIPanel::Exit();
}

void PassiveMessagesPanel::Poll() {
  if (mShown.Running()) PollShown();
  if (!mQueue.empty() && !mShown.Running() && !Exiting()) ShowNext();
  UIPanel::Poll();
  mMessenger.Poll();
}

// A transition may restart the UI clock under the animation, so it is held at its end from here.
void PassiveMessagesPanel::PollShown() {
  PlaceMessage();
  if (mShown.Ms() >= mDurationMs) {
    mShown.Stop();
    Exit();
  } else if (mAppear && mShown.Ms() * kFramesPerMs > mAppear->EndFrame() - mAppear->StartFrame()) {
    mAppear->SetFrame(mAppear->EndFrame(), 1);
  }
}

void PassiveMessagesPanel::ShowNext() {
  Handle(Message("setup_msg", mQueue.front()), true);
  mQueue.pop_front();
  mShown.Restart();
  Enter();
}

void PassiveMessagesPanel::QueueMessage(std::string_view text) {
  if (mQueue.size() < kMaxWaiting) mQueue.emplace_back(text);
}

void PassiveMessagesPanel::SetupMessage(std::string_view text) {
  PlaceMessage();
  if (auto* label = FindInScene<UILabel>("message.lbl", false)) label->SetLocalized(text);
}

// A song may begin or end under it.
void PassiveMessagesPanel::PlaceMessage() {
  if (auto* position = FindInScene<RndAnimatable>("message_pos.tnm", false)) {
    position->SetFrame(IsInSong() ? 1 : 0, 1);
  }
}
