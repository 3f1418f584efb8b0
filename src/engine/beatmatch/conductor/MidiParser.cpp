#include "engine/beatmatch/conductor/MidiParser.h"

#include <algorithm>
#include <bit>

#include "engine/beatmatch/chart/GameGemList.h"
#include "engine/math/Scalar.h"
#include "engine/math/SongTime.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/data/DataContext.h"

namespace {

/// What the handlers read of the item being parsed, and subscribers of the event being sent.
struct Variables {
  DataNode& start = DataVariable("mp.start");
  DataNode& end = DataVariable("mp.end");
  DataNode& length = DataVariable("mp.length");
  DataNode& prevStartDelta = DataVariable("mp.prev_start");
  DataNode& prevEndDelta = DataVariable("mp.prev_end");
  DataNode& data = DataVariable("mp.data");
  DataNode& val = DataVariable("mp.val");
  DataNode& singleBit = DataVariable("mp.single_bit");
  DataNode& lowestBit = DataVariable("mp.lowest_bit");
  DataNode& outOfBounds = DataVariable("mp.out_of_bounds");
  DataNode& parser = DataVariable("mp.parser");
};

const Variables& Mp() {
  static const Variables kVariables;
  return kVariables;
}

}  // namespace

std::vector<MidiParser*> MidiParser::sParsers;

MidiParser::MidiParser() { sParsers.push_back(this); }

MidiParser::~MidiParser() { std::erase(sParsers, this); }

void MidiParser::Init() { Register<MidiParser>(); }

void MidiParser::ClearManagedParsers() {
  for (MidiParser* parser : std::vector(sParsers)) {
    if (parser->Dir() == ObjectDir::sMainDir) {
      delete parser;
    } else {
      parser->mEvents.Clear();
    }
  }
}

void MidiParser::SetTypeDef(DataArray* def) {
  MsgSource::SetTypeDef(def);
  if (!def) return;
  mTrackName = def->FindArray("track_name")->ForceSym(1);
  mInverted = def->FindOr("inverted", false);
  mAppendLength = def->FindOr("append_length", false);
  mMessageSelf = def->FindOr("message_self", false);
  mMessageType = def->FindOr("message_type", Symbol());
  mCompress = def->FindOr("compress", false);
  mGems.handler = def->FindArray("gem", false);
  mNotes.handler = def->FindArray("midi", false);
  mTexts.handler = def->FindArray("text", false);
  mIdleHandler = def->FindArray("idle", false);
  mAllowedNotes = def->FindArray("allowed_notes", false);

  const DataNode placeholder[1];
  mEvents.Clear();
  mEvents.Compress(mCompress ? NewMessage(placeholder) : DataArrayPtr(),
                   mMessageType.Null() ? 1 : 2);
}

DataNode MidiParser::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MidiParser> kMessages{
      {"add_message",
       [](MidiParser& self, DataArray* args) {
         return self.AddMessage(Mp().start.Float(), Mp().end.Float(), args, Message::kFirstArg);
       }},
      {"add_message_se",
       [](MidiParser& self, float start, float end, DataArray* args) {
         return self.AddMessage(start, end, args, Message::kFirstArg + 2);
       }},
      {"insert_idle", &MidiParser::OnInsertIdle},
      {"num_events", [](MidiParser& self) { return self.mEvents.Size(); }},
      {"get_start", [](MidiParser& self, int i) { return self.ItemBeat(i, &Item::startTick); }},
      {"get_end", [](MidiParser& self, int i) { return self.ItemBeat(i, &Item::endTick); }},
      {"prev_val", [](MidiParser& self) { return self.NeighbourValue(-1); }},
      {"next_val", [](MidiParser& self) { return self.NeighbourValue(1); }},
      {"next_start_delta", &MidiParser::NextStartDelta},
      {"beat_to_sec_length",
       [](MidiParser&, float beats) {
         const float now = TheTaskMgr->Beat();
         return BeatToSeconds(now + beats) - BeatToSeconds(now);
       }},
      {"sec_offset",
       [](MidiParser&, float beat, float seconds) {
         return MsToBeat(BeatToMs(beat) + seconds * kMsPerSecond);
       }},
      {"sec_offset_all", [](MidiParser& self, float seconds) { self.mEvents.SecOffset(seconds); }},
      {"debug_draw", &MidiParser::DebugDraw},
  };
  return kMessages.Dispatch<Vtn::Object, MsgSource>(*this, msg, warn);
}

