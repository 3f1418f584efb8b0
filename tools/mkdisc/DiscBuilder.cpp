#include "mkdisc/DiscBuilder.h"

#include <algorithm>
#include <atomic>
#include <thread>

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/os/file/StreamChecksum.h"
#include "mkdisc/Manifest.h"
#include "mkdisc/ScriptLock.h"
#include "mkdisc/scene/SceneWriter.h"
#include "platform/machine/Storage.h"

namespace mkdisc {
namespace {

void CopyFile(Job& job) {
  if (const std::optional<String> text = job.Read(job.Source())) job.Write(job.Source(), *text);
}

class DiscBuilder {
 public:
  DiscBuilder(const BuildOptions& options, const Toolset& toolset)
      : mOptions(options), mConverters(toolset.converters) {
    mConverters.push_back({".dta", &CopyFile});
    mConverters.push_back({".scene", [this](Job& job) { CompileScene(mWriter, job); }});
    mConverters.push_back({".scenes", [this](Job& job) { CompileScenes(mWriter, job); }});
    for (const auto& [key, hook] : toolset.hooks) mWriter.AddHook(key, hook);
  }

  BuildReport Build() {
    if (!ReadLayouts()) return mReport;
    mBefore = Manifest::Read(ManifestPath());
    Plan(String(FileRoot()));
    RunTasks();
    for (Task& task : mTasks) Record(task);
    const std::map<String, String> makers = ClaimOutputs();
    RemoveStaleOutputs(makers);
    WriteChecksums(makers);
    if (!mAfter.Write(ManifestPath())) mReport.errors.push_back("Cannot write " + ManifestPath());
    return mReport;
  }

 private:
  struct Task {
    String source;
    const Converter* converter = nullptr;
    Manifest::Entry result;
    String error;
    std::vector<String> remarks;
  };

  String ManifestPath() const { return mOptions.discFolder + ".manifest"; }
  String InData(std::string_view path) const { return FileMakePath(mOptions.dataFolder, path); }
  String OnDisc(std::string_view path) const { return FileMakePath(mOptions.discFolder, path); }

  bool ReadLayouts() {
    const DataErrorTrap trap;
    if (!platform::StatusOf(mOptions.dataFolder)) {
      ScriptError(nullptr, "There is no folder %s", mOptions.dataFolder);
    }
    if (mOptions.dataFolder == mOptions.discFolder) {
      ScriptError(nullptr, "What is made needs another folder than %s", mOptions.dataFolder);
    }
    mWriter.AddLayoutFolder(InData(kLayoutFolder));
    if (trap.Failed()) mReport.errors.push_back(trap.Error());
    return !trap.Failed();
  }

  void Plan(const String& folder) {
    for (const String& name : platform::ListFolder(InData(folder))) {
      const String source = FileMakePath(folder, name);
      const std::optional<platform::FileStatus> status = platform::StatusOf(InData(source));
      if (!status || name.starts_with('.') || InData(source) == mOptions.discFolder) continue;
      if (status->isFolder) {
        Plan(source);
      } else if (const Converter* converter = ConverterFor(name)) {
        PlanFile(source, converter);
      }
    }
  }

  void PlanFile(const String& source, const Converter* converter) {
    const auto before = mBefore.entries.find(source);
    if (before != mBefore.entries.end() && IsUpToDate(source, before->second)) {
      mAfter.entries.insert(*before);
      ++mReport.upToDate;
    } else {
      mTasks.push_back({source, converter});
    }
  }

  const Converter* ConverterFor(std::string_view name) const {
    const Converter* best = nullptr;
    for (const Converter& converter : mConverters) {
      const bool isLonger = !best || converter.suffix.size() > best->suffix.size();
      if (isLonger && name.ends_with(converter.suffix)) best = &converter;
    }
    return best;
  }

  /// A disc that was copied here may have been built from another data folder.
  bool IsUpToDate(const String& source, const Manifest::Entry& entry) const {
    const auto unchanged = [](const auto& input) { return Stamp(input.first) == input.second; };
    const auto exists = [&](const String& path) { return !!platform::StatusOf(OnDisc(path)); };
    return entry.inputs.contains(InData(source)) && std::ranges::all_of(entry.inputs, unchanged) &&
           std::ranges::all_of(entry.outputs, exists);
  }

