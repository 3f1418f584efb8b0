#include "game/menus/battles/news/DaziNewsFeedPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Locale.h"
#include "engine/system/Timer.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/battles/rules/DaziTexts.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

/// Nobody can go back while the panel loads.
constexpr int64_t kPatienceMs = 5'000;

/// Null without a band.
VtGuid TourBandID() {
  const TourDuvi* band = TourBand();
  return band ? band->Guid() : VtGuid();
}

}  // namespace

DaziNewsProvider::DaziNewsProvider(std::vector<DaziNewsItem> items, const TexLoadPanel& panel)
    : mItems(std::move(items)), mPanel(panel) {
  mDefaultMat = panel.FindInScene<RndMat>("default.mat", false);
  mTrimMat = panel.FindInScene<RndMat>("album_trim.mat", false);
  if (!mTrimMat) mTrimMat = mDefaultMat;
}

DaziNewsProvider::~DaziNewsProvider() = default;

String DaziNewsProvider::Text(int, int data, Symbol slot) const {
  if (data >= NumData() || slot == "icon") return {};
  if (slot == "headline") return mItems[data].GetHeadline();
  return slot == "body" ? mItems[data].GetBody() : kBadData;
}

RndMat* DaziNewsProvider::Mat(int, int data, Symbol slot) const {
  if (slot == "album_trim") return mTrimMat;
  if (slot != "icon") return nullptr;
  const DynamicTex* cover = data < NumData() ? mPanel.FindTex(mItems[data].CoverArt()) : nullptr;
  return cover ? cover->Mat() : mDefaultMat.Get();
}

DaziNewsFeedPanel::~DaziNewsFeedPanel() { CancelRequest(); }

DataNode DaziNewsFeedPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DaziNewsFeedPanel> kMessages{
      {"has_news", &DaziNewsFeedPanel::mHasNews},
      {"has_failed", &DaziNewsFeedPanel::mHasFailed},
      {"new_duvi", &DaziNewsFeedPanel::NewDuvi},
      {OrbhallOpCompleteMsg::kType, &DaziNewsFeedPanel::OnOpComplete},
  };
  return kMessages.Dispatch<TexLoadPanel>(*this, msg, warn);
}

void DaziNewsFeedPanel::Load() {
  TexLoadPanel::Load();
  mBand = TourBandID();
  if (!mHasNews || mBand.IsNull()) ForgetNews();
  if (!mRequesting && !mBand.IsNull() && TheDuviUserMgr->GetNumLocalPlayers() > 0) RequestNews();
}

bool DaziNewsFeedPanel::IsLoaded() {
  if (SystemMs() - mRequestMs > kPatienceMs) CancelRequest();
  return !mRequesting && TexLoadPanel::IsLoaded();
}

void DaziNewsFeedPanel::RequestNews() {
  std::optional<DateTime> earliest;
  String cookies;
  for (const Profile* profile : TheProfileMgr->GetUniqueProfiles(true)) {
    const DateTime told = profile->GetDaziNewsTimestamp(mBand);
    earliest = std::min(earliest.value_or(told), told);
    cookies = profile->GetDaziNewsCookies(mBand);
  }
  mRequesting = mHasFailed = true;
  mRequestMs = SystemMs();
  Orbhall->GetDailyNews(mBand, SystemLanguage().View(), earliest.value_or(DateTime()), cookies,
                        mNews, this);
}

bool DaziNewsFeedPanel::OnOpComplete(bool success) {
  if (!std::exchange(mRequesting, false) || !success) return true;
  mHasFailed = false;
  for (const DaziNewsRow& row : mNews.GetRowList()) {
    const String cover = CoverArtPath(row.coverArt);
    if (!cover.empty() && !FindTex(row.coverArt)) AddTex(cover, row.coverArt, true);
    const DaziNewsItem item(row.text, row.coverArt);
    if (!item.IsEmpty()) mItems.push_back(item);
  }
  mHasNews = !mItems.empty();
  for (Profile* profile : TheProfileMgr->GetUniqueProfiles(true)) {
    profile->SetDaziNewsCreds(mBand, mNews.Timestamp(), mNews.Cookies());
  }
  return true;
}

void DaziNewsFeedPanel::Enter() {
  TexLoadPanel::Enter();
  auto* list = FindInScene<UIList>("news.lst", false);
  if (!list) return;
  mProvider = std::make_unique<DaziNewsProvider>(mItems, *this);
  list->SetProvider(mProvider.get());
  mHasNews = false;
  SetFocusComponent(list);
}

void DaziNewsFeedPanel::Exit() {
  ForgetNews();
  TexLoadPanel::Exit();
  CancelRequest();
}

void DaziNewsFeedPanel::Unload() {
  CancelRequest();
  ForgetNews();
  mNews.Clear();
  mProvider.reset();
  TexLoadPanel::Unload();
}

void DaziNewsFeedPanel::NewDuvi() {
  if (mRequesting && TourBandID() == mBand) return;
  CancelRequest();
  ForgetNews();
  mBand = TourBandID();
}

void DaziNewsFeedPanel::CancelRequest() {
  if (std::exchange(mRequesting, false)) OrbhallGateway::CancelOutstandingCalls(this);
}

void DaziNewsFeedPanel::ForgetNews() {
  mHasNews = false;
  mItems.clear();
}
