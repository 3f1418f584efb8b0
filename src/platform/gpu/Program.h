#pragma once

#include <array>
#include <cstddef>
#include <string>

#include "platform/gpu/GlName.h"
#include "platform/gpu/Shading.h"
#include "platform/gpu/Types.h"

namespace platform::gpu {

/// Everything that needs a shader program of its own.
struct ProgramKey {
  /// A movie's planes take the place of the stages.
  enum class Video : uint8_t { kNone, kGrey, kColor };

  Shading shading;
  bool alphaCut = false;
  bool fog = false;
  bool reflectNormals = false;
  Video video = Video::kNone;

  bool operator==(const ProgramKey&) const = default;

  struct Hash {
    size_t operator()(const ProgramKey& key) const;
  };
};

std::string VertexShaderSource(const ProgramKey& key);
std::string FragmentShaderSource(const ProgramKey& key);

/// The values that programs read, in groups that change together. Each group counts its changes,
/// so that a program is sent only what it has not seen.
class Uniforms {
 public:
  using Vec4 = std::array<float, 4>;

  enum Group : uint8_t {
    kProjection,   ///< four rows
    kModelView,    ///< three rows
    kTexMatrices,  ///< two rows for each coordinate
    kLights,       ///< for each light, its colour; then its position, with its falloff as w
    kColors,       ///< material, ambient
    kConstants,    ///< one for each stage
    kPixelTests,   ///< fog colour; then fog start, 1 / fog length, alpha threshold
    kNumGroups
  };

  void Set(Group group, size_t index, const Vec4& value) {
    Vec4& stored = mValues[group].at(index);
    if (stored == value) return;
    stored = value;
    ++mVersions[group];
  }
  const Vec4& Get(Group group, size_t index) const { return mValues[group][index]; }

 private:
  friend class Program;

  static constexpr size_t kLargestGroup = 2 * kMaxTexCoords;

  std::array<std::array<Vec4, kLargestGroup>, kNumGroups> mValues{};
  std::array<uint64_t, kNumGroups> mVersions{};
};

/// A compiled and linked pair of shaders. The device owns one for each key that it has drawn with.
class Program {
 public:
  /// Leaves the program in use.
  explicit Program(const ProgramKey& key);

  void Use() const;
  /// Sends the groups that changed since the last call. The program must be in use.
  void Update(const Uniforms& uniforms);

 private:
  GlName mName{GlName::Kind::kProgram};
  std::array<int, Uniforms::kNumGroups> mLocations{};
  std::array<uint64_t, Uniforms::kNumGroups> mVersions{};
};

}  // namespace platform::gpu
