#pragma once

#include <optional>
#include <string>
#include <vector>

namespace platform {

/// Runs a program from the search path to its end, with no shell between, and gives what it wrote
/// to its standard output. Nothing when it cannot be run or reports failure. Safe on any thread.
std::optional<std::string> RunProgram(std::vector<std::string> command);

}  // namespace platform
