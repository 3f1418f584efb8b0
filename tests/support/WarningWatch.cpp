#include "support/WarningWatch.h"

#include <gtest/gtest.h>

WarningWatch::WarningWatch() {
  mOuterHandler = SetWarningHandler([this](std::string_view warning) {
    const std::scoped_lock lock(mMutex);
    mWarnings.emplace_back(warning);
  });
}

WarningWatch::~WarningWatch() {
  SetWarningHandler(std::move(mOuterHandler));
  for (const String& warning : mWarnings) ADD_FAILURE() << "Unexpected warning: " << warning;
}

std::vector<String> WarningWatch::Take() {
  const std::scoped_lock lock(mMutex);
  return std::exchange(mWarnings, {});
}

int WarningWatch::Take(std::string_view text) {
  const std::scoped_lock lock(mMutex);
  return std::erase_if(mWarnings,
                       [text](const String& warning) { return Contains(warning, text); });
}
