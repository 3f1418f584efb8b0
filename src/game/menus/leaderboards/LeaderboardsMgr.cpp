#include "game/menus/leaderboards/LeaderboardsMgr.h"

#include <algorithm>
#include <limits>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/leaderboards/LeaderboardCached.h"
#include "game/menus/leaderboards/LeaderboardLive.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/online/gateway/OrbhallGateway.h"

LeaderboardsMgr* TheLeaderboards = nullptr;

namespace {

constexpr int kNoLimit = std::numeric_limits<int>::max();

/// A board that does not exist is passed over.
bool IsComplete(const std::unique_ptr<Leaderboard>& board) {
  return !board || board->EnumComplete();
}

}  // namespace

void LeaderboardsMgr::Init() {
  TheLeaderboards = new LeaderboardsMgr;
  TheLeaderboards->SetName("leaderboards", ObjectDir::sMainDir);
}

void LeaderboardsMgr::Terminate() { delete std::exchange(TheLeaderboards, nullptr); }

LeaderboardsMgr::LeaderboardsMgr() { mLimits.fill(kNoLimit); }

LeaderboardsMgr::~LeaderboardsMgr() = default;

DataNode LeaderboardsMgr::Handle(DataArray* msg, bool warn) {
  using Self = LeaderboardsMgr;
  static const MessageTable<Self> kMessages{
      {"set_offline", [](Self& self, bool offline) { self.mOnline = !offline; }},
      {"get_offline", [](Self& self) { return !self.mOnline; }},
      {"set_type", [](Self& self, Type type) { self.mType = type; }},
      {"get_type", &Self::mType},
      {"set_track_type", [](Self& self, TrackType part) { self.mTrackType = part; }},
      {"get_track_type_char", &Self::GetTrackTypeChar},
      {"get_track_type_sym", &Self::GetTrackTypeSym},
      {"get_song_sym", &Self::GetSongSym},
      {"set_player_num", [](Self& self, int player) { self.mPlayerNum = player; }},
      {"set_duvi_from_tour", &Self::SetDuviFromTour},
      {"set_page_size", [](Self& self, int rows) { self.mPageSize = std::max(rows, 1); }},
      {"set_limits", &Self::SetSizeLimits},

      {"enumerate", &Self::Enumerate},
      {"enum_complete", &Self::EnumComplete},
      {"cancel_enumerate", &Self::CancelEnumerate},
      {"destroy", &Self::Destroy},
      {"clear_type", [](Self& self) { self.mAllBoard.reset(); }},
      {PlatformMgrOpCompleteMsg::kType, &Self::OnFriendsAnswered},

      {"show_data", &Self::ShowCurrentBoard},
      {"get_filter", &Self::mFilter},
      {"rotate_filter", &Self::RotateFilter},
      {"get_provider", &Self::GetCurrentBoard},
      {"num_data", &Self::NumData},
  };
  const DataNode result = kMessages.Dispatch<>(*this, msg, warn && !GetCurrentBoard());
  return result.IsUnhandled() && GetCurrentBoard() ? GetCurrentBoard()->Handle(msg, warn) : result;
}

// The current board

Leaderboard* LeaderboardsMgr::GetCurrentBoard() const {
  if (mFilter == kLocal) return mLocalBoard.get();
  return mFilter == kFriends && mAllBoard ? mFriendsBoard.get() : mAllBoard.get();
}

int LeaderboardsMgr::NumData() const {
  return GetCurrentBoard() ? GetCurrentBoard()->NumData() : 0;
}

String LeaderboardsMgr::Text(int showing, int data, Symbol slot) const {
  return GetCurrentBoard() ? GetCurrentBoard()->Text(showing, data, slot) : String();
}

RndMat* LeaderboardsMgr::Mat(int showing, int data, Symbol slot) const {
  return GetCurrentBoard() ? GetCurrentBoard()->Mat(showing, data, slot) : nullptr;
}

void LeaderboardsMgr::ShowCurrentBoard() const {
  if (GetCurrentBoard()) GetCurrentBoard()->ShowData();
}

void LeaderboardsMgr::RotateFilter() {
  if (!mOnline) return;
  const bool isLast = mFilter == (SkipsLocalFilter() ? kFriends : kLocal) || mFilter == kLocal;
  mFilter = isLast ? kAll : Filter{mFilter + 1};
  ShowCurrentBoard();
}

void LeaderboardsMgr::UpdateFilter() const {
  TheUI->Handle(Message("update_filter", mFilter), false);
}

void LeaderboardsMgr::HandleIOError() {
  TheUI->Handle(Message(ServerStatusChangedMsg::kType, Symbol("leaderboards_netwatcher_panel")),
                false);
}

int64_t LeaderboardsMgr::GetLowScore() const {
  const Leaderboard* board = mFilter == kLocal && mLocalBoard ? mLocalBoard.get() : mAllBoard.get();
  return board ? board->LowScore() : 0;
}

// What the boards are of

bool LeaderboardsMgr::IsCareer() const { return GetSongSym() == OrbhallGateway::kCareer; }

int LeaderboardsMgr::GetBoardLimit() const {
  switch (mType) {
    case kPlayerScore:
      return mLimits[IsCareer() ? kPlayerCareer : kPlayerSong];
    case kDuviFans:
      return mLimits[kFans];
    case kDuviScore:
      return mLimits[IsCareer() ? kDuviCareer : kDuviSong];
    case kReserved1:
    case kReserved2:
      return kNoLimit;
  }
  return 0;
}

