#include "game/menus/friends/MessagingProvider.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/MakeString.h"
#include "middleware/backend/console/NintendoClient.h"

std::unique_ptr<MessagingProvider> MessagingProvider::sMessagingProvider;

namespace {

uint64_t FriendKeyOf(const OnlineMessage& message) {
  return Dideze::NintendoClient::PrincipalIDToFriendKey(message.senderID);
}

}  // namespace

void MessagingProvider::Init() {
  sMessagingProvider = std::make_unique<MessagingProvider>();
  sMessagingProvider->SetName("messaging_provider", ObjectDir::sMainDir);
}

void MessagingProvider::Terminate() { sMessagingProvider.reset(); }

DataNode MessagingProvider::Handle(DataArray* msg, bool warn) {
  using Self = MessagingProvider;
  static const MessageTable<Self> kMessages{
      {"cleanup", &Self::CleanUp},
      {"enumerate_messages", &Self::EnumerateMessages},
      {"delete_message", &Self::DeleteMessage},
      {"get_gid", &Self::GetGID},
      {"get_senderid", &Self::GetSenderID},
      {"get_subject", &Self::GetSubject},
      {"get_textbody", &Self::GetTextBody},
      {"get_messages_count", &Self::NumData},
      {"platform_mgr_op_complete", &Self::OnEnumerated},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void MessagingProvider::EnumerateMessages() {
  mArriving.clear();
  ThePlatformMgr->EnumerateMessages(0, mArriving, this);
}

bool MessagingProvider::OnEnumerated(bool success) {
  if (success) mMessages = std::exchange(mArriving, {});
  return true;
}

void MessagingProvider::DeleteMessage(int row) const {
  if (Holds(row)) ThePlatformMgr->DeleteMessage(mMessages[row].id);
}

String MessagingProvider::GetSenderID(int row) const {
  return Holds(row) ? std::to_string(FriendKeyOf(mMessages[row])) : "";
}

Symbol MessagingProvider::GetTextBody(int row) {
  if (!Holds(row)) return {};
  const OnlineMessage& message = mMessages[row];
  const size_t separator = message.body.find(';');
  mLastKey = separator == String::npos ? "" : message.body.substr(separator + 1);
  return Symbol(MakeString("%s (%012llu)%s", PlatformMgr::ConvertUsername(message.senderName),
                           FriendKeyOf(message), message.body.substr(0, separator)));
}
