#include "engine/rnd/wii/WiiParticleSys.h"

#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

constexpr size_t kCorners = 4;

/// Writes a square in view space, counter-clockwise from its bottom left.
void MakeSquare(const RndParticle& particle, const Transform& toView, std::span<gpu::Vertex> out) {
  const Vector3 centre = particle.position * toView;
  const Vector2 turn = particle.angle == 0
                           ? Vector2{1, 0}
                           : Vector2{FastCos(particle.angle), FastSin(particle.angle)};
  const Vector3 right = Vector3{turn.x, turn.y, 0} * (particle.size / 2);
  const Vector3 up{-right.y, right.x, 0};
  const gpu::Color color = ToGpu(particle.color);
  out[0] = {.position = ToGpu(centre - right - up), .uv = {0, 1}, .color = color};
  out[1] = {.position = ToGpu(centre + right - up), .uv = {1, 1}, .color = color};
  out[2] = {.position = ToGpu(centre + right + up), .uv = {1, 0}, .color = color};
  out[3] = {.position = ToGpu(centre - right + up), .uv = {0, 0}, .color = color};
}

}  // namespace

void WiiParticleSys::DrawShowing() {
  RndParticleSys::DrawShowing();
  if (!ActiveParticles()) return;

  const Transform toView = RelativeXfm() * WiiCam::View();
  const auto vertices = TheWiiRnd->GPUMem().Acquire<gpu::Vertex>(kCorners * NumActiveParticles());
  size_t used = 0;
  for (const RndParticle* particle = ActiveParticles(); particle; particle = particle->next) {
    MakeSquare(*particle, toView, vertices.subspan(used, kCorners));
    used += kCorners;
  }

  gpu::Device& device = TheWiiRnd->Device();
  WiiMat::SelectParticles(Mat() ? *Mat() : *TheRnd->DefaultMat());
  device.SetReflectNormals(false);
  device.SetModelView(gpu::kIdentity);
  device.DrawQuads(vertices);

  NgStats& stats = TheWiiRnd->Stats();
  ++stats.partSys;
  stats.parts += NumActiveParticles();
}
