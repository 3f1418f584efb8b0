#pragma once

#include <memory>

#include "engine/system/String.h"

namespace Dideze {
class BackEndServer;
}

/// The back end in the test's own process, on free ports and with the game's keys. It runs as the
/// game polls, on the same clock. Make it after Net::Init: it gives the game its address, and the
/// test then logs in with {server login}. It logs the game out as it goes.
class LocalBackEnd {
 public:
  using Factory = std::unique_ptr<Dideze::BackEndServer> (*)(const String& guestPassword);

  /// `make` gives a kind of back end other than the usual.
  LocalBackEnd(Factory make = nullptr);
  ~LocalBackEnd();

  Dideze::BackEndServer* operator->() const { return mServer.get(); }
  String Address() const;
  /// It vanishes without a word.
  void Kill();
  /// Another takes its place, which knows nobody.
  void Restart();

 private:
  void Start(uint16_t port);

  Factory mMake;
  std::unique_ptr<Dideze::BackEndServer> mServer;
};
