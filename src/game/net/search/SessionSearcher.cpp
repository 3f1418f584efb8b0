#include "game/net/search/SessionSearcher.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "game/net/search/NetSearchResult.h"

SessionSearcher::SessionSearcher() {
  SetName("session_searcher", ObjectDir::sMainDir);
  ThePlatformMgr->AddSink(this, InviteAcceptedMsg::kType);
}

SessionSearcher::~SessionSearcher() = default;

DataNode SessionSearcher::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SessionSearcher> kMessages{
      {"stop_searching", &SessionSearcher::StopSearching},
      {"get_next_result", &SessionSearcher::GetNextResult},
      {"get_last_invite_result", &SessionSearcher::GetLastInviteResult},
      {InviteAcceptedMsg::kType, &SessionSearcher::OnMsg},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void SessionSearcher::StartSearching(int, const SearchSettings&) {
  mResults.clear();
  mSearching = true;
}

void SessionSearcher::StopSearching() {
  mSearching = false;
  mNextResult = 0;
  std::ranges::stable_sort(mResults, {}, &NetSearchResult::NumOpenSlots);
  Export(Message(kSearchFinished));
}

void SessionSearcher::UpdateSearchList(std::unique_ptr<NetSearchResult> result) {
  mResults.push_back(std::move(result));
}

NetSearchResult* SessionSearcher::GetNextResult() {
  return mNextResult < mResults.size() ? mResults[mNextResult++].get() : nullptr;
}

void SessionSearcher::AllocateNetSearchResults() { mInviteResult = NetSearchResult::New(); }
