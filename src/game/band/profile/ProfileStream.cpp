// A profile's section of the save file.

#include "engine/os/BinStream.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"

namespace {

constexpr int32_t kVersion = 15;

template <class Pointer>
void SaveEach(BinStream& out, const std::vector<Pointer>& list) {
  out << static_cast<int32_t>(list.size());
  for (const Pointer& entry : list) entry->Save(out);
}

/// Reads a count and then calls `read` that often, unless the stream fails first.
template <class Read>
void LoadEach(BinStream& in, Read read) {
  for (int left = in.ReadCount(sizeof(int32_t)); left > 0 && !in.Fail(); --left) read();
}

}  // namespace

void Profile::Save(BinStream& out) {
  SortDirtyRemoteBandsToFront();
  out << kVersion;
  SaveEach(out, mChars);
  SaveEach(out, mBands);
  SaveEach(out, mRemoteBands);
  out << mLessons << mSoloResults << static_cast<int32_t>(mBeats.size());
  for (const BeatData& beat : mBeats) out << beat.name << beat.number;
  out << std::vector(mModifiers.begin(), mModifiers.end()) << mSongs;

  out << mPendingBattle;
  out << mHighScores << mComebackTarget.has_value();
  if (mComebackTarget) out << *mComebackTarget;
  for (const DaziNewsCreds& news : mNews) out << news.band << news.timestamp << news.cookies;
  for (const auto& list : mReservedLists) out << list;
  out << mUploadFriendsToken;
  mOptions.Save(out);
  out << mServiceAccount;
  mChanged = false;
}

void Profile::Load(BinStream& in) {
  DeleteAll();
  const int version = in.Get<int32_t>();
  LoadCharsAndBands(in, version);
  LoadProgress(in, version);
  LoadOnlineState(in, version);
  if (version >= 13) mOptions.Load(in);
  mServiceAccount.clear();
  if (version >= 15) in >> mServiceAccount;
  if (in.Fail()) {
    DeleteAll();
    mHighScores = {};
    mPendingBattle.Clear();
    mNews = {};
    mReservedLists = {};
    mOptions = GameplayOptions();
  }
  mChanged = false;
}

void Profile::LoadCharsAndBands(BinStream& in, int version) {
  LoadEach(in, [&] { mChars.push_back(std::make_shared<TourCharLocal>(in)); });
  LoadEach(in, [&] { mBands.emplace_back(std::make_unique<TourDuviLocal>(in))->SetOwner(this); });
  if (version < 2) return;
  LoadEach(in, [&] { mRemoteBands.emplace_back(std::make_unique<RemoteDuviData>())->Load(in); });
}

void Profile::LoadProgress(BinStream& in, int version) {
  in >> mLessons;
  if (version <= 6) in.Skip(4 * sizeof(int32_t));
  if (version <= 9) in.Skip(2);
  in >> mSoloResults;
  if (version >= 1) LoadEach(in, [&] { mBeats.push_back({in.Get<Symbol>(), in.Get<int32_t>()}); });
  if (version >= 3) LoadEach(in, [&] { mModifiers.insert(in.Get<Symbol>()); });
  if (version >= 4) in >> mSongs;
  if (version >= 5) {
    in >> mPendingBattle;
  }
  if (version >= 6) in >> mHighScores;
}

void Profile::LoadOnlineState(BinStream& in, int version) {
  if (version >= 7 && in.Get<bool>()) in >> mComebackTarget.emplace();
  if (version == 8) in.Get<DateTime>();
  if (version < 9) return;
  for (DaziNewsCreds& news : mNews) {
    in >> news.band >> news.timestamp;
    if (version >= 14) in >> news.cookies;
  }
  if (version < 11) return;
  for (auto& list : mReservedLists) in >> list;
  if (version >= 12) in >> mUploadFriendsToken;
}
