#include "engine/beatmatch/conductor/DataEventList.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/TextStream.h"

void DataEventList::Compress(DataArray* messageTemplate, int valueIndex) {
  mTemplate = messageTemplate;
  mValueIndex = valueIndex;
}

void DataEventList::InsertEvent(float start, float end, const DataNode& message, int index) {
  mEvents.insert(mEvents.begin() + index, {start, end, message});
}

void DataEventList::Clear() {
  mEvents.clear();
  Compact();
  mCursor = 0;
}

DataEvent DataEventList::Event(int index) const {
  const CompEv& event = mEvents[index];
  if (!mTemplate) return {event.start, event.end, event.value.LiteralArray()};
  mTemplate->Node(mValueIndex) = event.value;
  return {event.start, event.end, mTemplate};
}

int DataEventList::FindStartFromBack(float beat) const {
  int index = Size() - 1;
  while (index >= 0 && mEvents[index].start > beat) --index;
  return index;
}

void DataEventList::Reset(float beat) {
  mCursor = std::ranges::lower_bound(mEvents, beat, {}, &CompEv::start) - mEvents.begin();
}

std::optional<DataEvent> DataEventList::NextEvent(float beat) {
  if (mCursor >= Size() || StartOf(mCursor) > beat) return std::nullopt;
  return Event(mCursor++);
}

void DataEventList::Invert(float beat) {
  for (CompEv& event : mEvents) {
    const float end = std::exchange(event.end, event.start);
    event.start = std::exchange(beat, end);
  }
}

void DataEventList::SecOffset(float seconds) {
  for (CompEv& event : mEvents) {
    for (float* beat : {&event.start, &event.end}) {
      *beat = MsToBeat(BeatToMs(*beat) + seconds * kMsPerSecond);
    }
  }
}

float DisplayEvents(const DataEventList* events, float y, float beat) {
  constexpr float kBeatsAcross = 16;
  constexpr float kPresentX = 0.25f;
  constexpr float kBarHeight = 0.008f;
  constexpr float kMinBarWidth = 0.002f;
  constexpr float kRowHeight = 0.05f;
  constexpr Vtn::Color kBarColor{0.2f, 0.6f, 1, 1};
  constexpr Vtn::Color kLabelColor{1, 1, 1, 1};
  const auto toX = [beat](float at) { return kPresentX + (at - beat) / kBeatsAcross; };

  for (int i = 0; i < events->Size(); ++i) {
    const DataEvent event = events->Event(i);
    if (toX(event.end) < 0 || toX(event.start) > 1) continue;
    const float left = std::max(toX(event.start), 0.0f);
    const float width = std::clamp(toX(event.end) - left, kMinBarWidth, 1.0f);
    TheRnd->DrawRectScreen({left, y, width, kBarHeight}, kBarColor, nullptr);
    StringStream message;
    event.message->Print(message);
    TheRnd->DrawStringScreen(MakeString("%.2f: %s", event.start, message.Str()),
                             {left, y + kBarHeight}, kLabelColor);
  }
  return y + kRowHeight;
}
