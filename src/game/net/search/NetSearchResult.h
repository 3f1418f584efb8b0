#pragma once

#include <memory>

#include "engine/obj/Object.h"
#include "game/net/session/MatchmakingSettings.h"
#include "game/net/session/SessionData.h"

namespace Dideze {
struct Gathering;
struct VeltranoGathering;
}  // namespace Dideze

/// A session as a search sees it. Its host leaves one in its gathering; the searcher owns those
/// that it has found.
class NetSearchResult : public Vtn::Object {
 public:
  explicit NetSearchResult(const SessionData& data) : mSessionData(data) {}
  /// Describes the session here, under that name.
  static std::unique_ptr<NetSearchResult> New(const SessionData& data = {});

  DataNode Handle(DataArray* msg, bool warn) override;
  void Save(BinStream& out) const;
  void Load(BinStream& in) override;

  void WriteTo(Dideze::VeltranoGathering& gathering) const;
  /// False, with nothing changed, unless that is a gathering of the game's with a whole snapshot.
  bool ReadFrom(const Dideze::Gathering* gathering);

  const SessionData& Data() const { return mSessionData; }
  const MatchmakingSettings& Settings() const { return mSettings; }
  int NumOpenSlots() const { return mOpenSlots; }
  /// The settings do not count.
  bool Equals(const NetSearchResult& other) const;

 private:
  SessionData mSessionData;
  MatchmakingSettings mSettings;
  int mOpenSlots = 0;
  String mText;
};
