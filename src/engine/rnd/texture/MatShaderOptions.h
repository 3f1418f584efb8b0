#pragma once

enum ShaderType : int {
  kShaderBloom,
  kShaderBlur,
  kShaderDepthVolume,
  kShaderDownsample,
  kShaderDownsample4x,
  kShaderDownsampleDepth,
  kShaderDrawRect,
  kShaderError,
  kShaderFur,
  kShaderLineNoZ,
  kShaderLine,
  kShaderMovie,
  kShaderMultiMesh,
  kShaderMultiMeshBillboard,
  kShaderParticles,
  kShaderPostProcError,
  kShaderPostProcess,
  kShaderPulse,
  kShaderShadowMap,
  kShaderStandard,
};

/// What kind of geometry a material was last listed for.
struct MatShaderOptions {
  ShaderType type = kShaderStandard;
  bool skinned = false;

  bool operator==(const MatShaderOptions&) const = default;
};
