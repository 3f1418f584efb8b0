#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/system/String.h"

class NetMessage;

/// Numbers the kinds of net message. A kind's code is its place in the order of registration, so
/// that order is part of the protocol. Owned by Net.
class NetMessageFactory {
 public:
  using Creator = std::unique_ptr<NetMessage> (*)();

  NetMessageFactory();
  ~NetMessageFactory();

  /// A name that is registered again keeps its first code.
  void RegisterNetMessage(std::string_view name, Creator creator);

  template <class... Messages>
  void Register() {
    (RegisterNetMessage(Messages::kName, &NewNetMessage<Messages>), ...);
  }

  /// An unknown name is reported, and gives 0.
  uint8_t GetNetMessageByteCode(std::string_view name) const;
  /// An empty message to load into; null for an unknown code.
  std::unique_ptr<NetMessage> CreateNetMessage(uint8_t code) const;

 private:
  struct TypeCreatorPair {
    String name;
    Creator creator = nullptr;
  };

  template <class T>
  static std::unique_ptr<NetMessage> NewNetMessage() {
    return std::make_unique<T>();
  }

  std::vector<TypeCreatorPair> mTypes;
};

extern NetMessageFactory* TheNetMessageFactory;
