#include "game/online/service/ServiceTest.h"

#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "support/backend/OwnPorts.h"

Bytes Wire(std::string_view spelling) {
  Bytes bytes;
  for (size_t at = 0; at < spelling.size(); ++at) {
    if (spelling[at] == '\'') {
      const std::string_view text = spelling.substr(at + 1, spelling.find('\'', at + 1) - at - 1);
      bytes.push_back(static_cast<uint8_t>(2 * text.size() + 1));
      bytes.push_back(0);
      for (const char letter : text) bytes.push_back(letter);
      bytes.insert(bytes.end(), text.size() + 1, 0);
      at += text.size() + 1;
    } else if (spelling[at] != ' ') {
      bytes.push_back(
          static_cast<uint8_t>(std::stoi(String(spelling.substr(at++, 2)), nullptr, 16)));
    }
  }
  return bytes;
}

void TappedBackEnd::Receive(Dideze::EndPoint* connection, Dideze::Buffer* message) {
  if (standIn) return standIn(connection, message);
  const std::span<const uint8_t> bytes = message->GetContent();
  const uint8_t protocolID = bytes[4] & 0x7F;
  if (protocolID < 102 || protocolID > 107) return BackEndServer::Receive(connection, message);
  requests.emplace_back(bytes.begin() + 8, bytes.end()).front() = bytes[4];
  if (silent) return;
  if (!answer) return BackEndServer::Receive(connection, message);

  Dideze::Message response;
  Dideze::AddValues(response, protocolID, true);
  response.AppendRaw(&bytes[5], 4);
  response.AppendRaw(answer->data(), answer->size());
  connection->_Send(response.GetBuffer(), Dideze::EndPoint::kReliable);
}

DataNode Requester::Handle(DataArray* msg, bool) {
  const OrbhallOpCompleteMsg answer(msg);
  String text = MakeString("%d %d", answer.Success(), answer.GetCode());
  if (answer.CallerValue().Type() == kDataInt) {
    text += MakeString(" %d", answer.CallerValue().Int());
  } else {
    for (const DataNode& error : answer.CallerValue().Array()->Nodes()) {
      text += MakeString(" (%d %s)", error.Array()->Int(0), error.Array()->Str(1));
    }
  }
  answers.push_back(text);
  return 1;
}

void ServiceTest::SetUp() {
  Launch({"--width", "160", "--height", "90", "--name", "Ann"});
  Game().SetDrawing(false);
  UseOwnPorts();
  Owner().SetSaveState(kSaveStateValid);
  StartAnotherBackEnd();
}

void ServiceTest::StartAnotherBackEnd() {
  mBackEnd.reset();
  mBackEnd.emplace([](const String& password) -> std::unique_ptr<Dideze::BackEndServer> {
    return std::make_unique<TappedBackEnd>(password);
  });
}

Profile& ServiceTest::Owner() { return *TheProfileMgr->GetProfileFromPad(0); }

TourDuviLocal& ServiceTest::NewBand(std::string_view name) {
  Owner().AddNewDuvi(std::make_unique<TourDuviLocal>(name, "town"));
  return *Owner().GetDuvi(Owner().NumBands() - 1);
}

void ServiceTest::LogIn() {
  Script("{platform_mgr connect}");
  ASSERT_TRUE(RunUntil([] { return Orbhall->IsConnected(); }));
  RunSeconds(1);
}

String ServiceTest::AwaitAnswer(float maxSeconds) {
  if (!RunUntil([&] { return !mRequester.answers.empty(); }, maxSeconds)) return "none";
  EXPECT_EQ(mRequester.answers.size(), 1u);
  return std::exchange(mRequester.answers, {}).front();
}
