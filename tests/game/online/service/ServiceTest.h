#pragma once

#include <optional>

#include "backend/BackEndServer.h"
#include "e2e/harness/AppTest.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/online/gateway/OrbhallGateway.h"

class Profile;
class TourDuviLocal;

using Bytes = std::vector<uint8_t>;

/// Spells out bytes: pairs of hexadecimal digits, and 'texts' with their counts and terminators,
/// padded to twice their length as the game's are.
Bytes Wire(std::string_view spelling);

/// The back end, with the requests of the game's own protocols on record and open to tampering.
class TappedBackEnd : public Dideze::BackEndServer {
 public:
  using BackEndServer::BackEndServer;

  /// Each from its protocol byte on, without the call id.
  std::vector<Bytes> requests;
  bool silent = false;
  /// While set, every answer is a success with these bytes, from the method id on.
  std::optional<Bytes> answer;
  /// While set, it gets the requests of all protocols in the back end's place.
  std::function<void(Dideze::EndPoint*, Dideze::Buffer*)> standIn;

 private:
  void Receive(Dideze::EndPoint* connection, Dideze::Buffer* message) override;
};

/// Notes each completion as "success code value".
class Requester : public Vtn::Object {
 public:
  DataNode Handle(DataArray* msg, bool) override;

  std::vector<String> answers;
};

/// The game at its title, with a loaded profile and a back end to which it has yet to log in.
class ServiceTest : public AppTest {
 protected:
  void SetUp() override;

  TappedBackEnd& BackEnd() { return static_cast<TappedBackEnd&>(*mBackEnd->operator->()); }
  static Profile& Owner();
  static TourDuviLocal& NewBand(std::string_view name);

  /// It has never heard of anybody.
  void StartAnotherBackEnd();
  /// Waits for all that follows a login, too.
  void LogIn();
  /// The requester's only answer since the last.
  String AwaitAnswer(float maxSeconds = 1);

  std::optional<LocalBackEnd> mBackEnd;
  Requester mRequester;
};
