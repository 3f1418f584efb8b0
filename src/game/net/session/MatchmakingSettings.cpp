#include "game/net/session/MatchmakingSettings.h"

#include <algorithm>

#include "game/net/session/NetSession.h"

void MatchmakingSettings::SetMode(Symbol mode, int id) {
  mMode = mode;
  mModeID = id;
}

int MatchmakingSettings::GetCustomValueByID(int id) const {
  const auto found = std::ranges::find(mCustom, id, &CustomSetting::id);
  return found == mCustom.end() ? -1 : found->value;
}

void MatchmakingSettings::Save(BinStream& out) const {
  out << mMode << mModeID << mRanked << net_payload::ByteCounted(mCustom);
}

void MatchmakingSettings::Load(BinStream& in) {
  in >> mMode >> mModeID >> mRanked >> net_payload::ByteCounted(mCustom);
}

SessionSettings::SessionSettings(NetSession& session)
    : Synchronizable("sessionsettings"), mSession(session) {}

void SessionSettings::Clear() {
  MatchmakingSettings::SetMode(Mode(), -1);
  ClearCustomSettings();
  mPublic = false;
}

void SessionSettings::SetMode(Symbol mode, int id) {
  if (mode != Mode()) SetSyncDirty(kSyncAll);
  MatchmakingSettings::SetMode(mode, id);
}

void SessionSettings::SetRanked(bool ranked) {
  if (ranked != IsRanked()) SetSyncDirty(kSyncAll);
  MatchmakingSettings::SetRanked(ranked);
}

void SessionSettings::AddCustomSetting(int id, int value) {
  SetSyncDirty(kSyncAll);
  MatchmakingSettings::AddCustomSetting(id, value);
}

void SessionSettings::SetPublic(bool isPublic) {
  if (isPublic != mPublic) SetSyncDirty(kSyncAll);
  mPublic = isPublic;
  mSession.OnSetPublic(isPublic);
}

void SessionSettings::SyncSave(BinStream& out, uint32_t) const {
  Save(out);
  out << mPublic;
}

void SessionSettings::SyncLoad(BinStream& in, uint32_t) {
  Load(in);
  in >> mPublic;
}

bool SessionSettings::HasSyncPermission() const { return mSession.Disabled() || mSession.IsHost(); }

void SessionSettings::OnSynchronizing(uint32_t) {
  if (!mSession.Disabled()) mSession.UpdateSettings();
}

void SessionSettings::OnSynchronized(uint32_t) { mSession.Handle(SettingsChangedMsg(), false); }

SearchSettings::SearchSettings(int modeID, bool ranked, SearchType type) : mSearchType(type) {
  MatchmakingSettings::SetMode({}, modeID);
  MatchmakingSettings::SetRanked(ranked);
}
