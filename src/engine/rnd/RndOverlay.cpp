#include "engine/rnd/RndOverlay.h"

#include <algorithm>

#include "engine/math/Rect.h"
#include "engine/math/Vector.h"
#include "engine/obj/MathProperties.h"
#include "engine/rnd/Rnd.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/Timer.h"
#include "engine/system/data/DataArray.h"

namespace {

// In fractions of the screen.
constexpr float kMargin = 0.025f;
constexpr float kLineHeight = 0.035f;

}  // namespace

constinit std::vector<std::unique_ptr<RndOverlay>> RndOverlay::sOverlays;

void RndOverlay::Init() {
  const DataArray* overlays = FindSystemConfig("rnd", "overlays");
  for (int i = 1; overlays && i < overlays->Size(); ++i) {
    sOverlays.push_back(std::make_unique<RndOverlay>(overlays->Array(i)));
  }
}

void RndOverlay::Terminate() { sOverlays.clear(); }

RndOverlay* RndOverlay::Find(Symbol name) {
  for (const auto& overlay : sOverlays) {
    if (overlay->mName == name) return overlay.get();
  }
  return nullptr;
}

RndOverlay* RndOverlay::FindOrWarn(Symbol name) {
  RndOverlay* overlay = Find(name);
  if (!overlay) Warn("There is no overlay \"%s\"", name);
  return overlay;
}

void RndOverlay::DrawAll() {
  float y = kMargin;
  for (const auto& overlay : sOverlays) y = overlay->Draw(y);
}

RndOverlay::RndOverlay(const DataArray* config)
    : mName(config->ForceSym(0)), mLines(std::max(config->FindOr("lines", 1), 1)) {
  config->FindData("showing", mShowing, false);
  config->FindData("color", mColor, false);
}

void RndOverlay::Print(std::string_view text) {
  for (const char character : text) {
    if (mCurrentLine == mLines.size()) {
      std::ranges::rotate(mLines, mLines.begin() + 1);
      mLines[--mCurrentLine].clear();
    }
    if (character == '\n') {
      ++mCurrentLine;
    } else {
      mLines[mCurrentLine] += character;
    }
  }
}

void RndOverlay::Clear() {
  for (String& line : mLines) line.clear();
  mCurrentLine = 0;
}

void RndOverlay::SetTimeout(float seconds) {
  mHideAtMs = SystemMs() + static_cast<int64_t>(1000 * seconds);
}

float RndOverlay::Draw(float y) {
  if (mHideAtMs && SystemMs() >= *mHideAtMs) {
    mHideAtMs.reset();
    mShowing = false;
  }
  if (!mShowing) return y;
  if (mCallback) y = mCallback->UpdateOverlay(this, y);
  if (std::ranges::all_of(mLines, &String::empty)) return y;

  const float height = kLineHeight * static_cast<float>(mLines.size());
  TheRnd->DrawRectScreen({0, y, 1, height}, mColor, TheRnd->OverlayMat());
  for (const String& line : mLines) {
    TheRnd->DrawStringScreen(line, {kMargin, y}, {1, 1, 1, 1});
    y += kLineHeight;
  }
  return y;
}
