#include "game/online/records/DaziRecords.h"

#include "engine/os/BinStream.h"

namespace {

constexpr std::string_view kCoverMark = "#cover#";

/// A text of the middleware is a count that includes its terminator, and then, unless the text is
/// empty, that many bytes.
void WriteField(BinStream& out, const Dideze::String& text) {
  const int count = static_cast<int>(text.GetLength()) + 1;
  out << count;
  if (count > 1) out.Write(text.CStr(), count);
}

void ReadField(BinStream& in, Dideze::String& text) {
  const int count = in.Get<int32_t>();
  String bytes(count > 1 ? in.CheckCount(count) : 0, '\0');
  in.Read(bytes.data(), static_cast<int>(bytes.size()));
  text = bytes.c_str();
}

void WriteField(BinStream& out, const Dideze::DateTime& time) { out << time.GetValue(); }
void ReadField(BinStream& in, Dideze::DateTime& time) {
  time = Dideze::DateTime(in.Get<uint64_t>());
}

void WriteField(BinStream& out, StreamScalar auto number) { out << number; }
void ReadField(BinStream& in, StreamScalar auto& number) { in >> number; }

auto Writer(BinStream& out) {
  return [&out](const auto&... fields) { (WriteField(out, fields), ...); };
}

auto Reader(BinStream& in) {
  return [&in](auto&... fields) { (ReadField(in, fields), ...); };
}

// Each hands `stream` a record's fields in their order in a stream, which is not that on the wire.

void StreamDetails(auto& r, auto stream) {
  stream(r.reservedNumber1, r.reservedText1, r.title, r.description, r.artFilename, r.reservedText2,
         r.reservedNumber2, r.reservedText3, r.reservedDate1, r.reservedDate2, r.timeLeftInSeconds,
         r.winMetric, r.entryConditions, r.performanceModifiers, r.reservedNumber3,
         r.secondsUntilStart);
}

void StreamInfo(auto& r, auto stream) { stream(r.carrotInfo, r.overallRank, r.totalRanked); }

void StreamResponse(auto& r, auto stream) {
  stream(r.canPlay, r.rivalName, r.rivalScore, r.rivalStars, r.rivalLogo, r.rivalOwner.m_ui64Id,
         r.rivalOwner.m_strName);
}

}  // namespace

DaziBattleSongInfo::DaziBattleSongInfo(const Dideze::QKDaziBattleSongInfo& song)
    : mShortName(song.shortName.Str()),
      mFullName(song.fullName.Str()),
      mArtist(song.artist.Str()) {}

bool DaziBattleSongInfo::IsCoverSong() const { return mArtist.starts_with(kCoverMark); }

String DaziBattleSongInfo::Artist() const {
  return IsCoverSong() ? mArtist.substr(kCoverMark.size()) : mArtist;
}

BinStream& operator<<(BinStream& out, const DaziBattleSongInfo& song) {
  return out << song.mShortName << song.mFullName << song.mArtist;
}

WinMetric DaziBattleDetails::GetWinMetric() const {
  const String& code = mRecord.winMetric.Str();
  if (code.starts_with('L')) return kWinMetricStreak;
  return code.starts_with('M') ? kWinMetricStars : kWinMetricScore;
}

std::vector<DaziBattleSongInfo> DaziBattleDetails::SetList() const {
  return std::vector<DaziBattleSongInfo>(mRecord.setList.begin(), mRecord.setList.end());
}

BinStream& operator<<(BinStream& out, const DaziBattleDetails& details) {
  StreamDetails(details.mRecord, Writer(out));
  return out << details.SetList();
}

BinStream& operator>>(BinStream& in, DaziBattleDetails& details) {
  StreamDetails(details.mRecord, Reader(in));
  details.mRecord.setList.resize(in.ReadCount());
  for (Dideze::QKDaziBattleSongInfo& song : details.mRecord.setList) {
    song = {in.ReadString(), in.ReadString(), in.ReadString()};
  }
  return in;
}

BinStream& operator<<(BinStream& out, const DaziBattleResultsByDuviInfo& info) {
  StreamInfo(info.mRecord, Writer(out));
  return out;
}

BinStream& operator>>(BinStream& in, DaziBattleResultsByDuviInfo& info) {
  StreamInfo(info.mRecord, Reader(in));
  return in;
}

BinStream& operator<<(BinStream& out, const DaziPlayBattleResponse& response) {
  StreamResponse(response.mRecord, Writer(out));
  return out;
}

BinStream& operator>>(BinStream& in, DaziPlayBattleResponse& response) {
  StreamResponse(response.mRecord, Reader(in));
  return in;
}
