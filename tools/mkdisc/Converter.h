#pragma once

// How a kind of source file gets onto the disc. An area keeps its converters and computed fields in
// a sub-folder with a library of its own, and has one line in main/Main.cpp.

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/system/data/DataArray.h"
#include "mkdisc/scene/FieldValues.h"

namespace mkdisc {

/// The conversion of one source file. It notes what is read and written, so that the next build can
/// tell whether to do it again. Paths start at the top of the data folder, or of the disc.
class Job {
 public:
  Job(String source, String dataFolder, String discFolder);

  const String& Source() const { return mSource; }
  const String& DataFolder() const { return mDataFolder; }
  const String& DiscFolder() const { return mDiscFolder; }
  /// A path that the source gives relative to itself.
  String Beside(std::string_view path) const;
  /// The source's own path with another extension, given with its dot.
  String WithExtension(std::string_view extension) const;

  /// The operating system's path for a file that the result depends on. An absolute path, such as
  /// that of an installed font, stays as it is.
  String Input(std::string_view path);
  /// Whether a song beside the source names it. It is then no sample or texture of its own.
  bool IsPartOfSong();
  /// Fails the job when the file cannot be read.
  std::optional<String> Read(std::string_view path);
  /// A file of script data with its includes, loops and templates expanded as in a scene source.
  /// Empty when the job has failed.
  DataArrayPtr ReadData(std::string_view path);

  /// The file takes its place on the disc when the job finishes, and only if nothing has failed.
  void Write(std::string_view path, std::string_view bytes);
  void Write(std::string_view path, std::span<const uint8_t> bytes);
  /// Puts all that was written on the disc, or fails and leaves what was there.
  void Finish();

  /// The first reason stays. A script error, as from a missing key, also fails the job.
  void Fail(std::string_view why);
  bool Failed() const;
  /// For whoever made the source, who may have meant it so.
  void Remark(std::string_view what);
  const std::vector<String>& Remarks() const { return mRemarks; }
  const String& Error() const { return mTrap.Failed() && mError.empty() ? mTrap.Error() : mError; }

  /// Full paths.
  const std::vector<String>& Inputs() const { return mInputs; }
  const std::vector<String>& Outputs() const { return mOutputs; }

 private:
  String mSource;
  String mDataFolder;
  String mDiscFolder;
  std::vector<String> mInputs;
  std::map<String, String> mWritten;  ///< The bytes by path.
  std::vector<String> mOutputs;
  String mError;
  std::vector<String> mRemarks;
  DataErrorTrap mTrap;
};

struct Converter {
  /// The end of the names that it takes, such as ".svg". The longest match wins.
  String suffix;
  /// Runs on any thread, beside other jobs. It may read the arrays that Job gives it, but not run
  /// commands.
  std::function<void(Job&)> convert;
  /// A slow converter names the sub-folder of tools/mkdisc that holds its code, and is then run
  /// again only when that or an input changes. The others run again whenever mkdisc is rebuilt.
  String codeFolder;
  /// When a source fails, what an earlier build made of it stays.
  bool keepsFormer = false;
};

/// What the areas add to the data compiler.
struct Toolset {
  std::vector<Converter> converters;
  /// By the key of their computed field, such as "Mesh.shape".
  std::map<Symbol, FieldHook> hooks;
};

}  // namespace mkdisc
