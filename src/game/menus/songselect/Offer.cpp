#include "game/menus/songselect/Offer.h"

#include "engine/obj/MessageTable.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/MetaUtl.h"

DataNode Offer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Offer> kMessages{
      {"get_data", &Offer::GetData},
      {"has_data", &Offer::HasData},
      {"first_char", &Offer::FirstChar},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

DataNode Offer::GetData(const DataArrayPtr& path) const {
  const DataArray* entry = mRecord;
  for (int i = 0; entry && i < path->Size(); ++i) entry = entry->FindArray(path->Sym(i), false);
  return entry && entry->Size() > 1 ? entry->Node(1) : DataNode(0);
}

Symbol Offer::FirstChar(Symbol key, bool skipThe) const {
  const String first =
      ToUpper(CalculateAlphaKey(mRecord->FindOr(key, String()), skipThe).substr(0, 1));
  return first >= "A" && first <= "Z" ? Symbol(first) : Symbol("123");
}

Symbol Offer::OfferType() const {
  static const Symbol kSong("song");
  return kSong;
}

SongOffer::SongOffer(DataArray* record)
    : Offer(record),
      mShortName(record->Sym(0)),
      mArtist(record->FindOr("artist", String())),
      mIsCover(!record->FindOr("master", false)),
      mIsDownload(TheSongMgr->IsDownload(mShortName)),
      mIsExported(TheSongMgr->IsExported(mShortName)),
      mIsShared(TheSongMgr->IsSongShared(mShortName)),
      mHasMissingParts(HasMissingPartsNow()),
      mVersionOk(TheSongMgr->CheckVersion(mShortName)) {}

DataNode SongOffer::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SongOffer> kMessages{
      {"short_name", &SongOffer::ShortName},
      {"offer_type", &SongOffer::OfferType},
      {"offer_name", &SongOffer::OfferName},
      {"is_cover", &SongOffer::IsCover},
      {"get_icon", &SongOffer::GetIcon},
      {"genre", &SongOffer::Genre},
      {"decade", &SongOffer::Decade},
      {"artist", &SongOffer::Artist},
      {"year_released", &SongOffer::YearReleased},
      {"album_art_path", &SongOffer::AlbumArtPath},
      {"album_name", &SongOffer::AlbumName},
  };
  return kMessages.Dispatch<Offer>(*this, msg, warn);
}

Symbol SongOffer::GetIcon() const {
  return mIsExported ? "qk1_icon" : mIsDownload ? "download" : "qk2_icon";
}

String SongOffer::OfferName() const {
  const String title = Record().FindOr("name", String());
  return IsCover() ? MakeString("%s*", title) : title;
}

String SongOffer::AlbumArtPath() const { return TheSongMgr->GetAlbumArtPath(mShortName); }

bool SongOffer::HasMissingPartsNow() const {
  const MissingPartType type{TheGameMode->Property("missing_part_type").Int()};
  return TheSongMgr->HasMissingParts(mShortName, type, *MetaPerformer::Current(), *TheDuviUserMgr);
}
