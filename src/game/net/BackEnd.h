#pragma once

// What the network layer needs of the online service. Net owns the implementations.

#include "engine/obj/MsgSource.h"

class NetSearchResult;
class SearchSettings;

/// The login to the online service.
class Server : public MsgSource {
 public:
  virtual void Poll() = 0;
  virtual bool IsConnected() const = 0;
  virtual void Logout() = 0;
};

/// Looks for sessions to join, and announces "search_finished".
class SessionSearcher : public MsgSource {
 public:
  virtual void Poll() = 0;
  virtual void StartSearching(int player, const SearchSettings& settings) = 0;
  virtual void StopSearching() = 0;
  virtual bool IsSearching() const = 0;
  /// Null after the last. The searcher keeps the result.
  virtual NetSearchResult* GetNextResult() = 0;
};
