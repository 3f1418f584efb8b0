#pragma once

#include <memory>
#include <vector>

#include "engine/os/user/OnlineService.h"
#include "engine/ui/list/ListProvider.h"

/// The messages that others have left for the player, by their subjects. An enumeration's list
/// takes the place of the last some frames later. Scripts know it as "messaging_provider". A row
/// outside the list has no text, and nothing can be done to it.
class MessagingProvider : public ListProviderObject {
 public:
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override { return static_cast<int>(mMessages.size()); }
  String Text(int, int data, Symbol) const override { return GetSubject(data); }
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }

  void CleanUp() { mMessages.clear(); }
  void EnumerateMessages();
  bool OnEnumerated(bool success);
  void DeleteMessage(int row) const;

  String GetSubject(int row) const { return Holds(row) ? mMessages[row].subject : ""; }
  /// The sender's friend key.
  String GetSenderID(int row) const;
  /// The sender, and the body up to its first ";".
  Symbol GetTextBody(int row);
  /// What followed that ";" in the last body that was asked for: an invitation's gathering.
  const String& GetGID() const { return mLastKey; }

 private:
  static std::unique_ptr<MessagingProvider> sMessagingProvider;

  bool Holds(int row) const { return row >= 0 && row < NumData(); }

  std::vector<OnlineMessage> mMessages;
  std::vector<OnlineMessage> mArriving;
  String mLastKey;
};
