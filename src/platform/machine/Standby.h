#pragma once

#include <cstdint>

namespace platform {

/// For how long the machine has slept since it was switched on. The Clock leaves that out.
int64_t NanosAsleep();

/// As if it had just slept that long.
void SimulateSleep(int64_t nanos);

}  // namespace platform
