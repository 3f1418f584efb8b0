// The debug overlays that the renderer fills itself.

#include <algorithm>

#include "engine/rnd/Rnd.h"
#include "engine/system/AutoTimer.h"
#include "engine/system/Memory.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr float kFrameBudgetMs = 16.7f;
constexpr float kBottleneckMarginMs = 0.1f;
constexpr int kBytesPerKiB = 1024;

// The timer chart, in fractions of the screen.
constexpr float kChartLeft = 0.025f;
constexpr float kChartWidth = 0.95f;
constexpr float kRowPitch = 0.045f;
constexpr float kBarHeight = 0.04f;
constexpr float kWidthPerMs = 0.019f;
constexpr float kTickWidth = 0.001f;
constexpr Vector2 kLabelInset{0.00391f, 0.00446f};
constexpr int kNumTicks = 10;
constexpr float kMsPerTick = 5;
constexpr float kMinLabelledMs = 0.05f;

constexpr Vtn::Color kChartColor{0, 0, 0, 0.5f};
constexpr Vtn::Color kInBudgetColor{0.5f, 0.5f, 0.5f, 1};
constexpr Vtn::Color kOverBudgetColor{0.5f, 0, 0, 1};
constexpr Vtn::Color kWorstColor{0, 0.5f, 0.5f, 1};
constexpr Vtn::Color kTickColor{0.25f, 0.25f, 0.25f, 1};

void DrawBars(const BudgetTimer& timer, float y) {
  const auto drawBar = [y](float fromMs, float toMs, const Vtn::Color& color) {
    if (toMs <= fromMs) return;
    TheRnd->DrawRectScreen(
        {kChartLeft + fromMs * kWidthPerMs, y, (toMs - fromMs) * kWidthPerMs, kBarHeight}, color,
        nullptr);
  };
  const float ms = timer.LastMs();
  const float inBudgetMs = timer.budgetMs == 0 ? ms : std::min(ms, timer.budgetMs);
  drawBar(0, inBudgetMs, kInBudgetColor);
  drawBar(inBudgetMs, ms, kOverBudgetColor);
  drawBar(ms, timer.WorstMs(), kWorstColor);
}

void DrawTicks(float y, float height) {
  for (int tick = 0; tick < kNumTicks; ++tick) {
    const float x = kChartLeft + static_cast<float>(tick) * kMsPerTick * kWidthPerMs;
    TheRnd->DrawRectScreen({x, y, kTickWidth, height}, kTickColor, nullptr);
  }
}

void DrawLabel(const BudgetTimer& timer, float y) {
  const String label =
      timer.LastMs() < kMinLabelledMs
          ? String(timer.name.View())
          : MakeString("%s %.1f (%.1f)", timer.name, timer.LastMs(), timer.WorstMs());
  TheRnd->DrawStringScreen(label, Vector2{kChartLeft, y} + kLabelInset, {1, 1, 1, 1});
}

void ForEachRow(float y, void (*draw)(const BudgetTimer&, float y)) {
  for (const BudgetTimer& timer : AutoTimer::Timers()) {
    if (!timer.drawn) continue;
    draw(timer, y);
    y += kRowPitch;
  }
}

}  // namespace

float Rnd::UpdateOverlay(RndOverlay* overlay, float y) {
  if (overlay == mTimersOverlay) return DrawTimers(y);
  if (overlay == mRateOverlay) UpdateRate();
  if (overlay == mHeapOverlay) UpdateHeap();
  return y;
}

bool Rnd::ShowTimers() const { return mTimersOverlay && mTimersOverlay->Showing(); }

void Rnd::SetShowTimers(bool show) {
  if (mTimersOverlay) mTimersOverlay->SetShowing(show);
  SetGSTiming(show);
}

void Rnd::UpdateRate() {
  mRateSample.totalMs += mFrameTimer.LastMs();
  const Timer* cpu = AutoTimer::GetTimer("cpu");
  const Timer* gs = AutoTimer::GetTimer("gs");
  if (cpu && gs && gs->LastMs() > kFrameBudgetMs) {
    mRateSample.bottleneck = gs->LastMs() > cpu->LastMs() + kBottleneckMarginMs ? " gs " : " cpu";
  }
  if (--mRateSample.framesLeft > 0) return;

  const float totalMs = mRateSample.totalMs;
  const int rate = totalMs == 0 ? 0 : TruncateToInt(kFramesPerRateSample * 1000 / totalMs + 0.5f);
  *mRateOverlay << "rate:" << rate << mRateSample.bottleneck << "\n";
  mRateSample = {};
}

void Rnd::UpdateHeap() {
  const FreeBlockStats free = MemFreeBlockStats(mShownHeap);
  *mHeapOverlay << MakeString(" [%s] free:%d big:%d frag:%d total:%d\n", MemHeapName(mShownHeap),
                              free.totalBytes / kBytesPerKiB, free.largestBytes / kBytesPerKiB,
                              free.count, MemHeapSize(mShownHeap));
}

float Rnd::DrawTimers(float y) {
  if (DataArray* script = FindSystemConfig("rnd", "timer_script"))
    script->ExecuteScript(1, nullptr);
  const auto rows = std::ranges::count_if(AutoTimer::Timers(), &BudgetTimer::drawn);
  const float height = static_cast<float>(rows) * kRowPitch;
  DrawRectScreen({kChartLeft, y, kChartWidth, height}, kChartColor, OverlayMat());
  ForEachRow(y, DrawBars);
  DrawTicks(y, height);
  ForEachRow(y, DrawLabel);
  return y + height;
}
