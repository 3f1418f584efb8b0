#pragma once

// The back end's side of an AnyObjectHolder. It does without the process's prototypes, which come
// and go with the clients of a station that shares the process.

#include "middleware/backend/data/AnyObjectHolder.h"

namespace Dideze {

/// An object of one kind. Any other kind fails the message.
template <class Kind>
struct Held : Kind {
  void Add(Message& message) const {
    AddValues(message, String(Kind::kTypeName));
    HolderBody::Add(message, [this](Message& body) { this->StreamIn(body); });
  }

  void Extract(Message& message) {
    String type;
    if (!ExtractValues(message, type) || type != Kind::kTypeName) return message.SetError();
    HolderBody::Extract(message, [this](Message& body) { this->StreamOut(body); });
  }
};

/// An object of any kind, unopened.
struct HeldAnything {
  String type;
  Buffer body;
  static constexpr std::tuple kFields{&HeldAnything::type, &HeldAnything::body};
};

}  // namespace Dideze