void LeaderboardsMgr::SetSizeLimits(const DataArrayPtr& limits) {
  for (int i = 0; i < kNumLimits; ++i)
    mLimits[i] = limits->Size() < kNumLimits ? kNoLimit : limits->Int(i);
}

void LeaderboardsMgr::SetDuviFromTour() {
  const TourDuvi* band = TourBand();
  mBand = band ? band->Guid() : VtGuid();
}

Symbol LeaderboardsMgr::GetTrackTypeChar() const {
  if (mTrackType == kTrackNone) return {};
  return SystemConfig("tour", "track_icons")->Array(1)->FindArray(GetTrackTypeSym())->ForceSym(1);
}

EntityID LeaderboardsMgr::PlayerEntry() const {
  return EntityID::Player(TheNet->GetServer()->GetPlayerID(JoypadGetUsersPadNum(mPlayerNum)));
}

EntityID LeaderboardsMgr::OwnEntry() const {
  return mType == kPlayerScore ? PlayerEntry() : EntityID::Band(mBand);
}

std::unique_ptr<LeaderboardData> LeaderboardsMgr::NewData(bool isLocal) const {
  switch (mType) {
    case kPlayerScore:
      return std::make_unique<SoloScoreLeaderboard>(mTrackType, GetSongSym());
    case kDuviFans:
      return std::make_unique<DuviFansLeaderboardData>(isLocal);
    case kDuviScore:
      return std::make_unique<DuviScoreLeaderboardData>(GetSongSym(), isLocal);
    default:
      return nullptr;
  }
}

// Making them

void LeaderboardsMgr::Enumerate() {
  Destroy();
  if (!mOnline) {
    mFilter = kLocal;
    return CreateLocalBoard();
  }
  if (SkipsLocalFilter() && mFilter == kLocal) mFilter = kAll;
  mPendingUsers = static_cast<int>(TheProfileMgr->GetSignedIn().size());
  AskForMoreFriends();
}

void LeaderboardsMgr::AskForMoreFriends() {
  mFriends.insert(mFriends.end(), mFriendPage.begin(), mFriendPage.end());
  mFriendPage.clear();
  if (mPendingUsers == 0) {
    mStep = Step::kFriendsComplete;
    return;
  }
  --mPendingUsers;
  mFriends.emplace_back();
  const bool asked = ThePlatformMgr->EnumerateFriends(0, mFriendPage, this);
  mStep = asked ? Step::kAwaitingFriends : Step::kFriendsAnswered;
}

// Even after a failure, the boards are made with the friends that are known.
bool LeaderboardsMgr::OnFriendsAnswered() {
  if (mStep == Step::kAwaitingFriends) mStep = Step::kFriendsAnswered;
  return true;
}

bool LeaderboardsMgr::EnumComplete() {
  switch (mStep) {
    case Step::kIdle:
    case Step::kAwaitingFriends:
      break;
    case Step::kFriendsAnswered:
      AskForMoreFriends();
      break;
    case Step::kFriendsComplete:
      CreateFriendsBoard();
      break;
    case Step::kFriendsBoard:
      if (IsComplete(mFriendsBoard)) CreateAllBoard();
      break;
    case Step::kAllBoard:
      if (IsComplete(mAllBoard)) CreateLocalBoard();
      break;
    case Step::kLocalBoard:
      if (!IsComplete(mLocalBoard)) break;
      mStep = Step::kComplete;
      ShowCurrentBoard();
      return true;
    case Step::kComplete:
      return GetCurrentBoard() && GetCurrentBoard()->EnumComplete();
  }
  return false;
}

void LeaderboardsMgr::CreateFriendsBoard() {
  mStep = Step::kFriendsBoard;
  if (auto data = NewData(false))
    mFriendsBoard = std::make_unique<LeaderboardFriends>(std::move(data), OwnEntry());
}

void LeaderboardsMgr::CreateAllBoard() {
  mStep = Step::kAllBoard;
  if (auto page = NewData(false); page && mFriendsBoard) {
    mAllBoard = std::make_unique<LeaderboardLive>(std::move(page), NewData(false),
                                                  mFriendsBoard->Data(), OwnEntry());
  }
}

// For one song, the profiles' bests of any performance stand in for the bands'.
void LeaderboardsMgr::CreateLocalBoard() {
  mStep = Step::kLocalBoard;
  if (mType == kDuviScore && !IsCareer()) {
    mLocalBoard = std::make_unique<LeaderboardLocal>(
        std::make_unique<SoloScoreLeaderboard>(kTrackNone, GetSongSym()), PlayerEntry());
  } else if (auto data = NewData(true)) {
    mLocalBoard = std::make_unique<LeaderboardLocal>(std::move(data), OwnEntry());
  }
}

void LeaderboardsMgr::CancelEnumerate() {
  for (Leaderboard* board : {mFriendsBoard.get(), mAllBoard.get(), mLocalBoard.get()}) {
    if (board) board->CancelEnumerate();
  }
  mStep = Step::kIdle;
}

void LeaderboardsMgr::Destroy() {
  mStep = Step::kIdle;
  mFriends.clear();
  mFriendPage.clear();
  mAllBoard.reset();
  mFriendsBoard.reset();
  mLocalBoard.reset();
}
