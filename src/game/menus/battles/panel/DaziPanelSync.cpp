// The panel's state as a stream: for the other machines of a session, and for its own snapshots.

#include "engine/math/SongTime.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/Timer.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/battles/panel/DaziPanel.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr uint32_t kSnapshotParts = DaziPanel::kSyncDetails | DaziPanel::kSyncResults;
constexpr int64_t kSnapshotLifetimeMs = 60'000;

}  // namespace

bool DaziPanel::HasSyncPermission() const {
  return !TheNetSession->IsLocal() && TheSessionMgr->IsLeaderLocal() && TheNetSync->IsEnabled();
}

void DaziPanel::Mirror(uint32_t part) {
  if (!HasSyncPermission()) return;
  mHeldParts |= part;
  SetSyncDirty(part);
}

void DaziPanel::SyncSave(BinStream& out, uint32_t mask) const { WriteParts(out, mHeldParts, mask); }

void DaziPanel::WriteParts(BinStream& out, uint32_t held, uint32_t mask) const {
  const uint32_t parts = held & mask;
  out << held;
  if (parts & kSyncIdentity) out << mBattleID << mBandID;
  if (parts & kSyncDetails) out << mDetails;
  if (parts & kSyncResults) {
    out << mBandResults << mBandInfo << mFriendsResults << SecondsSinceDetails();
  }
  if (parts & (kSyncResults | kSyncOverallPage)) out << mOverallResults;
  if (parts & kSyncPlay) out << mPlayResponse;
  if (parts & kSyncProfile) {
    out << mBookmark.firstShowing << mBookmark.selected << (mProfile != nullptr);
    if (mProfile) mProfile->Save(out);
  }
}

void DaziPanel::SyncLoad(BinStream& in, uint32_t mask) {
  in >> mHeldParts;
  const uint32_t parts = mHeldParts & mask;
  if (parts & kSyncIdentity) in >> mBattleID >> mBandID;
  if (parts & kSyncDetails) in >> mDetails;
  if (parts & kSyncResults) {
    in >> mBandResults >> mBandInfo >> mFriendsResults;
    in.Get<int32_t>();  // The age of the sender's details. Those here have their own.
  }
  if (parts & (kSyncResults | kSyncOverallPage)) in >> mOverallResults;
  if (parts & kSyncPlay) in >> mPlayResponse;
  if (parts & kSyncProfile) {
    in >> mBookmark.firstShowing >> mBookmark.selected;
    SetProfile(in.Get<bool>() ? std::make_unique<RemoteDuviData>() : nullptr);
    if (mProfile) mProfile->Load(in);
  }
}

void DaziPanel::OnSynchronized(uint32_t mask) {
  const uint32_t parts = mHeldParts & mask;
  TourDuvi* band = TourBand();
  if ((parts & kSyncIdentity) && band && band->Guid() == mBandID) mBand = band;
  if (parts & kSyncDetails) mDetailsReceived = true;
  // Its rows may come before the details, and are not sent again.
  if (parts & (kSyncResults | kSyncOverallPage)) UpdateOverall();
  if (parts & kSyncResults) {
    mResultsReceived = true;
    ClientSynchronizeDetails();
  }
  if ((parts & kSyncPlay) && mPlayResponse.CanPlay()) PrepareEvent();
  if (parts & kSyncProfile) TellScript(Message("client_goto_profile_screen", mProfile));
}

void DaziPanel::ClientSynchronizeDetails() {
  if (!mDetailsReceived) return;
  SetProgress(mResultsReceived ? DaziNetDone : DaziNetClientWaitingForHost);
  if (!mResultsReceived) return;
  ProcessSetList();
  UpdateDetails();
}

void DaziPanel::SetProfile(std::unique_ptr<RemoteDuviData> own) {
  mMirroredProfile = std::move(own);
  mProfile = mMirroredProfile.get();
}

int32_t DaziPanel::SecondsSinceDetails() const {
  return TruncateToInt((SystemMs() - mDetailsMs) / kMsPerSecond);
}

void DaziPanel::StoreSnapshot() {
  const bool hasDetails =
      mProgress != DaziNetClientDetailsState && mProgress != DaziNetDetailsState;
  if (!hasDetails || mRequestFailed) return;
  const bool complete = mProgress == DaziNetDone && !mDetailsReceived && !mResultsReceived &&
                        mBandResults.IsUpdated() && mFriendsResults.IsUpdated();
  MemStream snapshot;
  WriteParts(snapshot, kSnapshotParts, kSnapshotParts);
  mCache[mBattleID] = {mBandID, mResultsMs, mDetailsMs, !complete, snapshot.TakeBytes()};
}

DaziPanel::Snapshot DaziPanel::RestoreSnapshot() {
  if (!HasOrbhallPermission() || !mCache.contains(mBattleID)) return Snapshot::kNone;
  DaziResultsCache entry = std::move(mCache.extract(mBattleID).mapped());

  const uint32_t held = mHeldParts;
  MemStream snapshot(std::move(entry.snapshot));
  SyncLoad(snapshot, kSnapshotParts);
  mHeldParts = (mHeldParts | held) & ~kSyncDetails;
  mDetailsMs = entry.detailsMs;
  mResultsMs = entry.resultsMs;

  const bool young = SystemMs() - entry.resultsMs < kSnapshotLifetimeMs;
  return entry.band == mBandID && young && !entry.stale ? Snapshot::kFresh : Snapshot::kStale;
}

void DaziPanel::InvalidateBattleCache() {
  mCache.clear();
  mBookmark = {};
}
