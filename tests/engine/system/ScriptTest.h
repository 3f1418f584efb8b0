#pragma once

#include <initializer_list>

#include "engine/system/TextStream.h"
#include "support/EngineTest.h"

/// Compares script data by how it prints.
class ScriptTest : public EngineTest {
 protected:
  struct Case {
    const char* script;
    const char* expected;
  };

  template <class T>
  static String Text(const T& value) {
    StringStream text;
    text << value;
    return text.Str();
  }

  static void ExpectValues(std::initializer_list<Case> cases) {
    for (const Case& c : cases) EXPECT_EQ(Text(Script(c.script)), c.expected) << c.script;
  }
};
