#include "mkdisc/shapes/ShapeReader.h"

#include <algorithm>
#include <map>

#include "engine/os/MathStream.h"
#include "engine/os/stream/MemStream.h"
#include "mkdisc/scene/ValueReaders.h"
#include "mkdisc/shapes/Loft.h"

namespace mkdisc {
namespace {

constexpr size_t kMaxVerts = UINT16_MAX;
constexpr int kMaxSegments = 250;
constexpr int kMaxBones = 4;

/// The parts of a shape's source. It notes which entries are read, to tell of those that are not.
class ShapeSource {
 public:
  explicit ShapeSource(DataArray* source) : mSource(source) {
    for (const DataNode& node : source->Nodes(1)) {
      if (DataArray* entry = AsEntry(node)) {
        mEntries.push_back(entry);
      } else if (DataArray* point = node.LiteralArray()) {
        const std::vector<float> xy = ReadFloats({point, 0}, 2);
        mPoints.push_back({xy[0], xy[1]});
      } else {
        mSizes.push_back(node.Float(source));
      }
    }
  }

  /// The next of the plain numbers.
  float Size(std::optional<float> fallback = std::nullopt) {
    if (mSizesRead < mSizes.size()) return mSizes[mSizesRead++];
    if (!fallback) ScriptError(mSource, "%s needs more sizes", mSource->Sym(0));
    return fallback.value_or(1);
  }

  /// Removes the first entry whose name passes `test`. Null when there is none.
  template <class Test>
  DataArray* TakeIf(Test test) {
    const auto at = std::ranges::find_if(mEntries, [&](DataArray* e) { return test(e->Sym(0)); });
    if (at == mEntries.end()) return nullptr;
    DataArray* entry = *at;
    mEntries.erase(at);
    return entry;
  }
  DataArray* Take(Symbol name) {
    return TakeIf([&](Symbol other) { return other == name; });
  }

  /// One of the numbers of (segments a b).
  int Segments(int which, int fallback) {
    if (DataArray* entry = Take("segments")) mSegments = entry;
    if (!mSegments || which + 1 >= mSegments->Size()) return fallback;
    const int count = mSegments->Int(which + 1);
    if (count >= 1 && count <= kMaxSegments) return count;
    ScriptError(mSegments, "Segments run from 1 to %d", kMaxSegments);
    return fallback;
  }

  Sweep TakeSweep() {
    Sweep sweep;
    sweep.segments = Segments(0, sweep.segments);
    if (DataArray* arc = Take("arc")) {
      sweep.from = std::min(arc->Float(1), arc->Float(2)) * kRadiansPerDegree;
      sweep.to = std::max(arc->Float(1), arc->Float(2)) * kRadiansPerDegree;
    }
    return sweep;
  }

  /// The points in parentheses.
  Outline Points(size_t least) {
    if (mPoints.size() < least) ScriptError(mSource, "Expected at least %d points", least);
    mPoints.resize(std::max(mPoints.size(), least));
    return std::exchange(mPoints, {});
  }

  Outline Rounded(const Outline& outline) {
    const DataArray* round = Take("round");
    return round ? RoundCorners(outline, round->Float(1)) : outline;
  }

  void ReportLeftovers() const {
    const Symbol kind = mSource->Sym(0);
    if (!mEntries.empty()) ScriptError(mEntries[0], "%s takes no %s", kind, mEntries[0]->Sym(0));
    if (mSizesRead < mSizes.size() || !mPoints.empty()) {
      ScriptError(mSource, "Too many values for %s", kind);
    }
  }

