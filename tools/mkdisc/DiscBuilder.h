#pragma once

#include <vector>

#include "mkdisc/Converter.h"

namespace mkdisc {

class SceneWriter;

/// In the data folder.
inline constexpr char kLayoutFolder[] = "layouts";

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
  /// About sources that were converted all the same.
  std::vector<String> remarks;
};

/// Builds the scene whose source is the job's.
void CompileScene(SceneWriter& writer, Job& job);
/// The same for a source that holds several.
void CompileScenes(SceneWriter& writer, Job& job);

/// Brings the disc up to date with the data folder: copies scripts, compiles scenes and runs the
/// toolset's converters on whatever has changed, and removes what no source makes any more. A file
/// that no converter takes is only there for others to read. Needs SystemInit.
BuildReport BuildDisc(const BuildOptions& options, const Toolset& toolset);

}  // namespace mkdisc
