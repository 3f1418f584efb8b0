#include "engine/world/lighting/LightHue.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/BufStream.h"
#include "engine/rnd/texture/RndBitmap.h"
#include "engine/system/data/DataRestricted.h"

namespace {

constexpr float kByteMax = 255;

Keys<Vector3> RampOf(const RndBitmap& image) {
  Keys<Vector3> ramp;
  for (int x = 0; x < image.Width(); ++x) {
    const Rgba pixel = image.PixelColor(x, 0);
    Vector3 hsl;
    MakeHSL({pixel.r / kByteMax, pixel.g / kByteMax, pixel.b / kByteMax}, hsl.x, hsl.y, hsl.z);
    ramp.push_back({hsl, static_cast<float>(x) / image.Width()});
  }
  return ramp;
}

}  // namespace

LightHue::LightHue() = default;

LightHue::~LightHue() = default;

Vtn::Color LightHue::TranslateColor(const Vtn::Color& color) const {
  if (mKeys.empty()) return color;
  const float scale = std::max({color.r, color.g, color.b, 1.0f});
  float hue = 0;
  float saturation = 0;
  float lightness = 0;
  MakeHSL({color.r / scale, color.g / scale, color.b / scale}, hue, saturation, lightness);

  Vector3 ramp;
  mKeys.AtFrame(hue, ramp);
  Vtn::Color out;
  MakeColor(ramp.x, saturation * ramp.y, std::clamp(2 * lightness * ramp.z, 0.0f, 1.0f), out);
  return {out.r * scale, out.g * scale, out.b * scale, color.a};
}

void LightHue::Sync() {
  mKeys.clear();
  std::unique_ptr<FileLoader> loader = std::move(mLoader);
  if (mPath.Empty()) return;
  if (!loader) loader = std::make_unique<FileLoader>(mPath, kLoadFront);
  TheLoadMgr->PollUntilLoaded(loader.get());
  if (loader->Failed()) return;

  const std::vector<uint8_t> file = loader->GetBuffer();
  BufStream in(file, true);
  if (RndBitmap image; image.LoadBmp(in)) mKeys = RampOf(image);
}

void LightHue::OnSaveDefault(const String& path) const {
  constexpr int kWidth = 256;
  constexpr int kHeight = 8;
  RndBitmap image;
  image.Create(kWidth, kHeight, 0, 24, RndBitmap::kBlueFirst);
  const auto toByte = [](float channel) { return static_cast<uint8_t>(kByteMax * channel); };
  for (int x = 0; x < kWidth; ++x) {
    Vtn::Color color;
    MakeColor(x / (kWidth - 1.0f), 1, 0.5f, color);
    const Rgba pixel{toByte(color.r), toByte(color.g), toByte(color.b), UINT8_MAX};
    for (int y = 0; y < kHeight; ++y) image.SetPixelColor(x, y, pixel);
  }
  image.SaveBmp(path);
}

void LightHue::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
}

void LightHue::PreLoad(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mPath;
  if (TheLoadMgr->CacheMode()) {
    in >> mKeys;
  } else if (!mPath.Empty()) {
    mLoader = std::make_unique<FileLoader>(mPath, kLoadFront);
  }
}

void LightHue::PostLoad(BinStream&) {
  if (!TheLoadMgr->CacheMode()) Sync();
}

void LightHue::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const LightHue*>(from)) {
    mPath = source->mPath;
    mKeys = source->mKeys;
  }
}

DataNode LightHue::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LightHue> kMessages{
      {"save_default",
       [](LightHue& self, DataArray* call) {
         if (DataMayReachSystem(call)) self.OnSaveDefault(call->Str(Message::kFirstArg));
       }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool LightHue::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<LightHue> kProperties{
      {"path", &LightHue::mPath, &LightHue::Sync},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}
