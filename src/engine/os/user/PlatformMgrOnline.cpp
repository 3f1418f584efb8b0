// The platform manager's dealings with the network and the online service.

#include <charconv>
#include <future>
#include <thread>

#include "engine/os/BinStream.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Locale.h"
#include "platform/net/Ipv4.h"

/// Asks the name server on a thread of its own. It may never answer, so nothing waits for that
/// thread, not even the end of the program.
class PlatformMgr::NameLookup {
 public:
  explicit NameLookup(const String& host) {
    std::promise<String> answer;
    mAnswer = answer.get_future();
    std::thread([host, answer = std::move(answer)]() mutable {
      const auto address = platform::LookUpHost(host);
      answer.set_value(address ? platform::FormatDottedAddress(*address) : "");
    }).detach();
  }

  bool IsFinished() const {
    return mAnswer.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
  }
  const String& Address() const { return mAnswer.get(); }

 private:
  std::shared_future<String> mAnswer;
};

PlatformMgr::PlatformMgr(std::string_view discFile) : mDiscFile(discFile) {}
PlatformMgr::~PlatformMgr() = default;

void PlatformMgr::SetConnected(bool connected) {
  if (std::exchange(mConnected, connected) != connected) {
    Export(ConnectionStatusChangedMsg(connected));
  }
}

bool PlatformMgr::OpenNintendoConnection() {
  SetConnected(IsOnlineAvailable());
  return mConnected;
}

void PlatformMgr::DoDNSLookup(std::string_view host) {
  const bool isName = !platform::ParseDottedAddress(String(host));
  mLookup = isName ? std::make_unique<NameLookup>(String(host)) : nullptr;
  mLookedUp = host;
}

bool PlatformMgr::FinishDNSLookup(String& address) {
  if (mLookup && !mLookup->IsFinished()) return false;
  address = mLookup ? mLookup->Address() : mLookedUp;
  return true;
}

String PlatformMgr::GetNameForLocalLB(int pad) const {
  const String name = ConvertUsername(GetUsernameFull());
  return name.empty() ? GetName(pad) : name;
}

bool PlatformMgr::EnumerateFriends(int, std::vector<Friend>& friends, Vtn::Object* requester,
                                   FriendType type) {
  return mOnline && mOnline->EnumerateFriends(type, friends, requester);
}

bool PlatformMgr::EnumerateMessages(int, std::vector<OnlineMessage>& messages,
                                    Vtn::Object* requester) {
  return mOnline && mOnline->EnumerateMessages(messages, requester);
}

void PlatformMgr::DeleteMessage(uint32_t id) {
  if (mOnline) mOnline->DeleteMessage(id);
}

void PlatformMgr::SendMsg(const Friend& to, std::string_view subject, std::string_view body,
                          BinStream& attachment) {
  if (!mOnline) return;
  const String sender = ASCIItoUTF8(ConvertUsername(GetUsernameFull()));
  mOnline->SendMessage(to, MakeString("%s %s", subject, sender),
                       MakeString("%s;%u", body, attachment.Get<uint32_t>()));
}

void PlatformMgr::AcceptInvite(std::string_view gatheringID) {
  uint32_t id = 0;
  std::from_chars(gatheringID.data(), gatheringID.data() + gatheringID.size(), id);
  Export(InviteAcceptedMsg(0, id, false));
}
