#include "engine/rnd/scene/Resources.h"

#include "engine/obj/Object.h"
#include "engine/os/file/Path.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/Debug.h"

namespace {

bool IsEither(std::string_view extension, std::string_view a, std::string_view b) {
  return CompareNoCase(extension, a) == 0 || CompareNoCase(extension, b) == 0;
}

/// A type that has no prepared form loads as no data.
std::unique_ptr<Loader> ResourceFactory(const FilePath& path, LoaderPos pos) {
  return std::make_unique<FileLoader>(path, CacheResource(path, nullptr), pos);
}

}  // namespace

void RndUtlInit() {
  for (const char* extension :
       {"bmp", "png", "ipu", "xbv", "jpg", "tif", "tiff", "psd", "gif", "tga"}) {
    TheLoadMgr->RegisterFactory(extension, &ResourceFactory);
  }
}

std::string_view MovieExtension(std::string_view extension, Platform platform) {
  if (!IsEither(extension, "ipu", "xbv")) return {};
  switch (platform) {
    case kPlatformPS2:
      return "ipu";
    case kPlatformXbox:
    case kPlatformPC:
    case kPlatformPS3:
      return "xbv";
    case kPlatformWii:
      return "xbvwii";
    default:
      return extension;
  }
}

String CacheResource(std::string_view path, CacheResourceResult& result) {
  const String localized = FileLocalize(path);
  const String folder = FileGetPath(localized);
  const String base = FileGetBase(localized);
  const String extension = FileGetExt(localized);
  result = kCacheMapped;
  if (IsEither(extension, "bmp", "png")) {
    return MakeString("%s/gen/%s.%s_%s", folder, base, extension, PlatformSymbol(kSystemPlatform));
  }
  if (const std::string_view movie = MovieExtension(extension, kSystemPlatform); !movie.empty()) {
    return MakeString("%s/%s.%s", folder, base, movie);
  }
  result = kCacheUnknownExtension;
  return {};
}

String CacheResource(std::string_view path, const Vtn::Object* owner) {
  if (path.empty()) return {};
  CacheResourceResult result{};
  String prepared = CacheResource(path, result);
  if (result == kCacheUnknownExtension) {
    Warn("%s: unsupported file type \"%s\"", owner ? PathName(owner) : String(path),
         FileGetExt(path));
  }
  return prepared;
}
