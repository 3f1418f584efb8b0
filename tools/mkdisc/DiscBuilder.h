#pragma once

#include <vector>

#include "mkdisc/Converter.h"

namespace mkdisc {

/// Full paths.
struct BuildOptions {
  String dataFolder;
  String discFolder;
  /// Where the converters' code is, and the program that was built from it.
  String codeFolder;
  String program;
  int threads = 1;
};

struct BuildReport {
  int converted = 0;
  int upToDate = 0;
  /// Each names its file, and its line where it has one.
  std::vector<String> errors;
};

/// Brings the disc up to date with the data folder: copies scripts, compiles scenes and runs the
/// toolset's converters on whatever has changed, and removes what no source makes any more. A file
/// that no converter takes is only there for others to read. Needs SystemInit.
BuildReport BuildDisc(const BuildOptions& options, const Toolset& toolset);

}  // namespace mkdisc
