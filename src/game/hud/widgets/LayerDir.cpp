#include "game/hud/widgets/LayerDir.h"

#include <algorithm>
#include <utility>

#include "engine/math/Rand.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/system/data/DataContext.h"

namespace {

constexpr float kNearPlane = 0.01f;
constexpr float kFarPlane = 5;
constexpr float kOrthographic = 0;

/// What may follow a layer's bitmap in the name of its file.
constexpr const char* kBitmapEndings[] = {".png",      ".bmp",      "_norm.png",
                                          "_spec.png", "_norm.bmp", "_spec.bmp"};
constexpr size_t kExtensionLength = 4;

/// Null without a palette, or when that has no colours.
DataArrayPtr PaletteColors(const LayerDir::Layer& layer) {
  if (!layer.colorPalette) return nullptr;
  const std::optional<DataNode> colors = layer.colorPalette->FindProperty("colors");
  if (!colors || colors->Type() != kDataArray || colors->Array()->Size() == 0) return nullptr;
  return colors->Array();
}

void RefreshColor(LayerDir::Layer& layer, bool fromIndex) {
  const DataArrayPtr colors = fromIndex ? PaletteColors(layer) : nullptr;
  if (colors && layer.colorIdx >= 0 && layer.colorIdx < colors->Size()) {
    layer.color = Vtn::Color::FromPacked(colors->Int(layer.colorIdx));
  }
  layer.mat->SetProperty("color", layer.color.Pack());
}

float Opacity(const LayerDir::Layer& layer) {
  if (!layer.active) return 0;
  return layer.allowAlpha ? layer.alphaMin + layer.alpha * (layer.alphaMax - layer.alphaMin) : 1;
}

const FilePath* FindBitmap(const LayerDir::Layer& layer) {
  for (const FilePath& path : layer.bitmapList) {
    const String name = FileGetName(path);
    const auto ends = [&](const char* ending) { return name == layer.bitmap + ending; };
    if (std::ranges::any_of(kBitmapEndings, ends)) return &path;
  }
  return nullptr;
}

template <bool kFromIndex>
void RefreshInOwner(LayerDir::Layer& layer) {
  dynamic_cast<LayerDir&>(*layer.mat.RefOwner()).RefreshLayer(layer, kFromIndex);
}

}  // namespace

bool LayerDir::Layer::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  constexpr auto kRefresh = [](Layer& layer) { RefreshInOwner<false>(layer); };
  static const PropertyTable<Layer> kProperties{
      {"name", &Layer::name},
      {"mat", &Layer::mat, kRefresh},
      {"bitmap", &Layer::bitmap, kRefresh},
      {"active", &Layer::active, kRefresh},
      {"color", &Layer::color, kRefresh},
      {"color_idx", &Layer::colorIdx, [](Layer& layer) { RefreshInOwner<true>(layer); }},
      {"alpha", &Layer::alpha, kRefresh},
      {"proxy", &Layer::proxy, kRefresh},
      {"layer_optional", &Layer::layerOptional},
      {"allow_color", &Layer::allowColor},
      {"color_palette", &Layer::colorPalette, kRefresh},
      {"allow_alpha", &Layer::allowAlpha},
      {"alpha_min", &Layer::alphaMin},
      {"alpha_max", &Layer::alphaMax},
      {"bitmap_list", &Layer::bitmapList},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void LayerDir::Layer::Load(BinStream& in, int rev) {
  in >> name >> mat >> active >> color;
  if (rev >= 4) in >> colorPalette;
  in >> alpha >> bitmap >> layerOptional >> allowColor >> allowAlpha >> alphaMin >> alphaMax;
  in >> bitmapList;
  if (rev == 1) in.Get<bool>();
  if (rev >= 2) in >> proxy;
  if (rev >= 7) in >> colorIdx;
}

void LayerDir::Init() {
  sCam = Vtn::Object::New<RndCam>().release();
  sCam->SetFrustum(kNearPlane, kFarPlane, kOrthographic);
  Register<LayerDir>();
}

void LayerDir::Terminate() { delete std::exchange(sCam, nullptr); }

// A handler of the script type hides these.
DataNode LayerDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LayerDir> kMessages{
      {"get_bitmap_list", &LayerDir::GetBitmapList},
      {"randomize_colors", &LayerDir::RandomizeColors},
  };
  const DataNode result = RndDir::Handle(msg, false);
  return result.IsUnhandled() ? kMessages.Dispatch<>(*this, msg, warn) : result;
}

