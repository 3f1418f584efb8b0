#pragma once

#include <set>

#include "engine/obj/Object.h"

/// Keeps the players from being told of the same failed upload twice in one session.
class UploadErrorMgr : public Vtn::Object {
 public:
  /// Makes TheUploadErrorMgr. After Net::Init.
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;

  /// `name` is that of the character or band. An error that is to be shown counts as shown.
  bool ShouldDisplayUploadError(int code, std::string_view name);

 private:
  static bool AlwaysShowError(int code);
  static String MakeErrorKey(int code, std::string_view name);

  std::set<String> mShown;
};

extern UploadErrorMgr* TheUploadErrorMgr;