bool MidiParser::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<MidiParser> kProperties{
      {"zero_length", [](MidiParser& self) -> bool& { return self.mPostProcess.zeroLength; }},
      {"start_offset", [](MidiParser& self) -> float& { return self.mPostProcess.startOffset; }},
      {"end_offset", [](MidiParser& self) -> float& { return self.mPostProcess.endOffset; }},
      {"min_length", [](MidiParser& self) -> float& { return self.mPostProcess.minLength; }},
      {"max_length", [](MidiParser& self) -> float& { return self.mPostProcess.maxLength; }},
      {"min_gap", [](MidiParser& self) -> float& { return self.mPostProcess.minGap; }},
      {"max_gap", [](MidiParser& self) -> float& { return self.mPostProcess.maxGap; }},
      {"index", &MidiParser::GetIndex, &MidiParser::SetIndex},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

// Parsing

void MidiParser::ParseNote(int startTick, int endTick, uint8_t note) {
  if (!mNotes.handler || (mAllowedNotes && !IsNumberAnywhereInArray(mAllowedNotes, note))) return;
  std::vector<Item>& notes = mNotes.items;
  notes.insert(std::ranges::upper_bound(notes, startTick, {}, &Item::startTick),
               {startTick, endTick, note});
}

int MidiParser::ParseAll(const GameGemList* gems, std::span<const TextEvent> texts) {
  if (mGems.handler && gems) {
    for (const GameGem& gem : gems->Gems()) {
      mGems.items.push_back({gem.tick, gem.tick + gem.durationTicks, gem.slots});
    }
  }
  if (mTexts.handler) {
    for (const TextEvent& text : texts)
      mTexts.items.push_back({text.tick, text.tick, text.message});
  }

  Mp().start = Mp().end = mLastStart = mLastEnd = -kForever;
  RunScript(TypeDef()->FindArray("init", false));
  HandleItems();
  RunScript(TypeDef()->FindArray("term", false));
  if (mEvents.Size() > 0) InsertIdle(kForever, mEvents.Size() - 1);
  if (mInverted) mEvents.Invert(mLeadingEnd);
  mEvents.Compact();

  const int numNotes = mNotes.Size();
  for (Source* source : {&mTexts, &mNotes, &mGems}) *source = {.handler = source->handler};
  return numNotes;
}

void MidiParser::HandleItems() {
  while ((mCurrentSource = EarliestSource())) {
    SetVariables(mCurrentSource->items[mCurrentSource->cursor]);
    RunScript(mCurrentSource->handler);
    Mp().data = 0;
    ++mCurrentSource->cursor;
  }
}

MidiParser::Source* MidiParser::EarliestSource() {
  const auto tickOf = [](const Source* source) { return source->items[source->cursor].startTick; };
  Source* earliest = nullptr;
  for (Source* source : {&mTexts, &mNotes, &mGems}) {
    if (source->cursor >= source->Size()) continue;
    if (!earliest || tickOf(source) < tickOf(earliest)) earliest = source;
  }
  return earliest;
}

void MidiParser::SetVariables(const Item& item) {
  const Variables& mp = Mp();
  const float start = TickToBeat(item.startTick);
  const float end = TickToBeat(item.endTick);
  mp.outOfBounds = 0;
  mp.start = start;
  mp.end = end;
  mp.length = end - start;
  mp.prevStartDelta = start - std::exchange(mLastStart, start);
  mp.prevEndDelta = start - std::exchange(mLastEnd, end);
  mp.data = item.data;
  mp.val = mCurrentSource == &mTexts ? item.data.LiteralArray()->Node(0) : item.data;
  if (mCurrentSource == &mGems) {
    constexpr unsigned kNoLowBit = 64;
    const unsigned slots = item.data.Int();
    const unsigned lowest = 1u << std::countr_zero(slots | kNoLowBit);
    mp.lowestBit = lowest;
    mp.singleBit = (slots & ~lowest) == 0;
  }
}

DataNode MidiParser::RunScript(DataArray* script) {
  return script ? script->ExecuteScript(1, this) : DataNode();
}

int MidiParser::GetIndex() const { return (mCurrentSource ? *mCurrentSource : mGems).cursor; }

void MidiParser::SetIndex(int index) {
  if (!mCurrentSource || index < 0 || index >= mCurrentSource->Size()) {
    Mp().outOfBounds = 1;
    return;
  }
  mCurrentSource->cursor = index;
  SetVariables(mCurrentSource->items[index]);
}

DataNode MidiParser::NeighbourValue(int step) {
  const int index = GetIndex();
  if (index + step < 0) return 0;
  SetIndex(index + step);
  const DataNode value = Mp().val;
  SetIndex(index);
  return value;
}

float MidiParser::ItemBeat(int index, int Item::*tick) const {
  if (index < 0) return -kForever;
  if (!mCurrentSource || mCurrentSource == &mTexts || index >= mCurrentSource->Size()) {
    return kForever;
  }
  return TickToBeat(mCurrentSource->items[index].*tick);
}

// Storing events

DataArrayPtr MidiParser::NewMessage(std::span<const DataNode> values) const {
  const DataArrayPtr message = DataArray::New(1);
  if (!mMessageType.Null()) message->Append(mMessageType);
  for (const DataNode& value : values) message->Append(value);
  if (mAppendLength) message->Append(0.0f);
  return message;
}

bool MidiParser::AddMessage(float start, float end, const DataArray* args, int first) {
  const DataNode value = args->Evaluate(first);
  if (value.IsUnhandled()) return false;
  if (mCompress) {
    InsertDataEvent(start, end, value);
    return true;
  }

  const bool spread = value.Type() == kDataArray;
  std::vector<DataNode> values;
  if (!spread) values.push_back(value);
  for (const DataNode& node : spread ? value.LiteralArray()->Nodes() : args->Nodes(first + 1)) {
    values.push_back(node.Evaluate());
  }
  if (values.empty() || values.front().IsUnhandled()) return false;
  InsertDataEvent(start, end, NewMessage(values));
  return true;
}

void MidiParser::InsertDataEvent(float start, float end, const DataNode& message) {
  const PostProcess& shape = mPostProcess;
  start += shape.startOffset;
  end = (shape.zeroLength ? start : end) + shape.endOffset;
  int before = mEvents.FindStartFromBack(start);
  if (InsertIdle(start, before)) ++before;
  const float length = Limit(end - start, shape.minLength, shape.maxLength);
  mEvents.InsertEvent(start, start + length, message, std::min(before + 1, mEvents.Size()));
}

bool MidiParser::InsertIdle(float time, int index) {
  mIdleTime = time;
  mIdleIndex = index;
  return RunScript(mIdleHandler).Bool();
}

bool MidiParser::OnInsertIdle(Symbol name, float minLength, float preGap, float postGap) {
  const PostProcess& shape = mPostProcess;
  if (mIdleIndex >= mEvents.Size()) return false;
  float& previousEnd = mIdleIndex == -1 ? mLeadingEnd : mEvents.EndPtr(mIdleIndex);
  const float start = previousEnd + preGap;
  const float end = mIdleTime - postGap;
  if (end - start < minLength) {
    previousEnd = mIdleTime - Limit(mIdleTime - previousEnd, shape.minGap, shape.maxGap);
    return false;
  }
  previousEnd = start - Limit(preGap, shape.minGap, shape.maxGap);
  const DataNode value = name;
  mEvents.InsertEvent(start, end, mCompress ? value : DataNode(NewMessage({&value, 1})),
                      ++mIdleIndex);
  return true;
}

// Sending

void MidiParser::Poll() {
  const Variables& mp = Mp();
  const float beat = TheTaskMgr->Beat();
  const DataNode self(static_cast<Vtn::Object*>(this));
  mp.parser = self;
  while (const std::optional<DataEvent> event = mEvents.NextEvent(beat)) {
    mSendingStart = event->start;
    mp.start = event->start;
    mp.end = event->end;
    mp.length = std::max(event->end - beat, 0.0f);
    if (mAppendLength) event->message->Node(event->message->Size() - 1) = mp.length;
    if (mMessageSelf) {
      HandleType(event->message);
    } else {
      Export(event->message, false);
    }
    mp.data = 0;
    if (const bool deleted = !self.GetObj(); deleted) return;
  }
  mSendingStart.reset();
}

DataNode MidiParser::NextStartDelta() const {
  if (!mSendingStart) return DataNode::Unhandled();
  const int next = mEvents.Cursor();
  return (next < mEvents.Size() ? mEvents.StartOf(next) : kForever) - *mSendingStart;
}

float MidiParser::DebugDraw(float y, float beat) {
  constexpr float kNameHeight = 0.03f;
  TheRnd->DrawStringScreen(Name(), {0, y}, {1, 1, 0, 1});
  return DisplayEvents(&mEvents, y + kNameHeight, beat);
}
