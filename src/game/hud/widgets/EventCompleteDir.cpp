#include "game/hud/widgets/EventCompleteDir.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/hud/widgets/DuviList.h"

namespace {

constexpr int32_t kRevision = 4;

}  // namespace

EventCompleteDir::EventCompleteDir() = default;

EventCompleteDir::~EventCompleteDir() = default;

DataNode EventCompleteDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<EventCompleteDir> kMessages{
      {"add_item", &EventCompleteDir::OnAddItem},
      {"set_moment",
       [](EventCompleteDir& self, Symbol name, const String& text, int end, Sequence* sfx,
          bool success) { self.SetMoment(name, text, end, sfx, success); }},
      {"play", &EventCompleteDir::Play},
      {"skip", &EventCompleteDir::Skip},
  };
  return kMessages.Dispatch<PanelDir>(*this, msg, warn);
}

bool EventCompleteDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<EventCompleteDir> kProperties{
      {"items", &EventCompleteDir::mItems},
      {"enabled", &EventCompleteDir::mEnabled},
      {"initial_delay", &EventCompleteDir::mInitialDelay},
      {"anim_time", &EventCompleteDir::PaceOf<&Item::Pace::anim>},
      {"count_time", &EventCompleteDir::PaceOf<&Item::Pace::count>},
      {"moment_time", &EventCompleteDir::PaceOf<&Item::Pace::moment>},
      {"challenge_list", &EventCompleteDir::mChallengeList},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void EventCompleteDir::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  const auto* source = dynamic_cast<const EventCompleteDir*>(from);
  if (!source) return;
  mItems = source->mItems;
  mInitialDelay = source->mInitialDelay;
  mPace = source->mPace;
  mChallengeList = source->mChallengeList;
}

void EventCompleteDir::Save(BinStream& out) {
  out << kRevision;
  PanelDir::Save(out);
  out << static_cast<int32_t>(mItems.size());
  for (const Item& item : mItems) item.Save(out);
  out << mEnabled << mInitialDelay << mPace.anim << mPace.count << mPace.moment << mChallengeList;
}

void EventCompleteDir::PreLoad(BinStream& in) {
  in >> mLoadRev;
  PanelDir::PreLoad(in);
}

void EventCompleteDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  PanelDir::PostLoad(in);
  mItems.resize(in.ReadCount());
  for (Item& item : mItems) item.Load(in, rev);
  if (rev >= 2) in.Get<bool>();
  mEnabled = true;
  in >> mInitialDelay >> mPace.anim >> mPace.count;
  if (rev >= 1) in >> mPace.moment;
  in >> mChallengeList;
}

bool EventCompleteDir::OnAddItem(const String& iconText, const String& text, Sequence* sfx,
                                 std::optional<int> start, std::optional<int> end) {
  AddItem(iconText, text, sfx, start.value_or(Item::kNoCount), end.value_or(Item::kNoCount));
  return true;
}

void EventCompleteDir::AddItem(std::string_view iconText, std::string_view text, Sequence* sfx,
                               int start, int end) {
  const auto item = std::ranges::find_if_not(mItems, &Item::Active);
  if (item != mItems.end()) item->Fill(iconText, text, sfx, start, end);
}

void EventCompleteDir::SetMoment(Symbol name, std::string_view text, int end, Sequence* sfx,
                                 bool success) {
  const auto item = std::ranges::find_if(mItems.rbegin(), mItems.rend(), &Item::Active);
  if (item != mItems.rend()) item->SetMoment(name, text, end, sfx, success);
}

void EventCompleteDir::Play() {
  const float now = TheTaskMgr->UISeconds();
  float start = now + mInitialDelay;
  for (Item& item : mItems) {
    if (!item.Active()) continue;
    item.Stage(now, start, mPace);
    start = item.EndTime();
  }
  if (!mChallengeList) return;
  mListAnimPending = mAutoScrollPending = true;
  mChallengeList->SetSelected(0);
  mChallengeList->StopAutoScroll();
}

void EventCompleteDir::Poll() {
  PanelDir::Poll();
  if (!mEnabled) return;
  const float now = TheTaskMgr->UISeconds();
  bool rowsDone = true;
  for (Item& item : mItems) {
    item.Poll(now, mPace);
    if (item.EndTime() > now) rowsDone = false;
  }
  if (mChallengeList) PollList(rowsDone);
}

// The list shows a frame after its animation starts, when its rows have taken their first pose.
void EventCompleteDir::PollList(bool rowsDone) {
  mChallengeList->SetShowing(rowsDone && !mListAnimPending);
  if (!rowsDone) return;
  if (mListAnimPending) {
    mChallengeList->AnimateElements(false);
    mListAnimPending = false;
  } else if (mAutoScrollPending && !mChallengeList->IsAnimatingElements()) {
    mChallengeList->AutoScroll();
    mAutoScrollPending = false;
  }
}

bool EventCompleteDir::Skip() {
  bool skipped = false;
  for (Item& item : mItems) {
    if (!item.Active()) continue;
    if (item.EndTime() >= TheTaskMgr->UISeconds()) skipped = true;
    item.Skip();
  }
  if (mChallengeList && SkipList()) skipped = true;
  return skipped;
}

bool EventCompleteDir::SkipList() {
  const bool animating = mChallengeList->IsAnimatingElements();
  mChallengeList->SkipAnimateElements();
  mListAnimPending = mAutoScrollPending = false;
  if (!mChallengeList->IsAutoScrolling()) mChallengeList->AutoScroll();
  return animating;
}
