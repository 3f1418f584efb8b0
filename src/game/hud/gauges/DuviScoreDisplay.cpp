#include "game/hud/gauges/DuviScoreDisplay.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/hud/meters/SceneParts.h"

namespace {

constexpr int kOldestRev = 1;
constexpr int kNewestRev = 3;
constexpr int kNumDigits = 10;

}  // namespace

DuviScoreDisplay::DuviScoreDisplay() { mDigitMats.resize(kNumDigits); }

bool DuviScoreDisplay::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Display = DuviScoreDisplay;
  static const PropertyTable<Display> kProperties{
      {"score", &Display::mScore, &Display::SyncScore},
      {"display_meshs", &Display::mDisplayMeshes, &Display::SyncScore},
      {"digit_mats", &Display::mDigitMats, &Display::SyncScore},
      {"blank_mat", &Display::mBlankMat, &Display::SyncScore},
      {"player", &Display::mPlayer},
  };
  return kProperties.Sync<RndDir>(*this, value, path, index, op);
}

void DuviScoreDisplay::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* display = dynamic_cast<const DuviScoreDisplay*>(from);
  if (!display || type == kCopyMerge) return;
  mDisplayMeshes = display->mDisplayMeshes;
  mDigitMats = display->mDigitMats;
  mBlankMat = display->mBlankMat;
  mScore = display->mScore;
  mPlayer = display->mPlayer;
}

void DuviScoreDisplay::PreLoad(BinStream& in) {
  mLoadRev = in.ReadInRange(kOldestRev, kNewestRev);
  if (mLoadRev >= 3) {
    if (!IsProxy()) LoadObjects(in);
    LoadHolderValues(in, mScore, mPlayer);
  }
  RndDir::PreLoad(in);
}

void DuviScoreDisplay::PostLoad(BinStream& in) {
  RndDir::PostLoad(in);
  if (mLoadRev >= 3) return;
  LoadObjects(in);
  in >> mScore;
  if (mLoadRev >= 2) in >> mPlayer;
}

void DuviScoreDisplay::LoadObjects(BinStream& in) {
  in >> mDisplayMeshes >> mDigitMats >> mBlankMat;
}

void DuviScoreDisplay::Enter() {
  RndDir::Enter();
  SyncScore();
}

void DuviScoreDisplay::SyncScore() {
  const int units = static_cast<int>(mDisplayMeshes.size()) - 1;
  int rest = mScore;
  for (int position = units; position >= 0; --position, rest /= kNumDigits) {
    if (rest > 0 || (mScore == 0 && position == units)) {
      const size_t digit = rest % kNumDigits;
      SetDigitMat(position, digit < mDigitMats.size() ? mDigitMats[digit].Get() : nullptr);
    } else {
      SetDigitMat(position, mBlankMat);
    }
  }
}

void DuviScoreDisplay::SetDigitMat(int position, RndMat* mat) {
  if (RndMesh* mesh = mDisplayMeshes[position]) mesh->SetMat(mat);
}
