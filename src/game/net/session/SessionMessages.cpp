#include "game/net/session/SessionMessages.h"

#include <algorithm>

#include "engine/os/user/User.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataRestricted.h"
#include "game/net/Net.h"
#include "game/net/NetGameData.h"
#include "game/net/messages/NetMessageFactory.h"
#include "game/net/messages/SyncRecord.h"
#include "game/net/session/NetSession.h"
#include "game/net/sync/SyncMessages.h"

namespace {

NetBlob WholeRecord(const User& user) { return SaveSyncRecord(user, Synchronizable::kSyncAll); }

NetBlob Authentication(const User* user) {
  MemStream out;
  TheNet->GetGameData()->AuthenticationData(out, user);
  return out.TakeBytes();
}

bool IsHost(uint32_t machine) { return TheNetSession->IsHostMachine(machine); }

bool IsFreeSeat(int player) {
  return Net::GetUser(player) && !TheNetSession->IsPlayerIdInList(player);
}

/// A machine speaks for its own players to the host, and the host for all who are not here.
bool SpeaksFor(uint32_t machine, int player) {
  if (TheNetSession->IsHost()) return TheNetSession->IsPlayerOf(player, machine);
  return IsHost(machine) && TheNetSession->HasRemotePlayer(player);
}

/// Whether it sends one of the allowed messages, (object message ...), with plain arguments.
bool IsRemoteCommand(const DataArray* command) {
  if (!DataIsPlain(command) || command->Size() < 2 || command->Type(0) != kDataSymbol) return false;
  const DataArray* allowed =
      SystemConfig("net", "session", "remote_commands")->FindArray(command->Sym(0), false);
  return allowed && std::ranges::count(allowed->Nodes(1), command->Node(1)) > 0;
}

}  // namespace

void RegisterSessionMessages() {
  TheNetMessageFactory->Register<
      SyncObjMsg, SyncPlayerMsg, SyncAllMsg, JoinRequestMsg, JoinResponseMsg, NewPlayerMsg,
      AddPlayerRequestMsg, AddPlayerResponseMsg, PlayerLeftMsg, ChangePlayerMsg, BeginLoadingMsg,
      FinishedLoadingMsg, StartGameOnTimeMsg, EndGameMsg, VoiceDataMsg, DataArrayMsg>();
}

// Payloads

JoinRequestMsg::JoinRequestMsg(std::span<User* const> users, int modeID)
    : authentication(Authentication(nullptr)), modeID(modeID) {
  for (const User* user : users) {
    joiners.push_back({static_cast<uint8_t>(user->UserNum()), WholeRecord(*user)});
  }
}

int JoinResponseMsg::GetNewPlayerID(int oldID) const {
  const auto seat = std::ranges::find(seats, oldID, &Seat::oldID);
  return seat == seats.end() ? NetSession::kNoPlayer : seat->newID;
}

void JoinResponseMsg::SwapOldIDs(int a, int b) {
  for (Seat& seat : seats) {
    if (seat.oldID == a || seat.oldID == b) seat.oldID = seat.oldID == a ? b : a;
  }
}

void JoinResponseMsg::Print(TextStream& out) const {
  if (Joined()) {
    out << "Join Request Accepted\n";
  } else {
    out << MakeString("Join Request Rejected, Error=%i, CustomError=%i\n", error, customError);
  }
}

NewPlayerMsg::NewPlayerMsg(const User& user) : player(user.UserNum()), record(WholeRecord(user)) {}

AddPlayerRequestMsg::AddPlayerRequestMsg(const User& user)
    : player(user.UserNum()), record(WholeRecord(user)), authentication(Authentication(&user)) {}

ChangePlayerMsg::ChangePlayerMsg(const User& user, uint32_t mask)
    : player(user.UserNum()), mask(mask), record(SaveSyncRecord(user, mask)) {}

DataArrayMsg::DataArrayMsg(const DataArray* command) {
  MemStream out;
  out << command;
  data = out.TakeBytes();
}

DataArrayPtr DataArrayMsg::Command() const {
  const DataErrorTrap trap;
  BufStream in(data);
  const auto command = in.Get<DataArrayPtr>();
  return in.Eof() && !trap.Failed() ? command : DataArrayPtr();
}

void DataArrayMsg::Print(TextStream& out) const { out << Command() << '\n'; }

// Who may send what

bool JoinResponseMsg::IsAllowedFrom(uint32_t machine) const { return IsHost(machine); }
bool BeginLoadingMsg::IsAllowedFrom(uint32_t machine) const { return IsHost(machine); }
bool StartGameOnTimeMsg::IsAllowedFrom(uint32_t machine) const { return IsHost(machine); }
bool ChangePlayerMsg::IsAllowedFrom(uint32_t machine) const { return SpeaksFor(machine, player); }

// A new host is told again.
bool PlayerLeftMsg::IsAllowedFrom(uint32_t machine) const {
  return !TheNetSession->HasPlayer(player) || SpeaksFor(machine, player);
}

bool NewPlayerMsg::IsAllowedFrom(uint32_t machine) const {
  return IsHost(machine) && IsFreeSeat(player);
}

// A stranger must ask with a JoinRequestMsg, whose mode is checked.
bool AddPlayerRequestMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->HasPlayerOn(machine);
}

bool AddPlayerResponseMsg::IsAllowedFrom(uint32_t machine) const {
  return IsHost(machine) && (!accepted || (Net::GetUser(oldID) && IsFreeSeat(newID)));
}

bool EndGameMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->IsHost() ? TheNetSession->DecidesForAll(machine) : IsHost(machine);
}

bool DataArrayMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->DecidesForAll(machine) && IsRemoteCommand(Command());
}

// What they do

void JoinRequestMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void JoinResponseMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void NewPlayerMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void AddPlayerRequestMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void AddPlayerResponseMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void PlayerLeftMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void ChangePlayerMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void BeginLoadingMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void FinishedLoadingMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void StartGameOnTimeMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void EndGameMsg::Dispatch() { TheNetSession->OnMsg(*this); }
void DataArrayMsg::Dispatch() { DataExecuteRestricted(Command()); }
