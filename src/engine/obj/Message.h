#pragma once

#include "engine/system/data/DataArray.h"

/// A script message on its way from C++: (receiver name argument ...). Build a fresh one for each
/// delivery, since a handler may send the same message again:
///
///   HandleType(Message("song_ended", won, score));
///
/// A message that C++ also receives gets a class, which message tables pass to their handlers:
///
///   struct ScoreMsg : Message {
///     static constexpr char kType[] = "score";
///     using Message::Message;
///     explicit ScoreMsg(int points) : Message(kType, points) {}
///     int Points() const { return Data()->Int(2); }
///   };
class Message {
 public:
  /// The element of a message's array that holds its name, and that of the first argument.
  static constexpr int kNameIndex = 1;
  static constexpr int kFirstArg = 2;

  template <class... Args>
  explicit Message(Symbol type, const Args&... args)
      : mData(DataArray::Of({DataNode(), DataNode(type), ToDataNode(args)...})) {}
  /// Views a message that has arrived.
  explicit Message(DataArray* msg) : mData(msg) {}

  Symbol Type() const { return mData->Sym(kNameIndex); }
  /// Argument `i`, counted from 0.
  DataNode& operator[](int i) const { return mData->Node(kFirstArg + i); }

  DataArray* Data() const { return mData; }
  operator DataArray*() const { return mData; }

 private:
  DataArrayPtr mData;
};
