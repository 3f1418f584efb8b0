#include "game/band/setup/PracticeSectionProvider.h"

#include <algorithm>

#include "engine/beatmatch/chart/MidiReader.h"
#include "engine/beatmatch/chart/MidiReceiver.h"
#include "engine/math/TempoMap.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/stream/FileStream.h"
#include "engine/system/Locale.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"

namespace {

/// Collects a chart's texts "[section name]", and how long it is.
struct MidiSectionLister : MidiReceiver {
  void OnAcceptMaps(std::shared_ptr<TempoMap> map, std::shared_ptr<MeasureMap>) override {
    tempoMap = std::move(map);
  }

  void OnMidiMessage(int tick, uint8_t, uint8_t, uint8_t) override {
    lastTick = std::max(lastTick, tick);
  }

  void OnText(int tick, std::string_view text, uint8_t type) override {
    constexpr std::string_view kOpening = "[section ";
    if (type != kMidiText || !text.starts_with(kOpening)) return;
    text.remove_prefix(std::min(text.find_first_not_of(' ', kOpening.size()), text.size()));
    const std::string_view name = text.substr(0, text.find(']'));
    if (!name.empty()) sections.push_back({name, tick});
  }

  std::shared_ptr<TempoMap> tempoMap;
  std::vector<PracticeSection> sections;
  int lastTick = 0;
};

}  // namespace

PracticeSectionProvider::PracticeSectionProvider() {
  SetName("practice_section_provider", ObjectDir::sMainDir);
}

DataNode PracticeSectionProvider::Handle(DataArray* msg, bool warn) {
  using Self = PracticeSectionProvider;
  static const MessageTable<Self> kMessages{
      {"num_sections", [](Self& self) { return static_cast<int>(self.mSections.size()); }},
      {"section_name", [](Self& self, int section) { return self.GetSection(section).name; }},
      {"section_text", &Self::SectionText},
      {"section_after_last", &Self::SectionAfterLast},
      {"set_start_section", [](Self& self, int section) { self.mStartRow = section + 1; }},
      {"init_sections", [](Self& self) { self.InitData(nullptr); }},
      {"get_section_start_ms", &Self::GetSectionStartMs},
      {"get_section_end_ms", &Self::GetSectionEndMs},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void PracticeSectionProvider::InitData(RndDir*) {
  const DataArray* audio = TheSongMgr->SongAudioData(MetaPerformer::Current()->Song());
  ReadSections(audio ? audio->Find<String>("midi_file") : "");
}

void PracticeSectionProvider::ReadSections(std::string_view chartPath) {
  FileStream stream(chartPath, FileStream::kRead);
  MidiSectionLister lister;
  MidiReader reader(stream, lister, chartPath);
  reader.ReadAllTracks();
  if (reader.Fail() || !lister.tempoMap) lister = {};

  const auto setEnd = [&](PracticeSection& section, int tick) {
    section.endTick = tick;
    section.startMs = lister.tempoMap ? lister.tempoMap->TickToTime(section.startTick) : 0;
    section.endMs = lister.tempoMap ? lister.tempoMap->TickToTime(tick) : 0;
  };
  mSections = std::move(lister.sections);
  for (size_t i = 0; i < mSections.size(); ++i) {
    setEnd(mSections[i], i + 1 < mSections.size() ? mSections[i + 1].startTick : lister.lastTick);
  }
  std::erase_if(mSections,
                [](const auto& section) { return section.endTick <= section.startTick; });
  setEnd(mWholeSong, lister.lastTick);
  mStartRow = 0;
}

String PracticeSectionProvider::Text(int, int data, Symbol) const { return SectionText(data - 1); }

String PracticeSectionProvider::SectionText(int index) const {
  const Symbol name = GetSection(index).name;
  if (const char* text = TheLocale->Find(name)) return text;
  String text(name.View());
  std::ranges::replace(text, '_', ' ');
  return text;
}

const PracticeSection& PracticeSectionProvider::GetSection(int index) const {
  return static_cast<size_t>(index) < mSections.size() ? mSections[index] : mWholeSong;
}

Symbol PracticeSectionProvider::SectionAfterLast() const {
  int first = 0;
  int last = 0;
  TheGameConfig->GetPracticeSections(first, last);
  return last >= 0 && last + 1 < std::ssize(mSections) ? mSections[last + 1].name : Symbol();
}
