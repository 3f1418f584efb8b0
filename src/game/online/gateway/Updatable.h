#pragma once

class Message;

/// Turns the answer to a request into the game's own data. It runs on the main thread when the call
/// has succeeded, before the requester hears of that.
class Updatable {
 public:
  virtual ~Updatable() = default;

  /// `completion` is the message that the requester is about to get.
  virtual void Update(Message* completion) = 0;
};
