#pragma once

#include <memory>
#include <vector>

#include "engine/obj/MsgSource.h"

class NetSearchResult;
class SearchSettings;
struct InviteAcceptedMsg;

/// Looks for sessions to join and announces "search_finished". It also looks up the session of an
/// invitation that a player has accepted, and announces "invite_accepted". Owned by Net; scripts
/// know it as "session_searcher".
class SessionSearcher : public MsgSource {
 public:
  static constexpr char kSearchFinished[] = "search_finished";

  static std::unique_ptr<SessionSearcher> New();
  ~SessionSearcher() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  virtual void Poll() = 0;

  /// Destroys the results of the last search.
  virtual void StartSearching(int player, const SearchSettings& settings);
  virtual void StopSearching();
  bool IsSearching() const { return mSearching; }

  void UpdateSearchList(std::unique_ptr<NetSearchResult> result);
  /// The fullest session first; null after the last.
  NetSearchResult* GetNextResult();

  /// Makes the one result that every invitation is read into. It needs the game's data.
  void AllocateNetSearchResults();
  NetSearchResult* GetLastInviteResult() const { return mInviteResult.get(); }

 protected:
  SessionSearcher();

  /// Whether the look-up has started.
  virtual bool OnMsg(const InviteAcceptedMsg& msg) = 0;

 private:
  std::unique_ptr<NetSearchResult> mInviteResult;
  bool mSearching = false;
  std::vector<std::unique_ptr<NetSearchResult>> mResults;
  size_t mNextResult = 0;
};
