// Turns a text's lines into quads.

#include <algorithm>

#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"

namespace {

constexpr int kVertsPerGlyph = 4;
constexpr int kFacesPerGlyph = 2;

/// Writes a glyph's quad at the front of `verts` and moves past it. A blank takes none.
void SetupCharVerts(char c, std::span<MeshVert>& verts, float x, float top,
                    const RndText::Style& style, const RndFont& font) {
  const float width = style.size * font.CharWidth(c);
  if (width <= 0 || verts.size() < kVertsPerGlyph) return;
  const float slant = style.italics * style.size;
  const float bottom = top - style.size * font.CellAspect();
  Vector2 topLeft;
  Vector2 bottomRight;
  font.GetTexCoords(c, topLeft, bottomRight);

  const auto corner = [&](float across, float up, Vector2 tex) {
    return MeshVert{.pos = {across, 0, up}, .norm = {0, -1, 0}, .color = style.color, .tex = tex};
  };
  verts[0] = corner(x + slant, top, topLeft);
  verts[1] = corner(x - slant, bottom, {topLeft.x, bottomRight.y});
  verts[2] = corner(x - slant + width, bottom, bottomRight);
  verts[3] = corner(x + slant + width, top, {bottomRight.x, topLeft.y});
  verts = verts.subspan(kVertsPerGlyph);
}

}  // namespace

void RndText::UpdateMesh() {
  mMesh->SetShowing(mFont != nullptr);
  if (!mFont) return;
  if (FixedLength() > 0 && mNumGlyphs > FixedLength()) {
    // Each added hyphen takes the quad of a character.
    mText.resize(std::clamp<int>(2 * FixedLength() - mNumGlyphs, 0, mText.size()));
    UpdateText(false);
  }
  const bool newFaces = SizeMesh();
  mMesh->SetMat(mFont->Mat());
  CreateLines();
  if (mMeshHook) mMeshHook->OnMeshBuilt(*mMesh);
  mMesh->Sync(newFaces ? RndMesh::kSyncAll | RndMesh::kSyncKeepFaceOrder : RndMesh::kSyncVerts);
}

bool RndText::SizeMesh() {
  const int quads = FixedLength() > 0 ? FixedLength() : std::min(mNumGlyphs, kMaxGlyphs);
  if (FixedLength() > 0) {
    if (mMesh->Mutable() && std::ssize(mMesh->Verts()) == kVertsPerGlyph * quads) return false;
    mMesh->SetMutable(RndMesh::kSyncVerts);
  }
  mMesh->Verts().resize(kVertsPerGlyph * quads);
  ResetFaces(kFacesPerGlyph * quads);
  return true;
}

void RndText::ResetFaces(int count) {
  std::vector<MeshFace>& faces = mMesh->Faces();
  faces.resize(count);
  for (int i = 0; i < count; ++i) {
    const uint16_t first = i / kFacesPerGlyph * kVertsPerGlyph;
    const uint16_t second = first + 1 + i % kFacesPerGlyph;
    faces[i] = {first, second, static_cast<uint16_t>(second + 1)};
  }
}

void RndText::CreateLines() {
  const RndFont& font = *mFont;
  std::span<MeshVert> verts = mMesh->Verts();
  Style style = mLines.front().style;
  for (const Line& line : mLines) {
    const auto text = std::string_view(mText).substr(line.start, line.end - line.start);
    float x = line.left;
    char previous = 0;
    ForEachChar(text, style, Size(), [&](size_t i) {
      x += style.size * font.Kerning(previous, text[i]);
      SetupCharVerts(text[i], verts, x, line.top, style, font);
      x += style.size * font.CharAdvance(text[i]);
      previous = text[i];
    });
    if (line.style.hyphen) SetupCharVerts('-', verts, x, line.top, style, font);
  }
  for (MeshVert& unused : verts) unused.pos = {};
}
