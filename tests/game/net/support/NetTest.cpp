#include "game/net/support/NetTest.h"

#include "engine/obj/Message.h"
#include "engine/os/stream/BufStream.h"
#include "engine/system/TextStream.h"
#include "game/net/Net.h"
#include "game/net/messages/NetMessageFactory.h"

namespace {

constexpr int kMaxFrames = 600;

constexpr char kNetConfig[] = R"(
  (net
     (session (join_wait_time 2000) (game_start_delay 500) (connection_timeout 3000)
        (max_connection_silence 3000) (discovery_port 0) (remote_commands (choir cheer)))
     (server (address "") (port 1) (login_timeout 3000) (name "Ann") (access_key "key")
        (guest_password "guest-secret") (password "secret"))
     (session_mgr (searching_interval 1000))
     (emulator (bandwidth -1 64000) (jitter 0 0) (latency 10 20) (dropprob 0 0))))";

}  // namespace

DataNode EventLog::Handle(DataArray* msg, bool) {
  StringStream line;
  line << msg->Sym(Message::kNameIndex);
  for (const DataNode& argument : msg->Nodes(Message::kFirstArg)) {
    if (argument.Type() == kDataObject) {
      line << (argument.GetObj() ? " object" : " null");
    } else {
      line << ' ' << argument;
    }
  }
  mEvents.push_back(line.Str());
  return DataNode::Unhandled();
}

NetBlob Hex(std::string_view digits) {
  NetBlob bytes;
  for (size_t i = 0; i < digits.size(); ++i) {
    if (digits[i] == '\'') {
      while (digits[++i] != '\'') bytes.push_back(digits[i]);
    } else if (digits[i] != ' ') {
      bytes.push_back(std::stoi(String(digits.substr(i++, 2)), nullptr, 16));
    }
  }
  return bytes;
}

NetBlob PayloadOf(const NetMessage& msg) {
  MemStream out;
  msg.Save(out);
  return out.TakeBytes();
}

NetBlob FrameOf(const NetMessage& msg) {
  NetBlob frame = PayloadOf(msg);
  frame.insert(frame.begin(), msg.ByteCode());
  return frame;
}

NetTest::NetTest() : EngineTest(kNetConfig), OtherMachines(mWarnings) {}

void NetTest::Frame() {
  StepMs(1000.0 / 60);
  TheNet->Poll();
}

void NetTest::RunUntil(const std::function<bool()>& done) {
  for (int frame = 0; !done(); ++frame) {
    ASSERT_LT(frame, kMaxFrames) << "It did not happen";
    Frame();
  }
}

void OtherMachines::InterceptFrames() {
  TheNetMessenger->SetCarrier([this](const auto& envelope) { mSent.push_back(envelope); });
}

void OtherMachines::ReceiveFrame(uint32_t from, NetBlob frame, uint32_t stamp) {
  TheNetMessenger->Receive({from, std::move(frame), stamp});
  TheNetMessenger->Poll();
}

bool OtherMachines::IsDropped(uint32_t from, const NetMessage& msg) {
  Receive(from, msg);
  return mDropReports.Take("Dropped") == 1;
}

std::vector<String> OtherMachines::TakeSent() {
  std::vector<String> lines;
  for (const NetMessenger::Envelope& envelope : std::exchange(mSent, {})) {
    const auto msg = TheNetMessageFactory->CreateNetMessage(envelope.frame.front());
    lines.push_back(MakeString("%u %s", envelope.machine, msg->Name()));
  }
  return lines;
}

void OtherMachines::LoadSent(NetMessage& msg) const {
  for (const NetMessenger::Envelope& envelope : mSent) {
    if (envelope.frame.front() != msg.ByteCode()) continue;
    BufStream payload(std::span(envelope.frame).subspan(1));
    return msg.Load(payload);
  }
  ADD_FAILURE() << msg.Name() << " was not sent";
}