 private:
  DataArray* mSource = nullptr;
  std::vector<float> mSizes;
  size_t mSizesRead = 0;
  Outline mPoints;
  std::vector<DataArray*> mEntries;
  DataArray* mSegments = nullptr;
};

// The kinds of shape

Vector2 ReadSize2(ShapeSource& in) { return {in.Size(), in.Size()}; }

Vector3 ReadSize3(ShapeSource& in) { return {in.Size(), in.Size(), in.Size()}; }

Shape ReadQuad(ShapeSource& in) {
  return MakeQuad(ReadSize2(in), in.Segments(0, 1), in.Segments(1, 1));
}

Shape ReadRoundedQuad(ShapeSource& in) {
  const auto [x, z] = ReadSize2(in) / 2;
  return MakePolygon(RoundCorners(Clockwise({{-x, z}, {x, z}, {x, -z}, {-x, -z}}), in.Size()));
}

Shape ReadDisc(ShapeSource& in) { return MakeDisc(in.Size(), in.TakeSweep()); }

Shape ReadRing(ShapeSource& in) {
  const auto [a, b] = ReadSize2(in);
  return MakeRing(std::max(a, b), std::min(a, b), in.TakeSweep());
}

Shape ReadPolygon(ShapeSource& in) { return MakePolygon(in.Rounded(Clockwise(in.Points(3)))); }

Shape ReadExtrusion(ShapeSource& in) {
  return MakeExtrusion(in.Rounded(Clockwise(in.Points(3))), in.Size());
}

Shape ReadBox(ShapeSource& in) { return MakeBox(ReadSize3(in), 0, 1); }

Shape ReadRoundedBox(ShapeSource& in) {
  const Vector3 size = ReadSize3(in);
  return MakeBox(size, in.Size(std::min({size.x, size.y, size.z}) / 4), in.Segments(0, 3));
}

Shape ReadLathe(ShapeSource& in) {
  Outline profile = in.Points(2);
  if (profile.front().y < profile.back().y) std::ranges::reverse(profile);
  return MakeLathe(in.Rounded(profile), in.TakeSweep());
}

Shape ReadTaper(ShapeSource& in, float usualTopShare) {
  const auto [radius, height] = ReadSize2(in);
  const float topRadius = in.Size(radius * usualTopShare);
  Outline profile{{topRadius, height / 2}, {radius, -height / 2}};
  if (!in.Take("open")) {
    if (topRadius > 0) profile.insert(profile.begin(), {0, height / 2});
    profile.push_back({0, -height / 2});
  }
  return MakeLathe(in.Rounded(profile), in.TakeSweep());
}

Shape ReadSphere(ShapeSource& in) {
  return MakeSphere(in.Size(), in.Segments(1, 16), in.TakeSweep());
}

Shape ReadTorus(ShapeSource& in) {
  const auto [radius, tubeRadius] = ReadSize2(in);
  return MakeTorus(radius, tubeRadius, in.Segments(1, 12), in.TakeSweep());
}

std::vector<DataArrayPtr> ArraysOf(const DataArray* entry) {
  std::vector<DataArrayPtr> arrays;
  for (int i = 1; entry && i < entry->Size(); ++i) arrays.push_back(entry->Array(i));
  return arrays;
}

Shape ReadCustom(ShapeSource& in) {
  Shape shape;
  for (DataArray* vert : ArraysOf(in.Take("verts"))) {
    std::vector<float> n = ReadFloats({vert, 0}, vert->Size() > 3 ? 5 : 3);
    n.resize(5);
    shape.verts.push_back({.pos = {n[0], n[1], n[2]}, .tex = {n[3], n[4]}});
  }
  for (DataArray* corners : ArraysOf(in.Take("faces"))) {
    const auto at = [&](int i) { return static_cast<uint16_t>(corners->Int(i)); };
    for (int i = 2; i < corners->Size(); ++i) shape.faces.push_back({at(0), at(i - 1), at(i)});
    if (FacesFit(shape.faces, shape.verts.size())) continue;
    ScriptError(corners, "The face names a vertex that is not there");
    return {};
  }
  shape.ComputeNormals();
  return shape;
}

Shape ReadLoft(ShapeSource& in) {
  Loft loft;
  for (DataArray* ring : ArraysOf(in.Take("rings"))) {
    std::vector<float> n = ReadFloats({ring, 0}, std::clamp(ring->Size(), 2, 5));
    if (n.size() == 2) n.push_back(n[1]);
    n.resize(5);
    loft.rings.push_back({{n[4], n[3], n[0]}, {n[1], n[2]}});
  }
  if (const DataArray* grow = in.Take("grow")) loft.grow = grow->Float(1);
  if (const DataArray* span = in.Take("span")) {
    loft.top = span->Float(1);
    loft.bottom = span->Float(2);
  }
  return MakeLoft(loft, in.Segments(1, 3), in.TakeSweep());
}

Shape ReadGroup(ShapeSource& in);

using KindReader = Shape (*)(ShapeSource&);

KindReader FindKind(Symbol name) {
  static const std::map<std::string_view, KindReader> kKinds{
      {"quad", ReadQuad},
      {"rounded_quad", ReadRoundedQuad},
      {"disc", ReadDisc},
      {"ring", ReadRing},
      {"polygon", ReadPolygon},
      {"box", ReadBox},
      {"rounded_box", ReadRoundedBox},
      {"cylinder", [](ShapeSource& in) { return ReadTaper(in, 1); }},
      {"cone", [](ShapeSource& in) { return ReadTaper(in, 0); }},
      {"sphere", ReadSphere},
      {"torus", ReadTorus},
      {"lathe", ReadLathe},
      {"loft", ReadLoft},
      {"extrude", ReadExtrusion},
      {"custom", ReadCustom},
      {"group", ReadGroup},
  };
  const auto kind = kKinds.find(name.View());
  return kind == kKinds.end() ? nullptr : kind->second;
}

Shape ReadGroup(ShapeSource& in) {
  Shape group;
  while (DataArray* part = in.TakeIf(FindKind)) group.Append(ReadShape(part));
  return group;
}

// The options that any shape takes

int ReadAxis(const DataArray* entry, int index) {
  const std::string_view name = entry->Sym(index).View();
  if (name == "x" || name == "y" || name == "z") return name[0] - 'x';
  ScriptError(entry, "An axis is x, y or z");
  return 0;
}

std::vector<Vtn::Color> ReadColors(DataArray* entry, int first) {
  const Values values(entry, first);
  std::vector<Vtn::Color> colors;
  for (size_t i = 0; i < values.nodes.size(); ++i) colors.push_back(ReadColor(values.Element(i)));
  return colors;
}

void Tint(Shape& shape, DataArray* entry) {
  const Vtn::Color color = ReadColor({entry, 1});
  for (MeshVert& vert : shape.verts) vert.color = vert.color * color;
}

void TintEachVert(Shape& shape, DataArray* entry) {
  const std::vector<Vtn::Color> colors = ReadColors(entry, 1);
  if (colors.size() != shape.verts.size()) {
    return ScriptError(entry, "Expected %d colours", shape.verts.size());
  }
  for (size_t i = 0; i < colors.size(); ++i)
    shape.verts[i].color = shape.verts[i].color * colors[i];
}

void TintAlongAxis(Shape& shape, DataArray* entry) {
  const int axis = ReadAxis(entry, 1);
  const std::vector<Vtn::Color> stops = ReadColors(entry, 2);
  if (stops.size() < 2) return ScriptError(entry, "A gradient has two colours or more");
  const Box box = BoundingBox(shape.verts);
  for (MeshVert& vert : shape.verts) {
    const float place = FractionAlong(box, axis, vert.pos) * (stops.size() - 1);
    const int stop = std::clamp<int>(TruncateToInt(place), 0, stops.size() - 2);
    vert.color = vert.color * Interp(stops[stop], stops[stop + 1], place - stop);
  }
}

void MapUv(Shape& shape, DataArray* entry) {
  const std::vector<float> r = ReadFloats({entry, 1}, 4);
  for (MeshVert& vert : shape.verts) {
    vert.tex = {Interp(r[0], r[2], vert.tex.x), Interp(r[1], r[3], vert.tex.y)};
  }
}

/// The weights that follow one bone alone.
Vtn::Color ReadBone(const DataArray* entry, int index) {
  const int bone = entry->Int(index);
  if (bone < 0 || bone >= kMaxBones) ScriptError(entry, "A mesh has bones 0 to %d", kMaxBones - 1);
  return {float(bone == 0), float(bone == 1), float(bone == 2), float(bone == 3)};
}

/// A vertex that was given no weights follows the first bone.
Vtn::Color WeightsOf(const MeshVert& vert) {
  return vert.color == Vtn::Color{} ? Vtn::Color{1, 0, 0, 0} : vert.color;
}

void FollowBone(Shape& shape, DataArray* entry) {
  const Vtn::Color weights = ReadBone(entry, 1);
  for (MeshVert& vert : shape.verts) vert.color = weights;
}

void SetWeights(Shape& shape, DataArray* entry) {
  const std::vector<float> w = ReadFloats({entry, 1}, kMaxBones);
  for (MeshVert& vert : shape.verts) vert.color = {w[0], w[1], w[2], w[3]};
}

void BlendToBone(Shape& shape, DataArray* entry) {
  const Vtn::Color weights = ReadBone(entry, 1);
  const int axis = ReadAxis(entry, 2);
  const float from = entry->Float(3);
  const float to = entry->Float(4);
  if (from == to) return ScriptError(entry, "A blend needs some length");
  for (MeshVert& vert : shape.verts) {
    const float t = std::clamp((vert.pos[axis] - from) / (to - from), 0.0f, 1.0f);
    vert.color = Interp(WeightsOf(vert), weights, t);
  }
}

void AddBackSide(Shape& shape, DataArray*) {
  Shape back = shape;
  back.TurnInsideOut();
  shape.Append(back);
}

using Option = void (*)(Shape&, DataArray*);

Option FindOption(Symbol name) {
  static const std::map<std::string_view, Option> kOptions{
      {"color", Tint},
      {"colors", TintEachVert},
      {"gradient", TintAlongAxis},
      {"uv", MapUv},
      {"project_uv",
       [](Shape& shape, DataArray* e) { ProjectUv(shape, ReadAxis(e, 1), ReadAxis(e, 2)); }},
      {"flat", [](Shape& shape, DataArray*) { shape.Facet(); }},
      {"inside_out", [](Shape& shape, DataArray*) { shape.TurnInsideOut(); }},
      {"two_sided", AddBackSide},
      {"bone", FollowBone},
      {"weights", SetWeights},
      {"blend_to", BlendToBone},
  };
  const auto option = kOptions.find(name.View());
  return option == kOptions.end() ? nullptr : option->second;
}

Transform TakePlacement(ShapeSource& in) {
  const DataArrayPtr parts = DataArray::New();
  for (const char* name : {"pos", "rot", "scale"}) {
    if (DataArray* part = in.Take(name)) parts->Append(part);
  }
  return ReadTransform({parts, 0});
}

// The record's fields

void WriteVerts(BinStream& out, const Shape& shape, bool skinned) {
  constexpr Vtn::Color kUnused{0, 0, 0, 0};
  out << static_cast<int32_t>(shape.verts.size());
  for (const MeshVert& vert : shape.verts) {
    out << vert.pos << vert.norm << (skinned ? WeightsOf(vert) : vert.color) << vert.tex;
    for (const int16_t index : vert.boneIndices) out << index;
    out << kUnused;
  }
}

}  // namespace

Shape ReadShape(DataArray* source) {
  const KindReader read = FindKind(source->Sym(0));
  if (!read) {
    ScriptError(source, "There is no shape %s", source->Sym(0));
    return {};
  }
  ShapeSource in(source);
  Shape shape = read(in);
  while (DataArray* entry = in.TakeIf(FindOption)) FindOption(entry->Sym(0))(shape, entry);
  shape.Place(TakePlacement(in));
  in.ReportLeftovers();
  if (shape.faces.empty()) ScriptError(source, "This %s has no faces", source->Sym(0));
  if (shape.verts.size() > kMaxVerts)
    ScriptError(source, "A mesh has at most %d vertices", kMaxVerts);
  return shape;
}

void SetMeshShape(ComputedField& field) {
  const Shape shape = ReadShape(field.Args());
  MemStream verts;
  WriteVerts(verts, shape, field.IsSet("bones"));
  field.SetBytes("verts", verts.Bytes());

  MemStream faces;
  faces << static_cast<int32_t>(shape.faces.size());
  for (const auto& [a, b, c] : shape.faces) faces << a << b << c;
  field.SetBytes("faces", faces.Bytes());

  // In order, because the parts of a translucent group are drawn over one another.
  MemStream patches;
  patches << PatchInOrder(shape.faces);
  field.SetBytes("patches", patches.Bytes());
}

}  // namespace mkdisc
