// The back end's rectangles, lines and text.

#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "platform/gpu/SystemFont.h"

namespace {

constexpr float kHalfCell = gpu::SystemFont::kCellHeight / 2;
constexpr float kLineStep = gpu::SystemFont::kCellHeight * 3 / 4;

/// Draws in the screen's logical pixels until the end of the scope, even in the world.
class ScreenProj : WiiOrthoProj {
 public:
  ScreenProj() {
    TheWiiRnd->Device().SetProjection(gpu::ScreenProjection({TheRnd->Width(), TheRnd->Height()}));
  }
};

}  // namespace

void WiiRnd::SetOrthoProj() {
  mDevice->SetProjection(gpu::ScreenProjection(FrameSize()));
  mDevice->SetModelView(gpu::kIdentity);
}

void WiiRnd::SetFullScrProj() {
  SetOrthoProj();
  mDevice->SetProjection(gpu::ScreenProjection({Width(), Height()}));
  SetViewport({mDevice->Target()->Bounds()});
}

void WiiRnd::SetFlat(const gpu::Shading& shading, gpu::Blend blend) {
  WiiMat::Forget();
  mDevice->SetFlat(shading, blend);
  mDevice->SetAlphaWrite(true);
}

void WiiRnd::DrawRect(const Vtn::Rect& rect, const Vtn::Color& color, RndMat* mat,
                      const Vtn::Color* right, const Vtn::Color* bottom) {
  auto quad = gpu::MakeQuad(ToGpu(rect));
  auto& [topLeft, bottomLeft, bottomRight, topRight] = quad;
  for (gpu::Vertex& corner : quad) corner.color = ToGpu(color);
  if (bottom) {
    bottomLeft.color = bottomRight.color = ToGpu(*bottom);
  } else if (right) {
    topRight.color = bottomRight.color = ToGpu(*right);
  }

  const ScreenProj projection;
  if (!mat) {
    SetFlat(gpu::Shading::VertexColor(), gpu::Blend::kReplace);
    return mDevice->DrawQuads(quad);
  }
  mDevice->SetReflectNormals(false);
  WiiMat::ForEachPass(*mat, [&] { mDevice->DrawQuads(quad); });
}

void WiiRnd::DrawQuad(std::optional<Vtn::Rect> rect) {
  mDevice->DrawQuads(gpu::MakeQuad(rect ? ToGpu(*rect) : mDevice->Target()->Bounds()));
}

void WiiRnd::DrawLine(const Vector3& from, const Vector3& to, const Vtn::Color& color) {
  const std::array ends{gpu::Vertex{.position = ToGpu(from), .color = ToGpu(color)},
                        gpu::Vertex{.position = ToGpu(to), .color = ToGpu(color)}};
  SetFlat(gpu::Shading::VertexColor(), gpu::Blend::kReplace);
  mDevice->SetModelView(MakeWiiMtx(WiiCam::View()));
  mDevice->DrawLines(ends);
}

float WiiRnd::DrawString(std::string_view text, const Vector2& position, const Vtn::Color& color) {
  const float lastLineHeight = text.ends_with('\n') ? 0 : kHalfCell;
  float y = position.y;
  mTextQuads.clear();
  for (;; y += kLineStep) {
    const size_t end = text.find('\n');
    gpu::SystemFont::AppendLine(text.substr(0, end), position.x, y, mTextQuads);
    if (end == text.npos) break;
    text.remove_prefix(end + 1);
  }
  for (gpu::Vertex& vertex : mTextQuads) vertex.color = ToGpu(color);

  const ScreenProj projection;
  SetFlat(gpu::Shading::VertexColor(), gpu::Blend::kAdd);
  mDevice->SetDepthMode(gpu::DepthMode::kWrite);
  mDevice->DrawQuads(mTextQuads);
  return y + lastLineHeight;
}

void WiiRnd::DrawBlackBackground() {
  auto quad = gpu::MakeQuad(mScreen->Bounds());
  for (gpu::Vertex& corner : quad) corner.color = gpu::kBlack;
  SetFlat(gpu::Shading::VertexColor(), gpu::Blend::kReplace);
  mDevice->DrawQuads(quad);
}

void WiiRnd::DrawVideo(gpu::VideoFrame& frame, const Vtn::Rect& rect) {
  WiiMat::Forget();
  mDevice->DrawVideo(frame, ToGpu(rect));
}
