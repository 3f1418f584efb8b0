#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/beatmatch/conductor/DataEventList.h"
#include "engine/obj/MsgSource.h"

class GameGemList;

/// Turns the notes, texts and gems of one chart track into script messages, and sends each as the
/// song reaches it. Its script type says how; see config/midi_parsers.dta, whose script makes the
/// parsers in the main directory for each song.
class MidiParser : public MsgSource {
 public:
  /// A bracketed text of the chart, read as an array that begins with a symbol.
  struct TextEvent {
    DataArrayPtr message;
    int tick = 0;
  };

  OBJ_CLASS_NAME("MidiParser")
  MidiParser();
  ~MidiParser() override;

  static void Init();
  /// Deletes the parsers of the main directory, and empties the others.
  static void ClearManagedParsers();
  /// Every parser, oldest first.
  static const std::vector<MidiParser*>& Parsers() { return sParsers; }

  Symbol TrackName() const { return mTrackName; }
  DataEventList* Events() { return &mEvents; }

  void ParseNote(int startTick, int endTick, uint8_t note);
  /// Runs the handlers over the track. `gems` may be null. Returns the number of notes.
  int ParseAll(const GameGemList* gems, std::span<const TextEvent> texts);
  void Reset(float beat) { mEvents.Reset(beat); }
  /// Sends the events that have started.
  void Poll();

  void SetTypeDef(DataArray* def) override;
  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;

 private:
  /// Beyond any song, in beats.
  static constexpr float kForever = 1e30f;

  /// A text, note or gem of the track.
  struct Item {
    int startTick = 0;
    int endTick = 0;
    DataNode data;
  };

  /// The items of one kind, and the script that handles each.
  struct Source {
    int Size() const { return static_cast<int>(items.size()); }

    DataArrayPtr handler;
    std::vector<Item> items;
    int cursor = 0;
  };

  /// How events are reshaped as they are stored, in beats.
  struct PostProcess {
    bool zeroLength = false;
    float startOffset = 0;
    float endOffset = 0;
    float minLength = 0;
    float maxLength = kForever;
    float minGap = -kForever;
    float maxGap = kForever;
  };

  void HandleItems();
  Source* EarliestSource();
  void SetVariables(const Item& item);
  DataNode RunScript(DataArray* script);

  DataArrayPtr NewMessage(std::span<const DataNode> values) const;
  bool AddMessage(float start, float end, const DataArray* args, int first);
  void InsertDataEvent(float start, float end, const DataNode& message);
  bool InsertIdle(float time, int index);
  bool OnInsertIdle(Symbol name, float minLength, float preGap, float postGap);

  int GetIndex() const;
  void SetIndex(int index);
  DataNode NeighbourValue(int step);
  float ItemBeat(int index, int Item::*tick) const;
  DataNode NextStartDelta() const;
  float DebugDraw(float y, float beat);

  static std::vector<MidiParser*> sParsers;

  DataEventList mEvents;
  Symbol mTrackName;
  Symbol mMessageType;
  bool mInverted = false;
  bool mAppendLength = false;
  bool mMessageSelf = false;
  bool mCompress = false;
  DataArrayPtr mIdleHandler;
  DataArrayPtr mAllowedNotes;
  PostProcess mPostProcess;

  Source mTexts;
  Source mNotes;
  Source mGems;
  Source* mCurrentSource = nullptr;
  float mLastStart = -kForever;
  float mLastEnd = -kForever;
  float mLeadingEnd = -kForever;  ///< Of an imagined event before the first.
  float mIdleTime = 0;
  int mIdleIndex = -1;
  std::optional<float> mSendingStart;  ///< Of the event that is going out.
};
