#include "game/band/tour/TourEvent.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/Debug.h"
#include "game/band/setup/Venues.h"
#include "game/band/songs/SongMgr.h"

namespace {
constexpr int kMaxSecondsUntilStart = 2 * 24 * 60 * 60;
}

DataNode TourEvent::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TourEvent> kMessages{
      {"event_name", &TourEvent::mEventName}, {"display_name", &TourEvent::mDisplayName},
      {"venue", &TourEvent::Venue},           {"has_songs", &TourEvent::HasSongs},
      {"is_enabled", &TourEvent::mEnabled},   {"is_battle", &TourEvent::IsBattle},
      {"battle_id", &TourEvent::mBattleId},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool TourEvent::HasSongs() const {
  return !mSongs.empty() &&
         std::ranges::all_of(mSongs, [this](Symbol song) { return mCatalogue.HasSong(song); });
}

void TourEvent::SetTime(uint32_t secondsLeft, int secondsUntilStart, uint32_t nowCode) {
  if (secondsUntilStart > kMaxSecondsUntilStart) Warn("%s starts too far ahead", mEventName);
  mSecondsLeft = secondsLeft;
  mSecondsUntilStart = secondsUntilStart;
  mTimeCode = nowCode;
}

TourWorldEvent::TourWorldEvent(const SongMgr& songs, Symbol town, Symbol venue, DataArray* data)
    : TourEvent(songs, data ? data->Sym(0) : Symbol()), mTown(town), mVenue(venue) {
  if (data) SetTypeDef(data);
}

DataNode TourChallengeEvent::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TourChallengeEvent> kMessages{
      {"cover_art", &TourChallengeEvent::mCoverArt},
      {"diff_tier", &TourChallengeEvent::mDiffTier},
      {"show_list_name", &TourChallengeEvent::mShowListName},
  };
  return kMessages.Dispatch<TourEvent>(*this, msg, warn);
}

Symbol TourChallengeEvent::VenueVariant() const {
  if (mVenueVariants.empty()) return RandomVenue();
  return mVenueVariants[RandomInt(0, static_cast<int>(mVenueVariants.size()))];
}
