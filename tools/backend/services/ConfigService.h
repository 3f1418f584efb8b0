#pragma once

#include "backend/Service.h"

namespace Dideze {

/// Gives each game that logs in a script to run, the same in every language.
class ConfigService : public Service {
 public:
  explicit ConfigService(BackEndServer& server);

  void SetScript(String script) { mScript = std::move(script); }

 private:
  void GetConfig(const String&, String*, String* script) { *script = mScript; }

  String mScript;
};

}  // namespace Dideze
