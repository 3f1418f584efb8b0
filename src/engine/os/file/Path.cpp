#include "engine/os/file/Path.h"

#include <algorithm>
#include <vector>

#include "engine/system/Locale.h"
#include "platform/machine/Storage.h"

namespace {

constexpr std::string_view kSeparators = "/\\";
constexpr std::string_view kParent = "..";

using Steps = std::vector<std::string_view>;

bool IsAbsolute(std::string_view path) { return path.starts_with('/') || path.starts_with('\\'); }

std::string_view NameOf(std::string_view path) {
  const size_t separator = path.find_last_of(kSeparators);
  return separator == path.npos ? path : path.substr(separator + 1);
}

/// Removes and returns what comes before the first separator.
std::string_view TakeStep(std::string_view& path) {
  const std::string_view step = path.substr(0, path.find_first_of(kSeparators));
  path.remove_prefix(std::min(path.size(), step.size() + 1));
  return step;
}

void Walk(Steps& steps, std::string_view path, bool absolute) {
  while (!path.empty()) {
    const std::string_view step = TakeStep(path);
    if (step.empty() || step == ".") continue;
    if (step != kParent) {
      steps.push_back(step);
    } else if (!steps.empty() && steps.back() != kParent) {
      steps.pop_back();
    } else if (!absolute) {
      steps.push_back(kParent);
    }
  }
}

Steps StepsOf(std::string_view path) {
  Steps steps;
  Walk(steps, path, IsAbsolute(path));
  return steps;
}

String Join(const Steps& steps, bool absolute) {
  if (steps.empty()) return absolute ? "/" : ".";
  String path;
  for (std::string_view step : steps) {
    if (absolute || !path.empty()) path += '/';
    path += step;
  }
  return path;
}

}  // namespace

String FileGetPath(std::string_view path) {
  const size_t separator = path.find_last_of(kSeparators);
  if (separator == path.npos) return ".";
  return String(path.substr(0, std::max<size_t>(separator, 1)));
}

String FileGetName(std::string_view path) { return String(NameOf(path)); }

String FileGetBase(std::string_view path) {
  const std::string_view name = NameOf(path);
  return String(name.substr(0, name.rfind('.')));
}

String FileGetExt(std::string_view path) {
  const std::string_view name = NameOf(path);
  const size_t dot = name.rfind('.');
  return dot == name.npos ? String() : String(name.substr(dot + 1));
}

String FileMakePath(std::string_view root, std::string_view path) {
  const bool absolute = IsAbsolute(root) || IsAbsolute(path);
  Steps steps;
  if (!IsAbsolute(path)) Walk(steps, root, absolute);
  Walk(steps, path, absolute);
  return Join(steps, absolute);
}

String FileRelativePath(std::string_view root, std::string_view path) {
  if (path.empty() || IsAbsolute(root) != IsAbsolute(path)) return String(path);
  const Steps from = StepsOf(root);
  const Steps to = StepsOf(path);
  const auto [up, down] = std::mismatch(from.begin(), from.end(), to.begin(), to.end());
  if (up != from.end() && *up == kParent) return String(path);

  Steps steps(from.end() - up, kParent);
  steps.insert(steps.end(), down, to.end());
  return Join(steps, false);
}

void FileNormalizePath(String& path) {
  path = ToLower(path);
  std::replace(path.begin(), path.end(), '\\', '/');
}

String FileLocalize(std::string_view path) {
  constexpr std::string_view kEnglish = "/eng/";
  String localized = "/" + String(path);
  const size_t folder = localized.rfind(kEnglish);
  if (folder == String::npos) return String(path);
  localized.replace(folder + 1, kEnglish.size() - 2, SystemLanguage().View()).erase(0, 1);
  return platform::StatusOf(FileQualifiedFilename(localized)) ? localized : String(path);
}

String FileQualifiedFilename(std::string_view path) {
  return FileMakePath(platform::DiscFolder(), path);
}

bool FileIsSafePath(std::string_view name) {
  constexpr size_t kMaxLength = 255;
  const auto isForbidden = [](unsigned char c) { return c < ' ' || c == '\x7f' || c == '\\'; };
  if (name.empty() || name.size() > kMaxLength || name.ends_with('/')) return false;
  if (std::any_of(name.begin(), name.end(), isForbidden)) return false;
  while (!name.empty()) {
    const std::string_view step = TakeStep(name);
    if (step.empty() || step.starts_with('.')) return false;
  }
  return true;
}
