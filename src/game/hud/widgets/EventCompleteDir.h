#pragma once

#include <optional>

#include "engine/ui/PanelDir.h"
#include "game/hud/widgets/AwardRow.h"

class DuviList;

/// The scene that tells the band what an event has brought in. The game fills the rows that its
/// file holds, and Play presents them one after another and then reveals a list of challenges. Its
/// panel owns it.
class EventCompleteDir : public PanelDir {
 public:
  OBJ_CLASS_NAME("EventCompleteDir")

  using Item = AwardRow;

  EventCompleteDir();
  ~EventCompleteDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Poll() override;

  /// Fills the first free row, if there is one.
  void AddItem(std::string_view iconText, std::string_view text, Sequence* sfx,
               int start = Item::kNoCount, int end = Item::kNoCount);
  /// Gives the last filled row a moment, whose count goes on from the row's own to `end`.
  void SetMoment(Symbol name, std::string_view text, int end, Sequence* sfx, bool success);
  void Play();
  /// Ends everything at once, and returns whether anything was still to come.
  bool Skip();

 private:
  template <auto kMember>
  float& PaceOf() {
    return mPace.*kMember;
  }
  bool OnAddItem(const String& iconText, const String& text, Sequence* sfx,
                 std::optional<int> start, std::optional<int> end);
  void PollList(bool rowsDone);
  bool SkipList();

  ObjList<Item> mItems{this};
  bool mEnabled = true;
  float mInitialDelay = 0.1f;  ///< Seconds.
  Item::Pace mPace;

  ObjPtr<DuviList> mChallengeList{this};
  bool mListAnimPending = false;
  bool mAutoScrollPending = false;
  int mLoadRev = 0;
};