bool LayerDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<LayerDir> kProperties{
      {"layers", &LayerDir::mLayers},
      {"use_free_cam", &LayerDir::mUseFreeCam},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void LayerDir::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  if (const auto* source = dynamic_cast<const LayerDir*>(from)) mUseFreeCam = source->mUseFreeCam;
}

void LayerDir::PreLoad(BinStream& in) {
  in >> mLoadRev;
  if (mLoadRev < 5) LoadLayers(in, mLoadRev);
  if (mLoadRev >= 1) in >> mUseFreeCam;
  RndDir::PreLoad(in);
}

void LayerDir::PostLoad(BinStream& in) {
  const int rev = mLoadRev;
  RndDir::PostLoad(in);
  if (rev == 5 || (rev > 5 && !IsProxy())) LoadLayers(in, rev);
}

void LayerDir::LoadLayers(BinStream& in, int rev) {
  mLayers.resize(in.ReadCount());
  for (Layer& layer : mLayers) layer.Load(in, rev);
}

void LayerDir::DrawShowing() {
  if (RndCam* cam = CamOverride()) cam->Select();
  RndDir::DrawShowing();
}

void LayerDir::RefreshLayer(Layer& layer, bool fromIndex) {
  if (!layer.mat) return;
  if (layer.active && layer.allowColor) RefreshColor(layer, fromIndex);
  layer.mat->SetProperty("alpha", Opacity(layer));
  if (layer.active) RefreshPicture(layer);
  RenderAgain();
}

void LayerDir::RefreshPicture(const Layer& layer) {
  if (layer.proxy) {
    layer.proxy->Enter();
    layer.proxy->SetFrame(Frame(), 1);
  } else if (RndTex* tex = layer.mat->DiffuseTex()) {
    if (const FilePath* path = FindBitmap(layer)) tex->SetBitmap(*path);
  }
}

void LayerDir::RenderAgain() {
  for (const ObjRef* ref : Refs()) {
    auto* renderer = dynamic_cast<RndTexRenderer*>(ref->RefOwner());
    if (renderer) renderer->SetFrame(renderer->Frame(), 1);
  }
}

void LayerDir::RandomizeColors() {
  for (Layer& layer : mLayers) {
    const DataArrayPtr colors = layer.allowColor ? PaletteColors(layer) : nullptr;
    if (!colors) continue;
    layer.color = Vtn::Color::FromPacked(colors->Int(RandomInt(0, colors->Size())));
    RefreshLayer(layer, false);
  }
}

DataArrayPtr LayerDir::GetBitmapList() {
  constexpr int kFieldIndex = 2;  // (layers index field)
  const DataNode& selection = DataVariable("vesk_prop_path");
  const DataArrayPtr names = DataArray::New();
  if (selection.Type() != kDataArray || selection.Array()->Size() <= kFieldIndex) return names;

  const DataArrayPtr path = selection.Array();
  path->Node(kFieldIndex) = Symbol("name");
  const std::optional<DataNode> name = FindProperty(path);
  const auto layer = name ? std::ranges::find(mLayers, name->Str(), &Layer::name) : mLayers.end();
  if (layer == mLayers.end()) return names;
  for (const FilePath& file : layer->bitmapList) {
    const String base = FileGetName(file);
    names->Append(base.substr(0, base.size() - std::min(base.size(), kExtensionLength)));
  }
  return names;
}
