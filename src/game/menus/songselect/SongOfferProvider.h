#pragma once

#include <span>

#include "engine/obj/ObjPtr.h"
#include "game/band/songs/ContentMgr.h"
#include "game/menus/songselect/Offer.h"
#include "game/menus/songselect/OfferProvider.h"
#include "game/menus/songselect/SetlistProvider.h"

/// The rows of the song list, which scripts know as "song_offer_provider": a few commands, and then
/// the songs in the order of the current sort, under headers and the sub-headers of their albums.
/// It also keeps the highlight, starts previews, and builds the current performer's set.
///
/// Any row number may be asked about; one outside the list is an empty row.
class SongOfferProvider : public OfferProvider, public ListProvider, public ContentMgr::Callback {
 public:
  /// The most songs in a set that is built here.
  static constexpr int kMaxSetSize = 100;

  /// The numbers go to other machines with the highlight.
  enum ElementType : int { kNone = 0, kSong = 1, kHeader = 2, kSubHeader = 3, kFunction = 4 };

  /// What tells one row from another, across sorts and machines.
  struct RowKey {
    ElementType type = kNone;
    Symbol token{};
    Symbol header{};     ///< A sub-header's artist.
    bool cover = false;  ///< A header of songs that its act only made famous.

    bool operator==(const RowKey&) const = default;
    DataArrayPtr ToDataArray() const;
    /// An array of any other shape gives the key of no row.
    static RowKey FromDataArray(const DataArray* array);
  };

  /// Makes TheSongOfferProvider from "song_select" "sorts".
  static void Init();
  static void Terminate();

  explicit SongOfferProvider(const DataArray* sorts);
  ~SongOfferProvider() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

  // The rows

  /// Takes the songs from the catalogue anew.
  void InitData(RndDir* dir) override;
  int NumData() const override { return static_cast<int>(mRows.size()); }
  Symbol DataSymbol(int row) const override { return Row(row).token; }
  /// A heading can have the name of a song, and then it is the song that is meant.
  int DataIndex(Symbol token) const override;
  String Text(int showing, int row, Symbol slot) const override;
  RndMat* Mat(int showing, int row, Symbol slot) const override;
  Symbol State(int showing, int row, Symbol componentState) const override;
  /// Whether the highlight can rest on it.
  bool IsActive(int row) const override;
  /// Whether it is greyed out, for want of a song that this band can play.
  bool IsDisabled(int row) const;
  /// Whether a header can be chosen, which plays all its songs.
  bool HeadersSelectable() const;
  /// The part whose songs and ranks are listed; "duvi" for the whole band.
  Symbol FindRelevantPart() const;

  // Shortcuts. A row has that of the first song at or after it.

  Symbol PosToShortcut(int row) const;
  /// Passes over the songs that cannot be chosen.
  Symbol GetCurrentShortcut(int row) const;
  /// -1 when no row has it.
  int ShortcutToPos(Symbol shortcut) const;
  int ShortcutToSelectablePos(Symbol shortcut) const {
    return PosToSelectablePos(ShortcutToPos(shortcut));
  }
  /// The first active row from there on, wrapping round; -1 when there is none.
  int PosToSelectablePos(int row) const;
  /// The first active row of the next group with another shortcut, or else `row`.
  int GetNextHeader(int row) const;
  /// The first active row of the group before, or else `row`.
  int GetPreviousHeader(int row) const;
  bool AllowActiveShortcut(Symbol shortcut) const override;
  std::vector<Symbol> GetRepresentedShortcuts() const override;

  // Building a set

  bool IsSetlistMode() const { return mSetlistMode; }
  /// Switching it on opens a slot in the set for each song that could be added.
  void SetSetlistMode(bool on);
  /// Whether a set can have all the songs of a heading.
  bool FitsSet(int row) const { return Row(row).songCount <= kMaxSetSize; }
  /// Makes the header's playable songs the set, and returns how many; -1 if there are too many.
  int OnSelectHeader(int row);
  /// The row's song, or a random one for "random_song".
  Symbol GetSelectedSong(int row) const;

  void ContentMounted(const char* pack, const char* folder) override;

 private:
  struct Element : RowKey {
    SongOffer* offer = nullptr;
    int songCount = 0;
    int discSongCount = 0;  ///< This and the next are counted for headers only.
    int downloadSongCount = 0;

    bool IsHeading() const { return type == kHeader || type == kSubHeader; }
  };

  using Offers = std::vector<SongOffer*>;

  const Element& Row(int row) const;
  /// The rows that a heading stands for; for any other row, itself.
  std::span<const Element> RowsOf(int row) const;
  /// -1 for none.
  int FindRow(const RowKey& key) const;
  int FindHeader(Symbol token) const;

  void ApplySort() override;
  void AddFunctionRows();
  void AddGroup(const RowKey& header, const Offers& songs);
  void AddAlbums(const Offers& songs);
  void AddSongRow(SongOffer* offer);

  bool IsTaken(const SongOffer& offer) const;
  String SongCountText(const Element& heading) const;
  String ScoreText(Symbol song) const;

  /// The leaderboards keep a highlight of their own.
  RowKey& Highlight();
  int InitHighlight();
  bool SetRemoteHighlight(const DataNode& key);
  void PlayPreview(int row);

  std::vector<std::unique_ptr<SongOffer>> mOffers;
  std::vector<Element> mRows;
  RowKey mHighlight;
  bool mIsLeaderboards = false;  ///< Lists locked songs too, and greys out none.
  bool mSetlistMode = false;

  ObjPtr<RndMat> mGroupMat{this};
  ObjPtr<RndMat> mAlbumMat{this};
  ObjPtr<RndMat> mSongMat{this};
  ObjPtr<RndMat> mDownloadMat{this};

  // Scripts may put other providers in the place of these three.
  SetlistProvider mOwnSetlist;
  GroupProvider mOwnGroups{*this};
  SortProvider mOwnSorts{*this};
  ObjPtr<SetlistProvider> mSetlistProvider{this, &mOwnSetlist};
  ObjPtr<GroupProvider> mGroupProvider{this, &mOwnGroups};
  ObjPtr<SortProvider> mSortProvider{this, &mOwnSorts};
};

extern SongOfferProvider* TheSongOfferProvider;
