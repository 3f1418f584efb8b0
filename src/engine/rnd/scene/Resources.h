#pragma once

// Scenes name their images and movies by the files that artists made. The disc holds a prepared
// form of each, and these find it.

#include <string_view>

#include "engine/system/Platform.h"
#include "engine/system/String.h"

namespace Vtn {
class Object;
}

enum CacheResourceResult : int { kCacheMapped = 0, kCacheUnknownExtension = 1 };

/// Has the load manager read the prepared form of each image or movie that it is asked for.
void RndUtlInit();

/// What a movie's extension becomes on a platform; empty for an extension that is not a movie's.
std::string_view MovieExtension(std::string_view extension, Platform platform);

/// The prepared file: ui/art/logo.png gives ui/art/gen/logo.png_wii. Empty when there is none.
String CacheResource(std::string_view path, CacheResourceResult& result);
/// The same, and reports a type that has no prepared form. `owner` may be null.
String CacheResource(std::string_view path, const Vtn::Object* owner);
