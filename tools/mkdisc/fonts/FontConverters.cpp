#include "mkdisc/fonts/FontConverters.h"

#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/scene/Resources.h"
#include "mkdisc/Converter.h"
#include "mkdisc/fonts/GlyphSheet.h"
#include "mkdisc/scene/SceneWriter.h"

namespace mkdisc {
namespace {

/// Empty when the file cannot be read.
String ReadText(std::string_view path) {
  const std::optional<std::vector<uint8_t>> bytes = FileReadAll(path);
  return bytes ? String(bytes->begin(), bytes->end()) : String();
}

/// `typefacePath` is the full path of the recipe's file. Null after a script error.
std::unique_ptr<GlyphSheet> MakeSheet(const DataArray* recipe, const String& typefacePath) {
  const int lineHeight = recipe->Find<int>("line_height");
  std::unique_ptr<GlyphSheet> sheet = GlyphSheet::Make(ReadText(typefacePath), lineHeight);
  if (!sheet) {
    ScriptError(recipe, "%s is missing, is no typeface, or does not fit a texture at %i pixels",
                typefacePath, lineHeight);
  }
  return sheet;
}

void ConvertFace(Job& job) {
  const DataArrayPtr recipe = job.ReadData(job.Source());
  if (const auto sheet = MakeSheet(recipe, job.Input(job.Beside(recipe->Find<String>("file"))))) {
    job.Write(CacheResource(job.WithExtension(".png"), nullptr),
              TextureBytes(sheet->Render(), TextureFormat::kTrueColor));
  }
}

std::vector<uint8_t> CharTableBytes(const GlyphSheet& sheet) {
  MemStream out;
  for (const auto& [u, v, width, advance] : sheet.CharInfos()) out << u << v << width << advance;
  return out.TakeBytes();
}

std::vector<uint8_t> KerningBytes(const GlyphSheet& sheet) {
  const std::vector<RndFont::KernInfo> pairs = sheet.Kerning();
  MemStream out;
  out << static_cast<int32_t>(pairs.size());
  for (const auto& [first, second, kerning] : pairs) {
    out << RndFont::KerningKey(first, second) << kerning;
  }
  return out.TakeBytes();
}

void ComputeFace(ComputedField& field) {
  const String path = field.Input(field.Args()->Str(0));
  std::vector<String> includes;
  const DataArrayPtr recipe = ReadSourceText(ReadText(path), path, includes);
  for (const String& include : includes) field.Input(include);
  const String typeface = FileMakePath(FileGetPath(path), recipe->Find<String>("file"));
  const std::unique_ptr<GlyphSheet> sheet = MakeSheet(recipe, field.Input(typeface));
  if (!sheet) return;

  const float cell = sheet->LineHeight();
  field.Set("cell_size", DataArray::Of({cell, cell}));
  field.Set("tex_cell_size", DataArray::Of({cell / sheet->Width(), cell / sheet->Height()}));
  field.Set("has_kerning", DataArray::Of({1}));
  field.SetBytes("kerning", KerningBytes(*sheet));
  field.SetBytes("char_table", CharTableBytes(*sheet));
}

}  // namespace

void AddFontConverters(Toolset& toolset) {
  toolset.converters.push_back({".face", &ConvertFace, "fonts"});
  toolset.hooks["Font.face"] = &ComputeFace;
}

}  // namespace mkdisc
