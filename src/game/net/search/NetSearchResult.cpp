#include "game/net/search/NetSearchResult.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/stream/BufStream.h"
#include "game/net/server/VeltranoGathering.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr bool kLittleEndian = true;

}  // namespace

std::unique_ptr<NetSearchResult> NetSearchResult::New(const SessionData& data) {
  auto result = std::make_unique<NetSearchResult>(data);
  result->mSettings = TheNetSession->Settings();
  result->mOpenSlots = TheNetSession->NumOpenSlots();
  return result;
}

DataNode NetSearchResult::Handle(DataArray* msg, bool warn) {
  static const MessageTable<NetSearchResult> kMessages{
      {"get_mode_name", [](NetSearchResult& self) { return self.mSettings.Mode(); }},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

void NetSearchResult::Save(BinStream& out) const {
  out << mSessionData;
  mSettings.Save(out);
  out << static_cast<uint8_t>(mOpenSlots) << mText;
}

void NetSearchResult::Load(BinStream& in) {
  in >> mSessionData;
  mSettings.Load(in);
  mOpenSlots = in.Get<uint8_t>();
  in >> mText;
}

void NetSearchResult::WriteTo(Dideze::VeltranoGathering& gathering) const {
  MemStream out(kLittleEndian);
  Save(out);
  gathering.snapshot = Dideze::Buffer(out.TakeBytes());
}

bool NetSearchResult::ReadFrom(const Dideze::Gathering* gathering) {
  const auto* ours = dynamic_cast<const Dideze::VeltranoGathering*>(gathering);
  if (!ours) return false;
  BufStream in(ours->snapshot.GetContent(), kLittleEndian);
  NetSearchResult read(SessionData{});
  read.Load(in);
  if (in.Fail()) return false;

  // The host writes its first snapshot before it knows the gathering's id.
  mSessionData = {ours->id, ours->hostID};
  mSettings = read.mSettings;
  mOpenSlots = read.mOpenSlots;
  mText = read.mText;
  return true;
}

bool NetSearchResult::Equals(const NetSearchResult& other) const {
  return mSessionData == other.mSessionData && mOpenSlots == other.mOpenSlots &&
         mText == other.mText;
}
