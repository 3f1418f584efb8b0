#pragma once

#include "engine/obj/Object.h"

/// Something that a list offers, described by a record of script data. An OfferProvider owns it.
class Offer : public Vtn::Object {
 public:
  explicit Offer(DataArray* record) : mRecord(record) {}

  DataNode Handle(DataArray* msg, bool warn) override;

  /// The value at a path of keys, such as (rank drum); 0 when there is none.
  DataNode GetData(const DataArrayPtr& path) const;
  bool HasData(Symbol key) const { return mRecord->FindArray(key, false) != nullptr; }
  /// The capital under which the text of that key is filed, or "123" if that is no letter.
  Symbol FirstChar(Symbol key, bool skipThe) const;

  virtual Symbol ShortName() const = 0;
  virtual bool IsCover() const = 0;
  virtual bool IsAvailable() const = 0;
  virtual Symbol GetIcon() const = 0;
  virtual Symbol OfferType() const;

 protected:
  const DataArray& Record() const { return *mRecord; }

 private:
  DataArrayPtr mRecord;
};

/// A song of the catalogue as the song list offers it. What decides whether it can be played is
/// noted as the offer is made, and does not follow the band or the session after that.
class SongOffer : public Offer {
 public:
  explicit SongOffer(DataArray* record);

  DataNode Handle(DataArray* msg, bool warn) override;

  Symbol ShortName() const override { return mShortName; }
  bool IsCover() const override { return mIsCover; }
  bool IsAvailable() const override { return true; }
  Symbol GetIcon() const override;

  // What the record lacks is empty, or 0.

  /// The title, with an asterisk for a cover.
  String OfferName() const;
  const String& Artist() const { return mArtist; }
  Symbol Genre() const { return Record().FindOr("genre", Symbol()); }
  Symbol Decade() const { return Record().FindOr("decade", Symbol()); }
  int YearReleased() const { return Record().FindOr("year_released", 0); }
  String AlbumName() const { return Record().FindOr("album_name", String()); }
  /// -1 when not given.
  int AlbumTrackNum() const { return Record().FindOr("album_track_number", -1); }
  String AlbumArtPath() const;

  bool IsDownload() const { return mIsDownload; }
  bool IsShared() const { return mIsShared; }
  bool HasMissingParts() const { return mHasMissingParts; }
  bool IsVersionOk() const { return mVersionOk; }
  /// Asks again, for the band and the set as they are now.
  bool HasMissingPartsNow() const;

 private:
  Symbol mShortName;
  // Read once, since a sort asks for these at every comparison.
  String mArtist;
  bool mIsCover = false;

  bool mIsDownload = false;
  bool mIsExported = false;
  bool mIsShared = false;
  bool mHasMissingParts = false;
  bool mVersionOk = false;
};
