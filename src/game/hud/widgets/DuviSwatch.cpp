#include "game/hud/widgets/DuviSwatch.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/UIManager.h"

void DuviSwatch::Init() {
  TheUI->InitResources(StaticClassName());
  Register<DuviSwatch>();
  sDummyPalette = New<ColorPalette>();
}

void DuviSwatch::Terminate() { sDummyPalette.reset(); }

DataNode DuviSwatch::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviSwatch> kMessages{
      {"set_colors", &DuviSwatch::SetColors},
  };
  return kMessages.Dispatch<UIList>(*this, msg, warn);
}

bool DuviSwatch::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviSwatch> kProperties{
      {"color_palette", &DuviSwatch::mPalette},
  };
  return kProperties.Sync<UIList>(*this, value, path, index, op);
}

void DuviSwatch::Copy(const Vtn::Object* from, CopyType type) {
  if (const auto* source = dynamic_cast<const DuviSwatch*>(from)) mPalette = source->mPalette;
  UIList::Copy(from, type);
}

void DuviSwatch::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 1) in >> mPalette;
  UIList::PreLoad(in);
}

const std::vector<Vtn::Color>& DuviSwatch::Colors() const {
  return (mPalette ? mPalette.Get() : sDummyPalette.get())->Colors();
}

RndMat* DuviSwatch::Mat(int, int, Symbol) const {
  return ResourceDir() ? ResourceDir()->Find<RndMat>("color.mat") : nullptr;
}

void DuviSwatch::GetColor(Vtn::Color& color, int, int data, Symbol, Symbol, Symbol,
                          DataArray*) const {
  if (data >= 0 && data < NumData()) color = Colors()[data];
}

const DataArray* DuviSwatch::HighlightColors() const {
  const DataArray* element = TypeDef() ? TypeDef()->FindArray("element", false) : nullptr;
  return element && element->Size() > 1 ? element->Array(1)->FindArray("colors", false) : nullptr;
}

void DuviSwatch::DrawShowing() {
  RndMat* mat = GetListDisplay().HighlightMesh()->Mat();
  if (const DataArray* colors = mat ? HighlightColors() : nullptr) {
    mat->SetColor(colors->FindOr(DrawState(this), mat->GetColor()));
  }
  UIList::DrawShowing();
}
