#pragma once

#include <string_view>

#include "engine/rnd/scene/RndDir.h"

/// One player's mark on the crowd meter, in whose scene it lives.
class CrowdMeterIcon : public RndDir {
 public:
  OBJ_CLASS_NAME("CrowdMeterIcon")

  void SetIcon(std::string_view text);
};
