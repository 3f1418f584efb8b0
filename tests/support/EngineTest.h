#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ostream>
#include <string_view>

#include "engine/system/data/DataArray.h"
#include "support/TempFolder.h"
#include "support/WarningWatch.h"

/// The foundation, running on a stepped clock with an empty disc and user folder of its own and no
/// devices. Any warning that the test does not claim from mWarnings fails it.
class EngineTest : public testing::Test {
 public:
  /// Runs script text and gives the value of its last element.
  static DataNode Script(std::string_view text);
  /// Script text as an array, unevaluated.
  static DataArrayPtr Data(std::string_view text);
  static void StepMs(double ms);

 protected:
  /// `config` is the text of the configuration.
  explicit EngineTest(std::string_view config = "");
  ~EngineTest() override;

  WarningWatch mWarnings;
  TempFolder mDisc;
  TempFolder mUserFolder;
};

// How GoogleTest shows script values.
void PrintTo(Symbol symbol, std::ostream* out);
void PrintTo(const DataNode& node, std::ostream* out);
