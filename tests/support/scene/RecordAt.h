#pragma once

#include <cstdint>
#include <initializer_list>

#include "engine/system/MakeString.h"

/// Members of a layout, and the revisions that have them.
struct RecordField {
  const char* members;
  int from = 0;
  int to = INT32_MAX;
};

/// The `with_layout` of a record as it was at one revision.
inline String RecordAt(int rev, std::initializer_list<RecordField> fields) {
  String layout = MakeString("(with_layout (revision %d)", rev);
  for (const RecordField& field : fields) {
    if (rev >= field.from && rev <= field.to) layout += field.members;
  }
  return layout + ")";
}