  void RunTasks() {
    std::atomic<size_t> next = 0;
    const auto work = [&] {
      for (size_t i = next++; i < mTasks.size(); i = next++) Run(mTasks[i]);
    };
    std::vector<std::jthread> helpers;
    for (int i = 1; i < mOptions.threads; ++i) helpers.emplace_back(work);
    work();
  }

  void Run(Task& task) const {
    const Converter& converter = *task.converter;
    Job job(task.source, mOptions.dataFolder, mOptions.discFolder);
    job.Input(converter.codeFolder.empty() || mOptions.codeFolder.empty()
                  ? mOptions.program
                  : FileMakePath(mOptions.codeFolder, converter.codeFolder));
    converter.convert(job);
    job.Finish();
    task.error = job.Error();
    task.remarks = job.Remarks();
    task.result.outputs = job.Outputs();
    // An entry without inputs is never up to date, so a failed job runs again.
    if (job.Failed()) return;
    for (const String& input : job.Inputs()) task.result.inputs[input] = Stamp(input);
  }

  void Record(Task& task) {
    if (task.error.empty()) {
      ++mReport.converted;
      std::ranges::move(task.remarks, std::back_inserter(mReport.remarks));
    } else {
      mReport.errors.push_back(task.error);
      if (task.converter->keepsFormer) task.result.outputs = mBefore.entries[task.source].outputs;
    }
    mAfter.entries[task.source] = std::move(task.result);
  }

  /// The source of each output. Two sources of one output are an error, and both run again.
  std::map<String, String> ClaimOutputs() {
    std::map<String, String> makers;
    for (auto& [source, entry] : mAfter.entries) {
      for (const String& output : entry.outputs) {
        const String& maker = makers.emplace(output, source).first->second;
        if (maker == source) continue;
        mReport.errors.push_back(MakeString("%s and %s both make %s", maker, source, output));
        entry.inputs.clear();
        mAfter.entries[maker].inputs.clear();
      }
    }
    return makers;
  }

  void RemoveStaleOutputs(const std::map<String, String>& makers) {
    for (const auto& [source, entry] : mBefore.entries) {
      for (const String& output : entry.outputs) {
        if (makers.contains(output) || !FileIsSafePath(output)) continue;
        if (!platform::Remove(OnDisc(output))) mReport.errors.push_back("Cannot remove " + output);
      }
    }
  }

  /// Lists the charts, since scores count only on charts that nobody has changed.
  void WriteChecksums(const std::map<String, String>& makers) {
    String table;
    for (const auto& [output, source] : makers) {
      if (FileGetExt(output) != "mid") continue;
      const std::vector<uint8_t> chart =
          FileReadAll(OnDisc(output)).value_or(std::vector<uint8_t>());
      for (const uint8_t byte : Sha1(chart)) table += MakeString("%02x", byte);
      table += MakeString("  %s\n", output);
    }
    if (!platform::WriteWholeFile(OnDisc(kChecksumFile), table)) {
      mReport.errors.push_back("Cannot write " + OnDisc(kChecksumFile));
    }
  }

  const BuildOptions& mOptions;
  std::vector<Converter> mConverters;
  SceneWriter mWriter;
  Manifest mBefore;
  Manifest mAfter;
  std::vector<Task> mTasks;
  BuildReport mReport;
};

}  // namespace

void CompileScene(SceneWriter& writer, Job& job) {
  const std::optional<String> text = job.Read(job.Source());
  if (!text) return;
  std::vector<String> inputs{kLayoutFolder};
  auto lock = LockScripts();
  const SceneContainer scene =
      writer.Compile(*text, job.Input(job.Source()), FileGetPath(job.Source()), inputs);
  lock.unlock();
  for (const String& input : inputs) job.Input(input);
  job.Write(job.WithExtension(String(".") + kSceneExtension), SceneBytes(scene));
}

void CompileScenes(SceneWriter& writer, Job& job) {
  const std::optional<String> text = job.Read(job.Source());
  if (!text) return;
  std::vector<String> inputs{kLayoutFolder};
  auto lock = LockScripts();
  const std::map<String, SceneContainer> scenes =
      writer.CompileSeveral(*text, job.Input(job.Source()), FileGetPath(job.Source()), inputs);
  lock.unlock();
  for (const String& input : inputs) job.Input(input);
  for (const auto& [path, scene] : scenes)
    job.Write(path + "." + kSceneExtension, SceneBytes(scene));
}

BuildReport BuildDisc(const BuildOptions& options, const Toolset& toolset) {
  return DiscBuilder(options, toolset).Build();
}

}  // namespace mkdisc
